#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

#include <string>

class ResizebleStaticBitmap;
struct ThumbnailSource;

/// Shows the picture of one annotated frame as large as the window is. All trackers share the one window,
/// each under a title of its own.
class FrameViewer : public QuorvaneDialog
{
public:
    /// `placeholder`: the built-in image that stands in until the picture is there, unless the cache has
    /// the smaller picture `previewKey`.
    static void ShowInstance(wxWindow* parent, const std::string& title, const ThumbnailSource& picture,
                             const std::string& placeholder = "../Images/MissingFtrackThumbnailWhite.png",
                             const std::string& previewKey = "");
    static inline OneWindow<FrameViewer> instance;

    explicit FrameViewer(wxWindow* parent);

private:
    ResizebleStaticBitmap* frameBitmap;
};
