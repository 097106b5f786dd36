#pragma once

#include <wx/bitmap.h>
#include <wx/image.h>

#include <list>
#include <map>
#include <string>

/// The scaled forms of the images that a grid has drawn lately, so that a repaint scales nothing.
class ScaledPictures
{
public:
    /// The image fitted into the box; not `IsOk` when the image is not.
    wxBitmap Get(const wxImage& image, const wxSize& box);
    /// The same image each time for a path such as "../Images/Cell.png", until the theme changes.
    const wxImage& GetBuiltIn(const std::string& path);

private:
    struct Scaled {
        wxImage source;
        wxSize box;
        wxBitmap bitmap;
    };
    std::list<Scaled> scaled; ///< the one that was used last comes first
    struct BuiltIn {
        wxBitmap bitmap;
        wxImage image;
    };
    std::map<std::string, BuiltIn> builtIn;
};
