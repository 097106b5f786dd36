#include "widgets/movie/MovieWindowSaveFrame.h"

#include "common/colour/OcioInterface.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/SilentDisks.h"
#include "common/graphics/Bitmap.h"
#include "common/graphics/GlFunctions.h"
#include "common/graphics/GlSupport.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/media/MediaBase.h"
#include "widgets/media/MovieEncoder.h"
#include "widgets/movie/RenderScene.h"

#include <FreeImage.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <future>
#include <optional>
#include <utility>

static constexpr int bytesPerPixel = 4;
static constexpr int widest360 = 1920;
static constexpr int pageWidth = 1920;

static bool IsEmpty(PixelSize size)
{
    return size.width < 1 || size.height < 1;
}

/// Parts of a pixel are cut off, but not a whole one that rounding has made a hair too small.
static PixelSize Scale(PixelSize size, double x, double y)
{
    const auto scale = [](int side, double factor) {
        return static_cast<int>(std::fmin(std::fmax(side * factor + 0.001, 0), 1e6));
    };
    return {scale(size.width, x), scale(size.height, y)};
}

static PixelSize FitInto(double longestSide, PixelSize whole)
{
    const double fitting = std::min(1.0, longestSide / std::max({whole.width, whole.height, 1}));
    return Scale(whole, fitting, fitting);
}

/// Films need sides of that kind.
static PixelSize MakeEven(PixelSize size)
{
    return {(size.width + 1) / 2 * 2, (size.height + 1) / 2 * 2};
}

MovieWindowSaveFrame::MovieWindowSaveFrame(const MovieListEntry& item, const EncryptionKeys& keys,
                                           PixelSize screenSize)
    : source(std::make_shared<Source>(item)), places(item.ListPlaces(item.fullPathFileName)),
      painter(source->media)
{
    {
        auto settings = Preferences::GetInstance().operator->();
        scale = settings->SaveDrawingScale;
        usePbuffer = settings->UsePbufferDuringFrameExport;
        if (settings->SaveAtScreenSize)
            fixedSize = MakeEven(screenSize);
    }
    // The pages of a document have no pixels of their own.
    Read([keys, width = IsEmpty(fixedSize) ? pageWidth : fixedSize.width](Source& opened) {
        opened.media.OpenForExport({.path = opened.entry.fullPathFileName, .keys = keys}, opened.entry);
        if (opened.media.IsOpen())
            opened.media.GetMedia(0)->SetViewWidth(width);
    });
    if (buffer.Enter({1, 1})) {
        longestSide = GetMaxTextureSize();
        buffer.Leave();
    }
}

MovieWindowSaveFrame::~MovieWindowSaveFrame()
{
    if (!buffer.Enter({1, 1}))
        return;
    painter.Release();
    target.DestroyTargets();
    buffer.Leave();
}

bool MovieWindowSaveFrame::Read(std::function<void(Source&)> read)
{
    const auto readSource = [source = source, read = std::move(read)] {
        read(*source);
        return true;
    };
    isDiskSilent = isDiskSilent || !ReadUnlessSilent(places, readSource);
    return !isDiskSilent;
}

bool MovieWindowSaveFrame::LoadFrame(int frame)
{
    return Read([frame](Source& opened) { opened.media.SetCurrentFrame(frame); });
}

// -- Sizes

/// The view of the item on the screen, or larger where the picture has more pixels than it shows there.
PixelSize MovieWindowSaveFrame::GetSeenSize(const RenderScene& scene) const
{
    const QVPoint<float> seen = scene.view.viewSize; // of one eye; the media may hold both beside each other
    const PixelRect eye = GetPassArea(0, {2, 2}, scene.layout);
    const PixelSize view{static_cast<int>(seen.x) * 2 / eye.width, static_cast<int>(seen.y) * 2 / eye.height};
    if (!IsEmpty(fixedSize))
        return MakeEven(view);
    const RenderPass pass = painter.PreparePass(scene, 0, view, false);
    const float pixels = (pass.view.right - pass.view.left) * pass.frame.width * pass.aspectScale.x;
    const double factor = std::fmax(pixels / pass.area.width, 1);
    return FitInto(longestSide, Scale(view, factor, factor));
}

/// Of the frame that is loaded: the pages of a document differ.
PixelSize MovieWindowSaveFrame::GetSaveSize(const RenderScene& scene) const
{
    if (scene.items[0].zoom != ZoomState())
        return GetSeenSize(scene);
    if (!IsEmpty(fixedSize))
        return fixedSize;
    const PixelSize size = painter.GetMediaSize(0);
    if (scene.layout.is360) {
        const double factor = std::min(1.0, double{widest360} / std::max(size.width, 1));
        return Scale(size, factor, factor);
    }
    const QVPoint<float> aspect = painter.PreparePass(scene, 0, size, false).aspectScale;
    return FitInto(longestSide, Scale(size, aspect.x, aspect.y));
}

PixelSize MovieWindowSaveFrame::GetFileSize(PixelSize painted) const
{
    return Scale(painted, scale, scale);
}

// -- Painting

/// Only when it changes: a film saves thousands of frames in the same way.
static void LogWayOfSaving(const char* way)
{
    static std::atomic<const char*> last = nullptr;
    if (last.exchange(way) != way)
        LogLine(way);
}

/// Afterwards the context is current, and what is painted goes into a picture of that size.
bool MovieWindowSaveFrame::PrepareSaving(PixelSize size)
{
    if (!usePbuffer) {
        if (buffer.Enter({1, 1}) && target.CreateTargets({size}) && target.BindTarget(0, true)) {
            LogWayOfSaving("Saving Frame using FBOs");
            return true;
        }
        buffer.Leave();
        usePbuffer = true;
    }
    const bool isEntered = buffer.Enter(size);
    LogWayOfSaving(isEntered ? "Saving Frame using pBuffers" : "Could not create pixel buffer");
    return isEntered;
}

/// Of a stereo pair that is shown to one eye only, the other half stays black.
static void BlackenUnseenEye(const RenderScene& scene, PixelSize size)
{
    const StereoEyes eyes = scene.view.stereo.eyes;
    if (!scene.layout.stereo || (eyes != StereoEyes_Left && eyes != StereoEyes_Right))
        return;
    const PixelRect area = GetPassArea(eyes == StereoEyes_Left ? 1 : 0, size, scene.layout);
    glEnable(GL_SCISSOR_TEST);
    glScissor(area.x, area.y, area.width, area.height);
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    glDisable(GL_SCISSOR_TEST);
}

bool MovieWindowSaveFrame::ReadFrame(RenderScene scene, int frame, PixelSize size, DisplayStore& drawings,
                                     std::vector<unsigned char>& pixels)
{
    MediaBase& media = *source->media.GetMedia(0);
    if (!media.GetFrameBuffer() || IsEmpty(GetFileSize(size)) || !PrepareSaving(size))
        return false;
    scene.frame = scene.items[0].frame = frame;
    const int count = std::max(source->entry.GetWholeFrameCount(), source->entry.totalFrames);
    const bool hasLayer = source->media.IsFreeImageFrame(0) && media.GetCurrentFrame() == frame;
    if (count > 0 && frame >= count && !hasLayer) {
        painter.ReleaseFrames(); // the media has become shorter: its last picture is not what was drawn on
    } else {
        media.SetFrameDirty(true);
        painter.UploadFrames();
    }
    painter.Paint(scene, size, false, &drawings);
    lacksColours =
        lacksColours || (scene.coloursShown && !GetOcioConfiguration().GetFailureOf(source->entry).empty());
    BlackenUnseenEye(scene, size);

    bool isWhole = !TakeOutOfMemory();
    pixels.resize(size_t{bytesPerPixel} * size.width * size.height);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, size.width, size.height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    isWhole = isWhole && glGetError() == GL_NO_ERROR;
    if (!usePbuffer)
        target.UnbindTarget();
    buffer.Leave();
    return isWhole;
}

// -- Pictures

static Bitmap MakeBitmap(const std::vector<unsigned char>& pixels, PixelSize size)
{
    Bitmap bitmap(FreeImage_Allocate(size.width, size.height, 24));
    const unsigned char* from = pixels.data();
    for (int row = 0; bitmap && row < size.height; ++row) {
        BYTE* to = FreeImage_GetScanLine(bitmap.get(), row);
        for (int column = 0; column < size.width; ++column, from += bytesPerPixel, to += 3) {
            to[FI_RGBA_RED] = from[0];
            to[FI_RGBA_GREEN] = from[1];
            to[FI_RGBA_BLUE] = from[2];
        }
    }
    return bitmap;
}

bool MovieWindowSaveFrame::RenderAndSave(const RenderScene& scene, int frame, SessionState& state,
                                         const std::string& path)
{
    if (!IsMediaOpen())
        return false;
    static constexpr char saving[] = "Saving frames...";
    const auto read = [&] {
        const ShownItem& item = scene.items[0];
        GetOcioConfiguration().GetDisplayLut(item.ocioColourSpace, item.ocioLook); // may read files
        return LoadFrame(frame);
    };
    if (!WaitForDisk(read, saving))
        return false;
    const PixelSize size = GetSaveSize(scene);
    std::vector<unsigned char> pixels;
    if (!ReadFrame(scene, frame, size, *state.GetDisplayStore(), pixels))
        return false;
    Bitmap picture = MakeBitmap(pixels, size);
    if (const PixelSize scaled = GetFileSize(size); picture && scaled != size)
        picture.reset(FreeImage_Rescale(picture.get(), scaled.width, scaled.height, FILTER_BOX));
    const ImageFormat format = path.ends_with(".png") ? ImageFormat::Png : ImageFormat::Jpeg;
    return WaitForDisk([&] { return SaveBitmap(picture.get(), format, path); }, saving);
}

// -- Films

namespace
{

/// A new film on a disk that may fall silent. Then its last step is left behind with it, and so is its end,
/// which waits for the disk as well.
class WrittenFilm
{
public:
    explicit WrittenFilm(const std::string& path) : path(path), film(std::make_shared<MovieEncoder>()) {}
    ~WrittenFilm()
    {
        static JobQueue& queue = *new JobQueue(64); // a thread for each that hangs
        if (isSilent)
            queue.Add([film = std::move(film)] {});
    }
    WrittenFilm(const WrittenFilm&) = delete;
    WrittenFilm& operator=(const WrittenFilm&) = delete;

    /// `step` owns all that it needs. False after the first failure.
    bool Write(std::function<bool(MovieEncoder&)> step)
    {
        const std::optional<bool> written =
            ReadUnlessSilent({path}, [film = film, step = std::move(step)] { return step(*film); });
        isSilent = isSilent || !written;
        return written.value_or(false);
    }

private:
    const std::string path;
    std::shared_ptr<MovieEncoder> film;
    bool isSilent = false;
};

} // namespace

bool MovieWindowSaveFrame::ExportAnnotatedMovie(const RenderScene& scene, DisplayStore& drawings,
                                                const std::string& path, const Progress& progress)
{
    if (!IsMediaOpen())
        return false;
    const PixelSize size = GetSaveSize(scene); // a frame of another size is fitted into it
    const PixelSize fileSize = GetFileSize(size);
    const int count = source->entry.totalFrames;
    WrittenFilm film(path);
    std::vector<int64_t> times;
    if (source->entry.IsMovie()) // an image sequence plays at whatever rate was chosen last
        times = source->entry.frameTimes;
    const auto start = [path, fileSize, times, rate = source->entry.framesPerSecond](MovieEncoder& encoder) {
        return encoder.StartExport(path, fileSize.width, fileSize.height, rate, times);
    };
    if (count < 1 || !film.Write(start))
        return false;

    // One frame is encoded while the next one is painted.
    using Pixels = std::vector<unsigned char>;
    const std::array pictures = {std::make_shared<Pixels>(), std::make_shared<Pixels>()};
    std::future<bool> encoded;
    for (int frame = 0; frame < count; ++frame) {
        const std::shared_ptr<Pixels>& pixels = pictures[frame % 2];
        if (!LoadFrame(frame) || !progress(frame, count) ||
            !ReadFrame(scene, frame, size, drawings, *pixels) || (encoded.valid() && !encoded.get()))
            return false;
        const auto encode = [pixels, size](MovieEncoder& encoder) {
            const int pitch = size.width * bytesPerPixel;
            return encoder.ExportFrame(
                {pixels->data() + pixels->size() - pitch, -pitch, size.width, size.height});
        };
        encoded = std::async(std::launch::async, [&film, encode] { return film.Write(encode); });
    }
    return encoded.get() && film.Write([](MovieEncoder& encoder) { return encoder.FinishExport(); });
}
