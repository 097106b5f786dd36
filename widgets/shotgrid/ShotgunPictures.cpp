#include "widgets/shotgrid/ShotgunPictures.h"

#include "common/foundations/Text.h"
#include "common/shotgrid/ShotgunClient.h"

#include <utility>

ThumbnailSource GetThumbnail(ShotgunClient& client, const ShotgunPicture& picture)
{
    return {picture.url, [&client, picture](ThumbnailSource::Deliver deliver) {
                client.DownloadThumbnail(picture, std::move(deliver));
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
            pictures.push_back(
                {GetThumbnail(client, attachment.image),
                 GetThumbnail(client, {attachment.path, "Attachment", attachment.attachmentId, "this_file"}),
                 label, true});
    }
    return pictures;
}
