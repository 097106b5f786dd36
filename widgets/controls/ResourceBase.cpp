#include "widgets/controls/ResourceBase.h"

#include "Resources/EmbeddedFiles.h"
#include "common/foundations/Log.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"

#include <wx/display.h>
#include <wx/log.h>
#include <wx/mstream.h>

#include <map>

namespace
{

std::string_view Find(const std::string& path)
{
    const std::string_view data = FindData(path);
    if (data.empty())
        LogLine("There is no picture " + path + " in the program.");
    return data;
}

std::string GetThemedPath(const std::string& path)
{
    const std::string dark = "Images/dark/" + path.substr(path.rfind('/') + 1);
    return IsDarkTheme() && !FindData(dark).empty() ? dark : path;
}

/// The same picture twice as large, where the screen can show that and the program has it. Else empty.
std::string GetDensePath(const std::string& path)
{
    constexpr std::string_view folder = "Images/";
    const size_t place = path.find(folder);
    if (place == std::string::npos || wxDisplay().GetScaleFactor() < 2)
        return "";
    const std::string dense = "Images/2x/" + path.substr(place + folder.size());
    return FindData(dense).empty() ? "" : dense;
}

wxImage Decode(std::string_view data)
{
    wxImage image;
    if (!data.empty()) {
        wxMemoryInputStream stream(data.data(), data.size());
        image.LoadFile(stream);
    }
    return image;
}

wxImage MakePlaceholder()
{
    wxImage image(16, 16);
    image.InitAlpha();
    std::fill_n(image.GetAlpha(), 16 * 16, wxIMAGE_ALPHA_TRANSPARENT);
    return image;
}

/// What was made for a path once. Never destroyed, since windows may outlive the statics at the end.
template <class Picture, class Make> const Picture& Cached(const std::string& path, Make make)
{
    static auto& pictures = *new std::map<std::string, Picture>;
    const auto found = pictures.find(path);
    return found != pictures.end() ? found->second : pictures.emplace(path, make()).first->second;
}

} // namespace

wxImage ResourceBase::NewImageFromResource(const std::string& path)
{
    return Decode(Find(path));
}

wxBitmap ResourceBase::BitmapFromResource(const std::string& path)
{
    const std::string themed = GetThemedPath(path);
    return Cached<wxBitmap>(themed, [&] {
        if (const std::string dense = GetDensePath(themed); !dense.empty())
            return wxBitmap(NewImageFromResource(dense), wxBITMAP_SCREEN_DEPTH, 2);
        const wxImage image = NewImageFromResource(themed);
        return wxBitmap(image.IsOk() ? image : MakePlaceholder());
    });
}

wxIconBundle ResourceBase::IconsFromResource(const std::string& path)
{
    return Cached<wxIconBundle>(path, [&] {
        const std::string_view data = Find(path);
        wxIconBundle icons;
        if (!data.empty()) {
            wxMemoryInputStream stream(data.data(), data.size());
            icons.AddIcon(stream);
        }
        if (icons.IsEmpty()) {
            wxIcon icon;
            icon.CopyFromBitmap(wxBitmap(MakePlaceholder()));
            icons.AddIcon(icon);
        }
        return icons;
    });
}

wxIcon ResourceBase::IconFromResource(const std::string& path)
{
    return IconsFromResource(path).GetIcon(wxSize(32, 32), wxIconBundle::FALLBACK_NEAREST_LARGER);
}
