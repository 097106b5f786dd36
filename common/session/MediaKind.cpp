#include "common/session/MediaKind.h"

bool IsEncryptedKind(MediaKind mediaKind)
{
    return mediaKind == MediaKind_EncryptedImage || mediaKind == MediaKind_EncryptedExr ||
           mediaKind == MediaKind_EncryptedMovie || mediaKind == MediaKind_EncryptedPdf;
}
