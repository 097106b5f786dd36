#include "common/documents/TimelineXml.h"

#include "common/documents/XmlWriter.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/foundations/XmlElement.h"

#include <initializer_list>

namespace
{

void WriteRate(XmlWriter& xml, float framesPerSecond)
{
    xml.Open("rate");
    xml.TextElement("ntsc", "FALSE");
    xml.TextElement("timebase", FormatFixed(framesPerSecond, 6));
    xml.Close();
}

void WriteClip(XmlWriter& xml, const TimelineClip& clip)
{
    const std::string duration = std::to_string(clip.frameCount);
    xml.Open("clip");
    xml.Attribute("id", clip.name);
    xml.TextElement("name", clip.name);
    xml.TextElement("duration", duration);
    WriteRate(xml, clip.framesPerSecond);
    xml.Open("file");
    xml.Attribute("id", clip.name);
    WriteRate(xml, clip.framesPerSecond);
    xml.TextElement("duration", duration);
    xml.TextElement("pathurl", "file://" + UrlEncode(clip.path, true));
    xml.Close();
    for (const auto& [frame, text] : clip.markers) {
        xml.Open("marker");
        xml.TextElement("name", text);
        xml.TextElement("in", std::to_string(frame));
        xml.TextElement("out", std::to_string(frame));
        xml.Close();
    }
    xml.Close();
}

/// The first child of each name in turn; null where one is missing.
const XmlElement* Descend(const XmlElement* element, std::initializer_list<const char*> names)
{
    for (const char* name : names)
        element = element ? element->FindChild(name) : nullptr;
    return element;
}

std::vector<const XmlElement*> GetChildren(const XmlElement* parent, std::string_view name)
{
    std::vector<const XmlElement*> found;
    if (!parent)
        return found;
    for (const XmlElement& child : parent->children) {
        if (child.name == name)
            found.push_back(&child);
    }
    return found;
}

std::string WithoutHost(std::string path)
{
    for (const std::string_view start : {"file://", "localhost"}) {
        if (!path.starts_with(start))
            break;
        path.erase(0, start.size());
    }
    return path;
}

/// The export writes a blank as "+". Other programs may write a "+" as it is.
std::string ReadPath(const std::string& url)
{
    const std::string text = TrimWhiteSpace(url);
    const std::string path = WithoutHost(UrlDecode(text)), withPlus = WithoutHost(DecodePercent(text));
    return path != withPlus && !FileExists(path) && FileExists(withPlus) ? withPlus : path;
}

std::optional<TimelineClip> ReadClip(const XmlElement& element)
{
    const XmlElement* const holder =
        element.FindChild("file") ? &element : Descend(&element, {"media", "video", "track", "clipitem"});
    const XmlElement* const url = Descend(holder, {"file", "pathurl"});
    if (!url)
        return {};
    TimelineClip clip{ReadPath(url->text)};
    for (const XmlElement* marker : GetChildren(element.name == "sequence" ? holder : &element, "marker")) {
        const XmlElement* const in = marker->FindChild("in");
        const XmlElement* const name = marker->FindChild("name");
        if (in && name && ParseInt(in->text) >= 0)
            clip.markers[ParseInt(in->text)] = name->text;
    }
    return clip;
}

/// The reader refuses documents that declare a type. This one only names it, and that is left out.
std::string WithoutDocumentType(std::string document)
{
    const size_t start = document.find("<!DOCTYPE");
    const size_t end = document.find_first_of(">[", start);
    if (start < document.find("<xmeml") && end != std::string::npos && document[end] == '>')
        document.erase(start, end + 1 - start);
    return document;
}

} // namespace

std::string WriteTimelineXml(const std::vector<TimelineClip>& clips)
{
    XmlWriter xml(true);
    xml.Open("xmeml");
    xml.Attribute("version", 3);
    for (const TimelineClip& clip : clips)
        WriteClip(xml, clip);
    xml.Close();
    std::string document = xml.Take();
    return document.insert(document.find("<xmeml"), "<!DOCTYPE xmeml>\n");
}

std::optional<std::vector<TimelineClip>> ReadTimelineXml(std::string_view document)
{
    XmlElement root;
    try {
        root = XmlElement::Parse(WithoutDocumentType(std::string(document)));
    } catch (const XmlFault&) {
        return {};
    }
    if (root.name != "xmeml" || ParseInt(root.GetTextAttribute("version")) <= 1)
        return {};
    std::vector<const XmlElement*> elements = GetChildren(&root, "clip");
    if (elements.empty())
        elements = GetChildren(Descend(&root, {"project", "children"}), "clip");
    if (elements.empty())
        elements = GetChildren(&root, "sequence");
    std::vector<TimelineClip> clips;
    for (const XmlElement* element : elements) {
        if (std::optional<TimelineClip> clip = ReadClip(*element))
            clips.push_back(std::move(*clip));
    }
    return clips;
}
