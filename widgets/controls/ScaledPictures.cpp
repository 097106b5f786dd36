#include "widgets/controls/ScaledPictures.h"

#include "widgets/controls/CellRendererCommon.h"
#include "widgets/controls/ResourceBase.h"

#include <algorithm>

wxBitmap ScaledPictures::Get(const wxImage& image, const wxSize& box)
{
    constexpr size_t mostKept = 200;
    if (!image.IsOk())
        return wxBitmap();
    const auto found = std::ranges::find_if(
        scaled, [&](const Scaled& kept) { return kept.source.IsSameAs(image) && kept.box == box; });
    if (found != scaled.end())
        scaled.splice(scaled.begin(), scaled, found);
    else
        scaled.push_front({image, box, CellRendererCommon::ScaleBitmapToFit(image, box)});
    if (scaled.size() > mostKept)
        scaled.pop_back();
    return scaled.front().bitmap;
}

const wxImage& ScaledPictures::GetBuiltIn(const std::string& path)
{
    const wxBitmap themed = ResourceBase::BitmapFromResource(path);
    BuiltIn& kept = builtIn[path];
    if (!kept.bitmap.IsSameAs(themed))
        kept = {themed, themed.ConvertToImage()};
    return kept.image;
}
