#include "widgets/media/MediaPDF.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "common/foundations/MediaCipher.h"
#include "common/session/MovieListEntry.h"
#include "widgets/media/ImageFile.h"

#include <poppler-document.h>
#include <poppler-global.h>
#include <poppler-image.h>
#include <poppler-page-renderer.h>
#include <poppler-page.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <fstream>
#include <string_view>

namespace
{

constexpr size_t headerRoom = 1024; // the mark of a document stands within its first bytes

/// The library would search all of a foreign file for something to read.
bool BeginsLikeDocument(std::string_view data)
{
    return data.substr(0, headerRoom).find("%PDF-") != std::string_view::npos;
}

bool IsDocumentFile(const std::string& path, const std::optional<EncryptionKeys>& keys)
{
    if (!IsReadable(path))
        return false;
    std::array<char, headerRoom> start{};
    std::ifstream(path, std::ios::binary).read(start.data(), start.size());
    if (keys)
        MediaCipher(*keys).DecryptBuffer(start.data(), start.size(), start.data());
    return BeginsLikeDocument({start.data(), start.size()});
}

/// A page as it is held for reading, with its size in points.
struct Page {
    Page(const poppler::document& document, int index) : page(document.create_page(index)), index(index)
    {
        if (!page)
            return;
        width = page->page_rect().width();
        height = page->page_rect().height();
        if (page->orientation() == poppler::page::landscape || page->orientation() == poppler::page::seascape)
            std::swap(width, height);
    }
    explicit operator bool() const { return width >= 1 && height >= 1 && std::max(width, height) < INT_MAX; }

    /// Pixels a point. A poster gets fewer than the window asks for, or it would take all memory.
    double GetScale(int viewWidth) const
    {
        constexpr double longestSide = 16384;
        constexpr double mostPixels = 64 << 20;
        return std::min({std::clamp(viewWidth / width, 1.0, 5.0), longestSide / std::max(width, height),
                         std::sqrt(mostPixels / (width * height))});
    }

    static int ToPixels(double points, double scale)
    {
        constexpr double rounding = 1e-6; // or a page might be one pixel narrower than its window
        return std::max(static_cast<int>(points * scale + rounding), 1);
    }

    /// On white paper; empty when it cannot be drawn.
    MediaFrameBuffer Draw(double scale) const
    {
        constexpr double pointsPerInch = 72;
        const int columns = ToPixels(width, scale);
        const int rows = ToPixels(height, scale);
        poppler::page_renderer renderer;
        renderer.set_render_hints(poppler::page_renderer::antialiasing |
                                  poppler::page_renderer::text_antialiasing);
        renderer.set_image_format(poppler::image::format_argb32);
        const auto image = std::make_shared<const poppler::image>(renderer.render_page(
            page.get(), pointsPerInch * columns / width, pointsPerInch * rows / height, 0, 0, columns, rows));
        MediaFrameBuffer buffer;
        if (!image->is_valid())
            return buffer;
        buffer.format = MediaFrameBuffer::Format::Bgrx8;
        buffer.frame = index;
        buffer.width = image->width();
        buffer.height = image->height();
        buffer.planes[0] = {reinterpret_cast<const unsigned char*>(image->const_data()),
                            image->bytes_per_row(), buffer.width, buffer.height};
        buffer.memory = image;
        return buffer;
    }

    const std::unique_ptr<poppler::page> page;
    const int index;
    double width = 0;
    double height = 0;
};

} // namespace

MediaPDF::MediaPDF(std::optional<EncryptionKeys> keys) : MediaBase(std::move(keys))
{
    [[maybe_unused]] static const bool isSilent = [] {
        poppler::set_debug_error_function([](const std::string&, void*) {}, nullptr);
        return true;
    }();
}

MediaPDF::~MediaPDF() = default;

// -- Opening

bool MediaPDF::Load(const std::string& path)
{
    Close();
    if (!IsDocumentFile(path, GetKeys()))
        return false;
    if (GetKeys()) {
        documentData = MediaCipher(*GetKeys()).DecryptFile(path).value_or("");
        if (documentData.size() <= INT_MAX)
            document.reset(poppler::document::load_from_raw_data(documentData.data(),
                                                                 static_cast<int>(documentData.size())));
    } else {
        document.reset(poppler::document::load_from_file(path));
    }
    pageCount = document && !document->is_locked() ? document->pages() : 0;
    return pageCount > 0;
}

bool MediaPDF::Probe(const std::string& path, MovieListEntry& entry)
{
    if (!Load(path))
        return false;
    const Page first(*document, 0);
    if (!first)
        return false;
    entry.duration = entry.totalFrames = entry.probedFrameCount = pageCount;
    entry.durationScale = 1;
    entry.frameDuration = 1;
    entry.framesPerSecond = 1;
    entry.inFrame = 0;
    entry.outFrame = pageCount - 1;
    entry.codecName = "PDF";
    entry.width = static_cast<int>(first.width);
    entry.height = static_cast<int>(first.height);
    if (entry.ocioColourSpace == "default")
        entry.ocioColourSpace = "sRGB";
    WriteBorderedThumbnail(first.Draw(first.GetScale(0)), entry.thumbnailPath, GetKeys());
    return true;
}

void MediaPDF::Open(const std::string& path, int frame, const MediaOpenOptions&, MovieListEntry&)
{
    if (!Load(path))
        return;
    ShowPage(std::clamp(frame, 0, pageCount - 1));
    if (!GetFrameBuffer())
        ShowPage(0);
    SetOpen(static_cast<bool>(GetFrameBuffer()));
}

void MediaPDF::Close()
{
    SetOpen(false);
    document.reset();
    documentData = {};
    pageCount = 0;
    const std::lock_guard guard(lock);
    shown = {};
}

std::string MediaPDF::GetName() const
{
    return IsEncrypted() ? "PDF (Encrypted)" : "PDF";
}

// -- The page

MediaFrameBuffer MediaPDF::GetFrameBuffer() const
{
    const std::lock_guard guard(lock);
    return shown;
}

void MediaPDF::SetViewWidth(int width)
{
    viewWidth = width;
    if (IsOpen())
        ShowPage(GetCurrentFrame());
}

void MediaPDF::SetCurrentFrame(int frame)
{
    if (frame >= 0 && IsOpen())
        ShowPage(std::min(frame, pageCount - 1));
}

void MediaPDF::ShowPage(int index)
{
    MediaFrameBuffer drawn = WaitForDisk([&] { // the library reads each page when it is needed
        const Page page(*document, index);
        const double scale = page ? page.GetScale(viewWidth) : 1;
        const bool isShown = index == GetCurrentFrame() && Page::ToPixels(page.width, scale) == GetWidth();
        return page && !isShown ? page.Draw(scale) : MediaFrameBuffer();
    });
    if (!drawn)
        return;
    const std::lock_guard guard(lock);
    shown = std::move(drawn);
    SetFrameDirty(true);
}
