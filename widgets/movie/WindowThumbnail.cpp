#include "widgets/movie/WindowThumbnail.h"

#include "common/graphics/Bitmap.h"
#include "widgets/media/ImageFile.h"
#include "widgets/movie/MovieWindow.h"

bool WriteThumbnailImage(MovieWindow& window, int eye, const std::string& path,
                         const std::optional<EncryptionKeys>& keys)
{
    constexpr PixelSize size{256, 144};
    constexpr int fineness = 3; // painted larger and then averaged, so that thin lines stay whole
    const Bitmap picture = window.RenderEyeToBitmap(eye, {size.width * fineness, size.height * fineness});
    const Bitmap thumbnail = picture ? MakeThumbnail(picture.get(), size.width, size.height) : nullptr;
    return thumbnail && WriteThumbnail(thumbnail.get(), path, keys);
}
