#include "widgets/nim/NimPictures.h"

#include "common/nim/NIMClient.h"
#include "widgets/controls/ResourceBase.h"

#include <wx/statbmp.h>

wxWindow* MakeNimBanner(wxWindow* parent)
{
    return new wxStaticBitmap(parent, wxID_STATIC,
                              ResourceBase::BitmapFromResource("../Images/nim_banner_inverted.png"));
}

ThumbnailSource GetNimIcon(NIMClient& client, TrackerRequests& requests, const std::string& path)
{
    if (path.empty())
        return {};
    const std::string url = client.GetFileUrl(path);
    return {url, [&client, &requests, url](ThumbnailSource::Deliver deliver) {
                client.DownloadIcon(requests, url, std::move(deliver));
            }};
}
