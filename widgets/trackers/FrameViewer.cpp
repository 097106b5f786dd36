/*
 * Fills the one shared window with a title and a picture, and may show a smaller picture from the
 * cache in the meantime. Each call replaces what the window showed before.
 */
#include "widgets/trackers/FrameViewer.h"

#include "widgets/controls/ResizebleStaticBitmap.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/ThumbnailCache.h"

#include <wx/sizer.h>

FrameViewer::FrameViewer(wxWindow* parent)
    : QuorvaneDialog(parent, 10390, "Ftrack Frame Viewer", Leave::Freely, wxRESIZE_BORDER),
      frameBitmap(new ResizebleStaticBitmap(this, wxID_STATIC))
{
    frameBitmap->SetMinSize(FromDIP(wxSize(120, 68)));
    auto* const sizer = new wxBoxSizer(wxVERTICAL);
    sizer->Add(frameBitmap, 1, wxEXPAND);
    SetSizer(sizer);
    SetSize(FromDIP(wxSize(400, 300)));
    Centre();
}

void FrameViewer::ShowInstance(wxWindow* parent, const std::string& title, const ThumbnailSource& picture,
                               const std::string& placeholder, const std::string& previewKey)
{
    FrameViewer& viewer = instance.Open(parent);
    viewer.SetTitle(Translated(title));
    ThumbnailCache& cache = ThumbnailCache::GetInstance();
    cache.ShowIn(*viewer.frameBitmap, picture, placeholder);
    // Must follow ShowIn, which would otherwise put the placeholder over the preview. When the
    // large picture is already in the cache the preview is skipped, as it would replace the better
    // image.
    if (const wxImage preview = cache.Find(previewKey); preview.IsOk() && !cache.Find(picture.key).IsOk())
        viewer.frameBitmap->SetImage(preview);
}
