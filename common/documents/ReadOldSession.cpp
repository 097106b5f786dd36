// Session files of version 2: no namespace, frames from 0, values as the program keeps them. They are only
// read.
#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/documents/SessionFile.h"
#include "common/documents/SessionXml.h"
#include "common/foundations/Text.h"
#include "common/foundations/XmlElement.h"
#include "common/session/MovieAnnotations.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <limits>
#include <map>

namespace
{
/// The number at the start of the attribute; what is absent or no number leaves the field as it is.
template <class Number> bool Query(const XmlElement& element, const char* attribute, Number& field)
{
    const std::string* const text = element.FindAttribute(attribute);
    const std::optional<double> number = text ? ReadLeadingNumber(*text) : std::nullopt;
    if (!number)
        return false;
    if constexpr (std::is_same_v<Number, bool>)
        field = *number != 0;
    else if constexpr (std::is_floating_point_v<Number>)
        field = static_cast<Number>(std::clamp(*number, -3e38, 3e38));
    else // one can be added to it and taken from it
        field = static_cast<Number>(
            std::clamp<double>(*number, std::numeric_limits<Number>::min() + std::is_signed_v<Number>,
                               std::numeric_limits<Number>::max() - std::is_signed_v<Number>));
    return true;
}

std::vector<std::string> ReadGroupNames(const XmlElement& groups)
{
    std::vector<std::string> names;
    int size = 0;
    if (!Query(groups, "groupSize", size)) {
        for (const XmlElement& group : groups.children)
            if (group.name == "group" && !group.text.empty())
                names.push_back(group.text);
        return names;
    }
    // The stated size may be anything; the attributes that are there count.
    constexpr std::string_view prefix = "groupElement_";
    std::map<int, std::string> numbered;
    for (const auto& [name, value] : groups.attributes)
        if (name.starts_with(prefix)) {
            const std::optional<double> number = ReadLeadingNumber(name.substr(prefix.size()));
            if (number && *number >= 0 && *number < size && !value.empty())
                numbered[static_cast<int>(*number)] = value;
        }
    for (auto& [number, name] : numbered)
        names.push_back(std::move(name));
    return names;
}

void ReadAspect(const XmlElement& movie, AspectRatioModifiers& aspect)
{
    const XmlElement* const element = movie.FindChild("AspectRatioModifiers");
    if (!element)
        return;
    float sourceWidth = 1, sourceHeight = 1, targetWidth = 1, targetHeight = 1;
    Query(*element, "sourceAspectRatioWidth", sourceWidth);
    Query(*element, "sourceAspectRatioHeight", sourceHeight);
    Query(*element, "desiredAspectRatioWidth", targetWidth);
    Query(*element, "desiredAspectRatioHeight", targetHeight);
    aspect.Set(sourceWidth, sourceHeight, targetWidth, targetHeight);
}

MovieMask ReadMask(const XmlElement& movie)
{
    MovieMask mask;
    const XmlElement* const element = movie.FindChild("Mask");
    if (!element)
        return mask;
    bool enabled = mask.IsEnabled();
    float width = mask.GetWidth(), height = mask.GetHeight(), scale = mask.GetScaleFactor();
    float alpha = mask.GetAlpha(), x = mask.GetCenterX(), y = mask.GetCenterY();
    int movieWidth = static_cast<int>(mask.GetMovieWidth()),
        movieHeight = static_cast<int>(mask.GetMovieHeight());
    Query(*element, "enabled", enabled);
    Query(*element, "width_ratio", width);
    Query(*element, "height_ratio", height);
    Query(*element, "scale", scale);
    Query(*element, "alpha", alpha);
    Query(*element, "x_pos", x);
    Query(*element, "y_pos", y);
    Query(*element, "movie_width", movieWidth);
    Query(*element, "movie_height", movieHeight);
    mask.SetEnabled(enabled);
    mask.SetAlpha(std::clamp(alpha, 0.0f, 1.0f));
    mask.SetRatio(width, height);
    if (scale > 0)
        mask.SetScaleFactor(scale);
    mask.SetCenter(x, y);
    mask.SetMovieSize(static_cast<float>(movieWidth), static_cast<float>(movieHeight));
    return mask;
}

void ReadColours(const XmlElement& movie, ColourSettings& colours)
{
    const XmlElement* const element = movie.FindChild("ColourSettings");
    if (!element)
        return;
    const std::pair<const char*, float&> fields[] = {{"redAdd", colours.offsetRed},
                                                     {"greenAdd", colours.offsetGreen},
                                                     {"blueAdd", colours.offsetBlue},
                                                     {"redMul", colours.multiplierRed},
                                                     {"greenMul", colours.multiplierGreen},
                                                     {"blueMul", colours.multiplierBlue},
                                                     {"saturation", colours.saturation},
                                                     {"brightness", colours.brightness},
                                                     {"gamma", colours.gamma},
                                                     {"contrast", colours.contrast}};
    for (const auto& [name, field] : fields)
        Query(*element, name, field);
    Query(*element, "lin2log", colours.linearToLog);
    colours.lutPath = element->GetTextAttribute("lutpath");
}

void ReadZoom(const XmlElement& movie, ZoomState& zoom)
{
    const XmlElement* const element = movie.FindChild("Zoom");
    if (!element)
        return;
    Query(*element, "factor", zoom.scale);
    Query(*element, "centerx", zoom.centreX);
    Query(*element, "centery", zoom.centreY);
    zoom.Clamp();
}

std::unique_ptr<IDisplayEntry> ReadStroke(const XmlElement& object, const std::string& author,
                                          const std::string& id)
{
    uint32_t colour = 0;
    float width = 0;
    if (!Query(object, "colour", colour) || !Query(object, "thickness", width))
        return nullptr;
    std::unique_ptr<LineDisplayEntry> stroke;
    for (const XmlElement& element : object.children) {
        StrokePoint point;
        const bool isWhole = Query(element, "alpha", point.pressure) && Query(element, "x", point.x) &&
                             Query(element, "y", point.y);
        if (!isWhole && !stroke)
            return nullptr;
        if (!isWhole)
            continue;
        if (!stroke && object.name == "erase")
            stroke = std::make_unique<EraseDisplayEntry>(author, point.x, point.y, colour, width, id);
        else if (!stroke)
            stroke = std::make_unique<LineDisplayEntry>(author, point.x, point.y, colour, width, id);
        stroke->AddPoint(point, false);
    }
    return stroke;
}

/// Null for what is no drawing, and for one that lacks something.
std::unique_ptr<IDisplayEntry> ReadDrawing(const XmlElement& object, const std::string& author,
                                           const std::string& id)
{
    if (object.name == "line" || object.name == "erase")
        return ReadStroke(object, author, id);
    QVBox2<float> box;
    uint32_t colour = 0;
    if (object.name == "arrow" || object.name == "circle") {
        int flags = 0;
        if (!Query(object, "colour", colour) || !Query(object, "x1", box.x1) ||
            !Query(object, "y1", box.y1) || !Query(object, "x2", box.x2) || !Query(object, "y2", box.y2))
            return nullptr;
        if (object.name == "circle")
            return std::make_unique<CircleDisplayEntry>(author, box, colour, id);
        if (!Query(object, "flags", flags))
            return nullptr;
        return std::make_unique<ArrowDisplayEntry>(author, box, colour, flags, id);
    }
    uint32_t textColour = 0;
    if (object.name != "text" || !Query(object, "backgroundColour", colour) ||
        !Query(object, "textColour", textColour) || !Query(object, "left", box.x1) ||
        !Query(object, "top", box.y1) || !Query(object, "right", box.x2) || !Query(object, "bottom", box.y2))
        return nullptr;
    return std::make_unique<TextDisplayEntry>(author, box, colour, textColour, object.text, id);
}

void ReadFrames(const XmlElement& movie, const SessionFileReader& reader, MovieAnnotations& annotations)
{
    for (const XmlElement& element : movie.children) {
        const XmlElement* const in = element.FindChild("in");
        if (!in || in->text.empty())
            continue;
        const int frame = std::min(ParseInt(in->text), std::numeric_limits<int>::max() - 1);
        if (frame < 0)
            continue;
        const XmlElement* const name = element.FindChild("name");
        if (element.name == "marker" && name)
            annotations.markers[frame] = FrameMarker(reader.author, name->text, "Label");
        const XmlElement* const objects = element.FindChild("objects");
        if (element.name != "drawing" || !objects)
            continue;
        for (const XmlElement& object : objects->children) {
            const std::string id = SafeObjectId(object.GetTextAttribute("id"));
            std::unique_ptr<IDisplayEntry> entry = ReadDrawing(object, reader.author, id);
            if (entry && reader.takeMissingPart)
                entry = reader.takeMissingPart(std::move(entry));
            if (entry)
                annotations.drawings[frame].push_back(std::move(entry));
        }
    }
}

void ReadMovie(const XmlElement& movie, const SessionFileReader& reader, SessionFileContent& content)
{
    const XmlElement* const name = movie.FindChild("name");
    const XmlElement* const path = movie.FindChild("path");
    if (!name || !path)
        return;
    SessionFileContent::Item item;
    AddMovieOptions& options = item.options;
    item.path = path->text;
    options.fileName = LocalFileName(name->text);
    if (const XmlElement* const hash = movie.FindChild("hash"))
        options.hash = ReadHash(hash->text);
    options.copy = {options.GetContent()};
    if (const XmlElement* const url = movie.FindChild("url"))
        options.transferAccount = CreateAccountForURL(URL(url->text));
    if (const XmlElement* const range = movie.FindChild("playRange")) {
        Query(*range, "inFrame", options.inFrame);
        Query(*range, "outFrame", options.outFrame);
        options.playOnlyRange =
            !range->FindAttribute("playOnlyRange") || range->IsAttribute("playOnlyRange", "true");
    }
    if (const XmlElement* const groups = movie.FindChild("groups")) {
        item.groups = ReadGroupNames(*groups);
        content.groups.insert(content.groups.end(), item.groups.begin(), item.groups.end());
    }
    ReadAspect(movie, options.aspectRatio.emplace());
    options.mask = ReadMask(movie);
    ReadColours(movie, options.colourSettings.emplace());
    ReadZoom(movie, options.zoomState.emplace());
    options.annotations = std::make_shared<MovieAnnotations>();
    ReadFrames(movie, reader, *options.annotations);
    content.items.push_back(std::move(item));
}
} // namespace

void ReadSessionV2(const XmlElement& session, const SessionFileReader& reader, SessionFileContent& content)
{
    int movies = 0;
    if (!Query(session, "movies", movies) || movies == 0)
        return;
    for (const XmlElement& child : session.children) {
        if (child.name == "groups") {
            const std::vector<std::string> names = ReadGroupNames(child);
            content.groups.insert(content.groups.end(), names.begin(), names.end());
        } else if (child.name == "movie") {
            ReadMovie(child, reader, content);
        }
    }
    content.result = SessionFileContent::Read;
}
