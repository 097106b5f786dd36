#include "common/session/MediaEndings.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

namespace
{

enum Kind { Other, Picture, PlainPicture }; // plain: it may be uncompressed

/// In the order in which dialogs list them.
constexpr std::pair<std::string_view, Kind> endings[] = {
    {"mxf", Other},        {"mkv", Other},        {"mov", Other},         {"avi", Other},
    {"3gp", Other},        {"3g2", Other},        {"jpg", Picture},       {"jpeg", Picture},
    {"jp2", Picture},      {"png", Picture},      {"tiff", PlainPicture}, {"tif", PlainPicture},
    {"bmp", PlainPicture}, {"gif", Picture},      {"pcx", Picture},       {"tga", PlainPicture},
    {"psd", PlainPicture}, {"mp4", Other},        {"dv", Other},          {"flc", Other},
    {"m4v", Other},        {"asf", Other},        {"mqv", Other},         {"pct", Other},
    {"pcs", Other},        {"rgb", Other},        {"sdv", Other},         {"sgi", PlainPicture},
    {"qif", Other},        {"qt", Other},         {"vdu", Other},         {"exr", Picture},
    {"dpx", PlainPicture}, {"cin", PlainPicture}, {"pdf", Picture},       {"ref", Other},
    {"mpg", Other}};

Kind GetKind(const std::string& path)
{
    const std::string text = StringToLower(GetFileExtension(path));
    const auto found = std::ranges::find(endings, text, [](const auto& ending) { return ending.first; });
    return found == std::end(endings) ? Other : found->second;
}

} // namespace

const std::vector<std::string>& GetSupportedMediaExtensions()
{
    static const std::vector<std::string> extensions = [] {
        std::vector<std::string> texts;
        for (const auto& [text, kind] : endings)
            texts.emplace_back(text);
        return texts;
    }();
    return extensions;
}

bool HasPictureExtension(const std::string& path)
{
    return GetKind(path) != Other;
}

bool MayBeUncompressedPicture(const std::string& path)
{
    return GetKind(path) == PlainPicture;
}
