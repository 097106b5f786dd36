#include "widgets/shotgrid/ShotgunPictures.h"

#include "common/foundations/Text.h"
#include "common/shotgrid/ShotgunClient.h"

#include <utility>

ThumbnailSource GetThumbnail(ShotgunClient& client, const std::string& url)
{
    return {url, [&client, url](ThumbnailSource::Deliver deliver) {
                client.DownloadThumbnail(url, std::move(deliver));
            }};
}

std::vector<NotePicture> GetPictures(ShotgunClient& client, const std::vector<ShotgunAttachment>& attachments)
{
    std::vector<NotePicture> pictures;
    for (const ShotgunAttachment& attachment : attachments) {
        const std::string label = attachment.frame == -1 ? "" : FormatText("Frame:%d", attachment.frame);
        if (attachment.IsLocalOnly())
            pictures.push_back({{attachment.path}, {attachment.path}, label, true});
        else
            pictures.push_back({GetThumbnail(client, attachment.imageUrl),
                                GetThumbnail(client, attachment.path), label, true});
    }
    return pictures;
}
