#include "widgets/media/MakeMedia.h"

#include "common/foundations/EncryptionKeys.h"
#include "common/session/MediaKind.h"
#include "widgets/media/MediaExrImage.h"
#include "widgets/media/MediaFFMpeg.h"
#include "widgets/media/MediaFFMpegPlayAll.h"
#include "widgets/media/MediaFramePlayback.h"
#include "widgets/media/MediaFramePlaybackSaveFrame.h"
#include "widgets/media/MediaFreeImageFrame.h"
#include "widgets/media/MediaPDF.h"

std::unique_ptr<MediaBase> MakeMedia(MediaKind kind, bool refFile, bool forExport, const EncryptionKeys& keys)
{
    switch (kind) {
    case MediaKind_Image:
        return std::make_unique<MediaFreeImageFrame>();
    case MediaKind_EncryptedImage:
        return std::make_unique<MediaFreeImageFrame>(keys);
    case MediaKind_Exr:
        return std::make_unique<MediaExrImage>();
    case MediaKind_EncryptedExr:
        return std::make_unique<MediaExrImage>(keys);
    case MediaKind_Pdf:
        return std::make_unique<MediaPDF>();
    case MediaKind_EncryptedPdf:
        return std::make_unique<MediaPDF>(keys);
    case MediaKind_Movie:
        if (refFile && !forExport)
            return std::make_unique<MediaFFMpegPlayAll>(keys);
        return std::make_unique<MediaFFMpeg>();
    case MediaKind_EncryptedMovie:
        return std::make_unique<MediaFFMpeg>(keys);
    case MediaKind_ImageSequence:
        if (forExport)
            return std::make_unique<MediaFramePlaybackSaveFrame>();
        return std::make_unique<MediaFramePlayback>();
    default:
        return nullptr;
    }
}
