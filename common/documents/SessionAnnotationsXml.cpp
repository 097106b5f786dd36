// The notes and drawings of an item in a session file.
#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/IDisplayEntryVisitor.h"
#include "common/annotations/LineDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/documents/SessionFile.h"
#include "common/documents/SessionXml.h"
#include "common/documents/XmlWriter.h"
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/foundations/XmlElement.h"
#include "common/session/MovieAnnotations.h"
#include "common/session/SessionSnapshot.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float penScale = 400; ///< from a pen's width to a thickness in frames

struct ArrowFlag {
    const char* name;
    int bit;
};
constexpr ArrowFlag arrowFlags[] = {{"flipSide", ArrowDisplayEntry::MirroredSide},
                                    {"reverse", ArrowDisplayEntry::Reversed},
                                    {"special", ArrowDisplayEntry::Special}};

void WriteColour(XmlWriter& xml, uint32_t colour)
{
    xml.Attribute("color", std::string_view(FormatText("#%02x%02x%02x", colour & 255, colour >> 8 & 255,
                                                       colour >> 16 & 255)));
    xml.Attribute("alpha", (colour >> 24) / 255.0);
}

void WritePoint(XmlWriter& xml, const char* name, float x, float y)
{
    xml.Open(name);
    xml.Attribute("x", x);
    xml.Attribute("y", y);
    xml.Close();
}

void WriteBox(XmlWriter& xml, const QVBox2<float>& box)
{
    WritePoint(xml, "startPoint", box.x1, box.y1);
    WritePoint(xml, "endPoint", box.x2, box.y2);
}

/// In session files a mirrored 360-degree film lies mirrored on its sphere, here only the view is. The camera
/// that sees the same there, and back.
DrawingCamera ExchangeCamera(const DrawingCamera& camera, bool flip, bool flop)
{
    if (camera.IsFlat())
        return camera;
    return {flip ? -camera.pitch : camera.pitch, flop ? -camera.yaw : camera.yaw, camera.fov};
}

class DrawingWriter final : public IDisplayEntryVisitor
{
public:
    DrawingWriter(XmlWriter& xml, const MovieListEntry& movie) : xml(xml), movie(movie) {}

    void Visit(const ArrowDisplayEntry& arrow) override
    {
        xml.Open("arrow");
        WriteColour(xml, arrow.colour);
        WriteCommon(arrow);
        WriteBox(xml, arrow.box);
        for (const ArrowFlag& flag : arrowFlags)
            if (arrow.flags & flag.bit)
                xml.ValueElement(flag.name, "true");
        xml.Close();
    }
    void Visit(const CircleDisplayEntry& circle) override
    {
        xml.Open("circle");
        WriteColour(xml, circle.colour);
        WriteCommon(circle);
        WriteBox(xml, circle.box);
        xml.Close();
    }
    void Visit(const LineDisplayEntry& line) override
    {
        xml.Open("line");
        WriteColour(xml, line.colour);
        WriteStroke(line);
    }
    void Visit(const EraseDisplayEntry& stroke) override
    {
        xml.Open("erase");
        WriteStroke(stroke);
    }
    void Visit(const TextDisplayEntry& note) override
    {
        xml.Open("text");
        WriteCommon(note);
        WriteBox(xml, note.box);
        xml.Open("background");
        WriteColour(xml, note.boxColour);
        xml.Close();
        xml.Open("foreground");
        WriteColour(xml, note.textColour);
        xml.Close();
        xml.TextElement("p", note.GetText());
        xml.Close();
    }

private:
    void WriteCommon(const IDisplayEntry& entry)
    {
        xml.Attribute("id", entry.objectId);
        if (!entry.linkId.empty())
            xml.Attribute("linkid", entry.linkId);
        const DrawingCamera camera = ExchangeCamera(entry.camera, movie.enableFlip, movie.enableFlop);
        xml.Attribute("yaw", camera.yaw);
        xml.Attribute("pitch", camera.pitch);
        xml.Attribute("fov", camera.fov);
    }
    void WriteStroke(const LineDisplayEntry& line)
    {
        xml.Attribute("thickness", line.width / penScale);
        WriteCommon(line);
        for (const StrokePoint& point : line.GetPoints()) {
            xml.Open("point");
            xml.Attribute("x", point.x);
            xml.Attribute("y", point.y);
            if (point.pressure != 1)
                xml.Attribute("alpha", point.pressure);
            xml.Close();
        }
        xml.Close();
    }

    XmlWriter& xml;
    const MovieListEntry& movie;
};

/// Somebody has opened its box just now. When nothing is typed, it goes.
bool IsEmptyText(const IDisplayEntry* entry)
{
    const auto* const note = dynamic_cast<const TextDisplayEntry*>(entry);
    return note && note->GetText().empty();
}

void WriteFrameNote(XmlWriter& xml, const FrameMarker& marker)
{
    if (marker.text.empty() && marker.thumbnailPath.empty())
        return;
    xml.Open("notes");
    xml.Text(marker.text);
    if (!marker.thumbnailPath.empty())
        xml.TextElement("thumbnail", ReadFileAsBase64(marker.thumbnailPath));
    xml.Close();
}

uint32_t ReadColour(const XmlElement& element)
{
    const std::string& text = element.GetAttribute("color");
    unsigned red = 0, green = 0, blue = 0;
    if (std::sscanf(text.c_str(), "#%2x%2x%2x", &red, &green, &blue) != 3)
        throw XmlFault("Illegal color value: " + text);
    const float alpha = std::clamp(element.GetFloat("alpha", 1), 0.0f, 1.0f);
    return red | green << 8 | blue << 16 | static_cast<uint32_t>(std::lround(alpha * 255)) << 24;
}

QVBox2<float> ReadBox(const XmlElement& element)
{
    const XmlElement& start = element.GetChild("startPoint");
    const XmlElement& end = element.GetChild("endPoint");
    return {start.GetFloat("x"), start.GetFloat("y"), end.GetFloat("x"), end.GetFloat("y")};
}

std::unique_ptr<IDisplayEntry> ReadStroke(const XmlElement& element, const std::string& author,
                                          const std::string& id)
{
    const float width = element.GetFloat("thickness") * penScale;
    const XmlElement& first = element.GetChild("point");
    const float x = first.GetFloat("x"), y = first.GetFloat("y");
    std::unique_ptr<LineDisplayEntry> stroke;
    if (element.name == "erase")
        stroke = std::make_unique<EraseDisplayEntry>(author, x, y, 0xFFFFFFFF, width, id);
    else
        stroke = std::make_unique<LineDisplayEntry>(author, x, y, ReadColour(element), width, id);
    for (const XmlElement& point : element.children)
        if (point.name == "point" && &point != &first)
            stroke->AddPoint({point.GetFloat("x"), point.GetFloat("y"), point.GetFloat("alpha", 1)}, false);
    return stroke;
}

/// Null for an element that is no drawing.
std::unique_ptr<IDisplayEntry> ReadDrawing(const XmlElement& element, const std::string& author,
                                           const std::string& id)
{
    if (element.name == "line" || element.name == "erase")
        return ReadStroke(element, author, id);
    if (element.name == "circle")
        return std::make_unique<CircleDisplayEntry>(author, ReadBox(element), ReadColour(element), id);
    if (element.name == "arrow") {
        int flags = 0;
        for (const ArrowFlag& flag : arrowFlags)
            if (const XmlElement* const child = element.FindChild(flag.name))
                flags |= child->IsAttribute("value", "true") ? flag.bit : 0;
        return std::make_unique<ArrowDisplayEntry>(author, ReadBox(element), ReadColour(element), flags, id);
    }
    if (element.name == "text")
        return std::make_unique<TextDisplayEntry>(
            author, ReadBox(element), ReadColour(element.GetChild("background")),
            ReadColour(element.GetChild("foreground")), element.GetChild("p").text, id);
    return nullptr;
}

FrameMarker ReadFrameNote(const XmlElement& notes, const SessionFileReader& reader)
{
    FrameMarker marker(reader.author, notes.text, "Label");
    if (const XmlElement* const thumbnail = notes.FindChild("thumbnail")) {
        const std::string path = reader.newThumbnailPath ? reader.newThumbnailPath() : "";
        if (!path.empty() && WriteBase64File(path, thumbnail->text))
            marker.thumbnailPath = path;
    }
    return marker;
}
} // namespace

std::string SafeObjectId(std::string id)
{
    std::replace_if(
        id.begin(), id.end(),
        [](char c) { return c == ';' || c == '"' || c == '\\' || static_cast<unsigned char>(c) < ' '; }, '_');
    return id;
}

void WriteAnnotations(XmlWriter& xml, const SessionSnapshot& snapshot, const MovieListEntry& movie,
                      bool drawings)
{
    const DisplayStore& store = snapshot.annotations;
    const MovieIndex movieIndex = movie.movieIndex;
    const std::vector<DisplayStore::ContentItem> content = store.GetFramesWithContent(movieIndex);
    DrawingWriter drawingWriter(xml, movie);
    for (size_t i = 0; i < content.size();) {
        const int frame = content[i].frame;
        const bool isNoteFirst = content[i].kind == DisplayStore::ContentItem::Marker;
        FrameMarker marker;
        std::vector<const IDisplayEntry*> entries;
        for (; i < content.size() && content[i].frame == frame; ++i)
            if (content[i].kind == DisplayStore::ContentItem::Marker)
                marker = store.GetMarkerForContent(content[i]);
            else if (drawings)
                entries = store.GetFrameEntries(movieIndex, frame);
        std::erase_if(entries, &IsEmptyText);
        if (entries.empty() && marker.text.empty() && marker.thumbnailPath.empty())
            continue;
        xml.Open("annotation");
        xml.Attribute("frame", frame + 1);
        if (isNoteFirst)
            WriteFrameNote(xml, marker);
        for (const IDisplayEntry* const entry : entries)
            entry->Accept(drawingWriter);
        if (!isNoteFirst)
            WriteFrameNote(xml, marker);
        xml.Close();
    }
}

void ReadAnnotations(const XmlElement& media, const SessionFileReader& reader, AddMovieOptions& options)
{
    for (const XmlElement& annotation : media.children) {
        if (annotation.name != "annotation")
            continue;
        const int frame = annotation.GetInt("frame") - 1;
        if (frame < 0)
            continue;
        if (const XmlElement* const notes = annotation.FindChild("notes")) {
            options.annotations->markers[frame] = ReadFrameNote(*notes, reader);
            if (notes != &annotation.children.front())
                options.annotations->notesAfterDrawings.insert(frame);
        }
        for (const XmlElement& element : annotation.children) {
            const std::string id = SafeObjectId(element.GetTextAttribute("id"));
            try {
                std::unique_ptr<IDisplayEntry> entry = ReadDrawing(element, reader.author, id);
                if (!entry)
                    continue;
                entry->linkId = SafeObjectId(element.GetTextAttribute("linkid"));
                entry->camera.pitch = element.GetFloat("pitch", DrawingCamera::NoAngle);
                entry->camera.yaw = element.GetFloat("yaw", DrawingCamera::NoAngle);
                entry->camera.fov = element.GetInt("fov", 90);
                entry->camera = ExchangeCamera(entry->camera, options.enableFlip, options.enableFlop);
                options.annotations->savedIds.insert(entry->objectId);
                if (reader.takeMissingPart)
                    entry = reader.takeMissingPart(std::move(entry));
                if (entry)
                    options.annotations->drawings[frame].push_back(std::move(entry));
            } catch (const XmlFault& fault) {
                LogLine(std::string("Invalid draw object - ignoring. ") + fault.what());
            }
        }
    }
}
