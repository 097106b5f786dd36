#include "widgets/media/MediaFramePlayback.h"

#include "Resources/EmbeddedFiles.h"
#include "common/foundations/Files.h"
#include "common/foundations/FrameNumber.h"
#include "common/foundations/LastCatch.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"
#include "widgets/media/FilmScans.h"
#include "widgets/media/PixelPool.h"
#include "widgets/media/ShowInTime.h"

#include <FreeImage.h>

#include <algorithm>
#include <cmath>
#include <cstring>

using Format = MediaFrameBuffer::Format;

MediaFramePlayback::MediaFramePlayback()
    : MediaBase({}), floatRenderType(Preferences::GetInstance()->FramePlaybackFloatingPointRenderType),
      schedule(*this, sequence)
{
    sequence.rate = std::max(Preferences::GetInstance()->FramePlaybackFPS, 1);
}

MediaFramePlayback::~MediaFramePlayback()
{
    MediaFramePlayback::Close();
}

// -- The files

static SequenceFiles FindFiles(const std::string& path, int knownFrames)
{
    const std::string pattern = Preferences::GetInstance()->FramePlaybackRegEX;
    return {path, pattern, knownFrames};
}

static std::vector<int64_t> MakeFrameTimes(int count, int rate)
{
    std::vector<int64_t> times(static_cast<size_t>(count));
    for (int frame = 0; frame < count; ++frame)
        times[static_cast<size_t>(frame)] = int64_t{frame} * 1000 / rate;
    return times;
}

/// A sequence keeps the rate that the others or a session file have told: pictures have none of their own. Of
/// a still they tell one frame a second.
void MediaFramePlayback::TakeToldRate(const MovieListEntry& entry)
{
    constexpr float fastest = 1000;
    const RemoteMovieInfo& told = entry.remoteInfo;
    // Off line nobody tells it. What was chosen for another sequence meanwhile is not this one's, nor is the
    // rate of a still, with the scale 1, or of a film, whose frames last longer.
    const bool wasSequence = entry.durationScale != 1 && entry.frameDuration == 1;
    float rate = wasSequence ? entry.framesPerSecond : 0;
    if (told.framesPerSecond >= 1 && told.durationScale != 1)
        rate = told.framesPerSecond;
    if (rate >= 1)
        sequence.rate = static_cast<int>(std::lround(std::min(rate, fastest)));
}

bool MediaFramePlayback::Probe(const std::string& path, MovieListEntry& entry)
{
    const RemoteMovieInfo& announced = entry.remoteInfo;
    // By a session file. A still picture's layers have been counted as frames when it was opened before.
    const int savedFrames = entry.durationScale == 1 ? 0 : entry.totalFrames;
    const SequenceFiles files = FindFiles(path, std::max(announced.totalFrames, savedFrames));
    if (!files)
        return false;
    // The others may have frames that are missing here, but anybody can announce any number.
    constexpr int mostAnnouncedFrames = 100'000;
    if (announced.totalFrames > 0 && announced.durationScale == 1)
        return false; // a still picture, whose layers some have counted as frames
    int count = announced.totalFrames;
    if (count <= 0 || count > mostAnnouncedFrames) {
        for (count = 0; files.Has(count);)
            ++count;
        // The last ones of a saved session's sequence may not have been copied to this disk yet.
        if (count > 1 && savedFrames <= mostAnnouncedFrames)
            count = std::max(count, savedFrames);
    }
    if (count < 2)
        return false;
    const std::unique_ptr<ExrFile> exr = ExrFile::Open(path);
    const ImageFile first = exr ? ImageFile{exr->ReadFrame(exr->GetCanvas()), FIF_EXR} : LoadImageFile(path);
    Image picture = first.bitmap ? ToRgb8(first.bitmap.get()) : nullptr;
    if (!picture)
        return false;

    TakeToldRate(entry);
    entry.duration = 1;
    entry.durationScale = 1000;
    entry.frameDuration = 1;
    entry.framesPerSecond = GetFrameRate();
    entry.totalFrames = entry.probedFrameCount = count;
    // Whoever has announced it without having a file knows the size from a session file.
    entry.fileSize =
        announced.fileSize > 0 && announced.height > 0 ? announced.fileSize : files.GetSize(count);
    entry.frameTimes = MakeFrameTimes(count, sequence.rate);
    if (entry.inFrame == -1 && entry.outFrame == -1) {
        entry.inFrame = 0;
        entry.outFrame = count - 1;
    }
    entry.width = static_cast<int>(FreeImage_GetWidth(picture.get()));
    entry.height = static_cast<int>(FreeImage_GetHeight(picture.get()));
    entry.codecName = GetImageFormatName(first.format);
    if (entry.ocioColourSpace == "default")
        entry.ocioColourSpace = entry.GetColourSpaceOfFile();
    if (Preferences::GetInstance()->DisplayThumbnails)
        WriteFileThumbnail({std::move(picture), first.format}, entry.thumbnailPath, {});
    return true;
}

/// Scaled into the sequence's size, on black.
static std::shared_ptr<FIBITMAP> MakeMissingFrame(int width, int height)
{
    const Image decoded = DecodeImage(FindData("Images/MissingFrame.png")).bitmap;
    Image source(decoded ? FreeImage_ConvertTo32Bits(decoded.get()) : nullptr);
    return {FitPicture(std::move(source), width, height).release(), ImageDeleter()};
}

/// A row of bytes with a fourth one for each pixel: so the graphics card takes them fastest.
static void WidenRow(const unsigned char* source, unsigned char* target, int width)
{
    uint32_t pixel = 0;
    for (int x = 0; x + 1 < width; ++x) {
        std::memcpy(&pixel, source + 3 * x, sizeof(pixel)); // with a byte of the next one
        pixel &= 0xffffff;
        std::memcpy(target + 4 * x, &pixel, sizeof(pixel));
    }
    std::memcpy(&pixel, source + 3 * (width - 1), 3);
    std::memcpy(target + 4 * (width - 1), &pixel, sizeof(pixel));
}

/// The pictures in memory, by the kind of the files'.
static Format GetFormat(FREE_IMAGE_TYPE type, FloatRenderType floatRenderType)
{
    constexpr FREE_IMAGE_TYPE fine[] = {FIT_UINT16, FIT_RGB16, FIT_RGBA16, FIT_RGBF, FIT_RGBAF};
    if (floatRenderType == FloatRenderType_Bytes || std::ranges::find(fine, type) == std::end(fine))
        return Format::Bgrx8;
    if (floatRenderType == FloatRenderType_Half)
        return Format::BgrHalf;
    return type == FIT_RGBAF ? Format::RgbaFloat : Format::RgbFloat;
}

MediaFrameBuffer MediaFramePlayback::MakeBuffer(std::shared_ptr<unsigned char> pixels) const
{
    MediaFrameBuffer buffer;
    buffer.format = format;
    buffer.width = width;
    buffer.height = height;
    buffer.planes[0] = {pixels.get(), width * BytesPerPixel(format), width, height};
    buffer.memory = std::move(pixels);
    return buffer;
}

/// Of the sequence's size, and floats in the precision that the user wants.
MediaFrameBuffer MediaFramePlayback::LoadPicture(const std::string& path) const
{
    const std::shared_ptr<unsigned char> memory = pool->Get();
    if (memory && isOfScans && ReadFilmScan(path, width, height, format, memory.get()))
        return MakeBuffer(memory);
    const std::unique_ptr<ExrFile> exr = memory && canvas ? ExrFile::Open(path) : nullptr;
    if (exr && exr->ReadFrame(*canvas, format, memory.get()))
        return MakeBuffer(memory);
    ImageFile file = LoadImageFile(path, fileFormat, 0);
    if (!file.bitmap) // perhaps of another kind than the first file
        file = LoadImageFile(path);
    Image picture = FitPicture(ToDisplayable(std::move(file.bitmap)), width, height);
    if (picture && memory && format == Format::BgrHalf && WriteHalfFloats(picture.get(), memory.get()))
        return MakeBuffer(memory);
    if (picture)
        picture = ConvertFloats(std::move(picture), floatRenderType);
    if (!picture || !memory || format != Format::Bgrx8 || FreeImage_GetImageType(picture.get()) != FIT_BITMAP)
        return MakeFrameBuffer({picture.release(), ImageDeleter()});
    for (int y = 0; y < height; ++y)
        WidenRow(FreeImage_GetScanLine(picture.get(), height - 1 - y),
                 memory.get() + static_cast<ptrdiff_t>(y) * width * 4, width);
    return MakeBuffer(memory);
}

// -- Opening

/// The first file tells the size and the kind of all frames.
void MediaFramePlayback::ExamineFirstFile(const std::string& path, const MovieListEntry& entry)
{
    canvas.reset();
    isOfScans = false;
    if (const std::unique_ptr<ExrFile> exr = ExrFile::Open(path)) {
        canvas = exr->GetCanvas();
        fileFormat = FIF_EXR;
        format = GetFormat(FIT_RGBF, floatRenderType);
        width = canvas->shown.width;
        height = canvas->shown.height;
        return;
    }
    // The header tells enough, but for photographs that are turned while they are read.
    ImageFile file = LoadImageFile(path, FIF_UNKNOWN, FIF_LOAD_NOPIXELS);
    if (file.format == FIF_JPEG)
        file = LoadImageFile(path);
    fileFormat = file.format;
    isOfScans = GetImageFormatName(fileFormat) == "DPX" || GetImageFormatName(fileFormat) == "CINEON";
    format =
        file.bitmap ? GetFormat(FreeImage_GetImageType(file.bitmap.get()), floatRenderType) : Format::Bgrx8;
    width = file.bitmap ? static_cast<int>(FreeImage_GetWidth(file.bitmap.get())) : entry.width;
    height = file.bitmap ? static_cast<int>(FreeImage_GetHeight(file.bitmap.get())) : entry.height;
}

void MediaFramePlayback::Open(const std::string& path, int frame, const MediaOpenOptions& options,
                              MovieListEntry& entry)
{
    Close();
    if (!IsReadableDirectory(GetParentDirectory(path)))
        return; // its disk is away: the sequence is missing as a whole and can be located, like a film
    ExamineFirstFile(path, entry);
    if (width <= 0 || height <= 0)
        return;
    pool = std::make_unique<PixelPool>(static_cast<size_t>(width) * height * BytesPerPixel(format));

    std::vector<std::string> paths;
    if (const SequenceFiles files = FindFiles(path, entry.totalFrames))
        for (int index = 0; index < entry.totalFrames; ++index)
            paths.push_back(files.GetPath(index));
    sequence.frameCount = static_cast<int>(paths.size());
    TakeToldRate(entry);
    frameTimes = MakeFrameTimes(sequence.frameCount, sequence.rate);
    entry.frameTimes = frameTimes;
    entry.framesPerSecond = GetFrameRate();
    const int last = std::max(sequence.frameCount - 1, 0);
    if (entry.inFrame == -1 || entry.outFrame == -1) {
        entry.inFrame = 0;
        entry.outFrame = last;
    }
    SetFrameRange(0, last);

    screen = options.screen;
    sequence.isDriven = options.isSecondary && options.clock;
    sequence.clock = sequence.isDriven ? options.clock : std::make_shared<PlaybackClock>();
    FrameCache::Settings settings;
    {
        auto preferences = Preferences::GetInstance().operator->();
        settings.memory = int64_t{std::max(preferences->FramePlaybackCacheSize, 1)} << 20;
        settings.threads =
            preferences->FramePlaybackNumberLoadingThreads + preferences->FramePlaybackNumberDecodeThreads;
    }
    settings.frameBytes = int64_t{width} * height * BytesPerPixel(format);
    if (!isOfScans && !canvas) // those two are read straight into the frame's memory
        reusedMemory.emplace();
    sequence.cache = std::make_unique<FrameCache>(
        std::move(paths), settings, [this](const std::string& filePath) { return LoadPicture(filePath); },
        [this, folder = GetParentDirectory(path)](int, FrameCache::State state) {
            if (state == FrameCache::State::Unreadable && screen && !IsReadableDirectory(folder))
                screen->OnDiskFailed(); // else every frame would be taken for one that was never rendered
            OnFrameChanged(state);
        });
    SetCurrentFrame(frame);
    if (screen)
        showThread =
            std::jthread([this](const std::stop_token& stop) { ShowInTime(*this, schedule, *screen, stop); });
    SetOpen(true);
}

void MediaFramePlayback::Close()
{
    SetOpen(false);
    showThread = {};
    sequence.cache.reset();
    sequence.frameCount = 0;
    reusedMemory.reset();
    standInThread = {};
    hasStandIn = false;
    schedule->Clear();
}

std::string MediaFramePlayback::GetName() const
{
    switch (format) {
    case Format::RgbFloat:
    case Format::RgbaFloat:
        return "MediaFramePlayback (32bit float)";
    case Format::BgrHalf:
        return "MediaFramePlayback (16bit float)";
    default:
        return "MediaFramePlayback (8bit RGB)";
    }
}

std::vector<bool> MediaFramePlayback::GetCachedFrameList() const
{
    return sequence.cache ? sequence.cache->GetDecoded() : std::vector<bool>();
}

// -- Showing

void MediaFramePlayback::OnFrameChanged(FrameCache::State state)
{
    if (state == FrameCache::State::Empty && screen)
        screen->OnFramesReplaced();
    if (state == FrameCache::State::Unreadable)
        PrepareStandIn();
    schedule.Wake();
    if (screen && GetPlaybackSpeed() == 0)
        screen->RequestRedraw(); // the controls over the picture show how far the cache is filled
}

/// Making the picture takes as long as several frames, so nobody waits for it.
void MediaFramePlayback::PrepareStandIn()
{
    if (hasStandIn.exchange(true))
        return;
    standInThread = std::jthread([this] {
        TryAndLog("Painting a missing frame", [this] {
            const MediaFrameBuffer picture = MakeFrameBuffer(MakeMissingFrame(width, height));
            schedule->SetStandIn(picture);
        });
    });
}

bool MediaFramePlayback::ShowDueFrame()
{
    if (!sequence.cache)
        return false;
    if (schedule->ShowDue())
        return true;
    if (schedule->LacksStandIn())
        PrepareStandIn();
    return false;
}
