/*
 * Turns ftrack component ids into picture sources that ask the client when a picture is wanted.
 */
#include "widgets/ftrack/FtrackPictures.h"

#include "common/foundations/Text.h"
#include "common/ftrack/FtrackClient.h"

#include <utility>

namespace
{

constexpr int smallSize = 141, largeSize = 1024;

// The size is part of the key, so "ftrack 141 x" and "ftrack 1024 x" stay separate pictures. An
// empty id gives an empty source.
ThumbnailSource GetSource(FtrackClient& client, const std::string& id, int size)
{
    if (id.empty())
        return {};
    return {FormatText("ftrack %d ", size) + id, [&client, id, size](ThumbnailSource::Deliver deliver) {
                client.RequestThumbnail(id, size, std::move(deliver));
            }};
}

} // namespace

ThumbnailSource GetThumbnail(FtrackClient& client, const std::string& thumbnailId)
{
    return GetSource(client, thumbnailId, smallSize);
}

std::vector<NotePicture> GetPictures(FtrackClient& client, const std::vector<FtrackExportFrame>& frames)
{
    std::vector<NotePicture> pictures;
    for (const auto& [path, component] : frames)
        if (component.empty())
            pictures.push_back({{path}, {path}, "", true});
        else
            pictures.push_back({GetThumbnail(client, component), GetSource(client, component, largeSize)});
    return pictures;
}
