#include "widgets/controls/ResourceBase.h"

#include "Resources/EmbeddedFiles.h"
#include "common/foundations/Log.h"
#include "widgets/controls/Theme.h"

#include <wx/bmpbndl.h>
#include <wx/display.h>
#include <wx/log.h>
#include <wx/mstream.h>

#include <algorithm>
#include <map>
#include <utility>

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

/// What was made once. Never destroyed, since windows may outlive the statics at the end.
struct Made {
    /// By the path that was asked for and the path of its form for the theme.
    std::map<std::pair<std::string, std::string>, wxBitmap> bitmaps;
    std::map<std::string, wxIconBundle> icons;
};

Made& GetMade()
{
    static Made& made = *new Made;
    return made;
}

wxBitmap MakeBitmap(const std::string& path)
{
    if (const std::string dense = GetDensePath(path); !dense.empty())
        return wxBitmap(ResourceBase::NewImageFromResource(dense), wxBITMAP_SCREEN_DEPTH, 2);
    const wxImage image = ResourceBase::NewImageFromResource(path);
    return wxBitmap(image.IsOk() ? image : MakePlaceholder());
}

bool HaveSamePixels(const wxImage& one, const wxImage& other)
{
    const int count = one.GetWidth() * one.GetHeight();
    return one.GetSize() == other.GetSize() && one.HasAlpha() == other.HasAlpha() &&
           std::equal(one.GetData(), one.GetData() + 3 * count, other.GetData()) &&
           (!one.HasAlpha() || std::equal(one.GetAlpha(), one.GetAlpha() + count, other.GetAlpha()));
}

} // namespace

wxImage ResourceBase::NewImageFromResource(const std::string& path)
{
    return Decode(Find(path));
}

wxBitmap ResourceBase::BitmapFromResource(const std::string& path)
{
    const std::string themed = GetThemedPath(path);
    wxBitmap& bitmap = GetMade().bitmaps[{path, themed}];
    if (!bitmap.IsOk())
        bitmap = MakeBitmap(themed);
    return bitmap;
}

wxBitmap ResourceBase::InCurrentTheme(const wxBitmap& picture)
{
    for (const auto& [paths, bitmap] : GetMade().bitmaps)
        if (bitmap.IsSameAs(picture))
            return BitmapFromResource(paths.first);
    return picture;
}

wxBitmap ResourceBase::FindOriginal(const wxBitmap& copy)
{
    if (!copy.IsOk())
        return copy;
    const wxImage wanted = copy.ConvertToImage();
    for (const auto& [paths, bitmap] : GetMade().bitmaps)
        if (bitmap.GetScaleFactor() > 1 && bitmap.GetDIPSize() == copy.GetSize() &&
            HaveSamePixels(wxBitmapBundle(bitmap).GetBitmap(wxDefaultSize).ConvertToImage(), wanted))
            return bitmap;
    return copy;
}

wxIconBundle ResourceBase::IconsFromResource(const std::string& path)
{
    wxIconBundle& icons = GetMade().icons[path];
    if (!icons.IsEmpty())
        return icons;
    if (const std::string_view data = Find(path); !data.empty()) {
        wxMemoryInputStream stream(data.data(), data.size());
        icons.AddIcon(stream);
    }
    if (icons.IsEmpty()) {
        wxIcon icon;
        icon.CopyFromBitmap(wxBitmap(MakePlaceholder()));
        icons.AddIcon(icon);
    }
    return icons;
}
