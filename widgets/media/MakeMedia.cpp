#include "widgets/media/MakeMedia.h"

#include "common/foundations/EncryptionKeys.h"
#include "common/session/MediaKind.h"
#include "widgets/media/MediaFreeImageFrame.h"

std::unique_ptr<MediaBase> MakeMedia(int kind, bool refFile, bool forExport, const EncryptionKeys& keys)
{
    switch (kind) {
    case MediaKind_Image:
        return std::make_unique<MediaFreeImageFrame>();
    case MediaKind_EncryptedImage:
        return std::make_unique<MediaFreeImageFrame>(keys);
    default:
        return nullptr;
    }
}
