#include "widgets/media/FrameConverter.h"

#include "common/foundations/JobQueue.h"
#include "widgets/media/FfmpegPointers.h"
#include "widgets/media/PixelPool.h"
#include "widgets/media/YuvMatrix.h"
#include "widgets/media/YuvToRgb.h"

extern "C" {
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

#include <algorithm>
#include <array>
#include <cstring>
#include <mutex>
#include <thread>
#include <vector>

namespace
{

constexpr int rowAlignment = 64;

/// For all films together: no more conversions at once than there are processors.
JobQueue& GetConversionQueue()
{
    static JobQueue& queue =
        *new JobQueue(static_cast<int>(std::max(std::thread::hardware_concurrency(), 2u)));
    return queue;
}

bool IsFullRange(const AVFrame& frame, ColourRange colourRange)
{
    return colourRange == ColourRange_AsInFile ? HasFullRange(frame) : colourRange == ColourRange_Full;
}

/// As the frame itself says, whatever file it comes from. Primaries that no HDR standard has are taken for
/// the nearest ones.
std::string_view GetHdrColourSpace(const AVFrame& frame)
{
    const bool isWide =
        frame.color_primaries == AVCOL_PRI_BT2020 || frame.color_primaries == AVCOL_PRI_UNSPECIFIED;
    switch (frame.color_trc) {
    case AVCOL_TRC_ARIB_STD_B67:
        return isWide ? "HLG" : "HLG P3";
    case AVCOL_TRC_SMPTE2084:
        return isWide ? "PQ" : "PQ P3";
    default:
        return "";
    }
}

/// They wait for the screen, or have just been there.
constexpr int usualPictures = 32;

struct ScalerDeleter {
    void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};

} // namespace

struct FrameConverter::State {
    explicit State(const Options& options)
        : options(options), pitch((options.width * 4 + rowAlignment - 1) / rowAlignment * rowAlignment),
          pool(static_cast<size_t>(pitch) * options.height + rowAlignment, usualPictures)
    {
        if (options.quarterTurns == 0)
            return;
        const bool isLying = options.quarterTurns % 2 != 0;
        lying = std::make_unique<FrameConverter>(Options{isLying ? options.height : options.width,
                                                         isLying ? options.width : options.height,
                                                         options.colourRange});
    }

    /// Scalers remember things while they work, so each conversion borrows one.
    class Scaler
    {
    public:
        explicit Scaler(const State& state) : state(state)
        {
            const std::lock_guard guard(state.lock);
            if (!state.scalers.empty()) {
                scaler = std::move(state.scalers.back());
                state.scalers.pop_back();
            }
        }
        ~Scaler()
        {
            const std::lock_guard guard(state.lock);
            state.scalers.push_back(std::move(scaler));
        }
        SwsContext* Prepare(const AVFrame& frame)
        {
            scaler.reset(sws_getCachedContext(
                scaler.release(), frame.width, frame.height, static_cast<AVPixelFormat>(frame.format),
                state.options.width, state.options.height, AV_PIX_FMT_BGR0,
                SWS_BILINEAR | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT, nullptr, nullptr, nullptr));
            if (scaler) {
                constexpr int one = 1 << 16;
                sws_setColorspaceDetails(scaler.get(), sws_getCoefficients(ChooseYuvMatrix(frame)),
                                         IsFullRange(frame, state.options.colourRange),
                                         sws_getCoefficients(SWS_CS_DEFAULT), 1, 0, one, one);
            }
            return scaler.get();
        }

    private:
        const State& state;
        std::unique_ptr<SwsContext, ScalerDeleter> scaler;
    };

    bool Scale(const AVFrame& frame, unsigned char* pixels) const
    {
        Scaler scaler(*this);
        SwsContext* context = scaler.Prepare(frame);
        return context &&
               sws_scale(context, frame.data, frame.linesize, 0, frame.height, &pixels, &pitch) > 0;
    }

    const Options options;
    const int pitch;
    const PixelPool pool;
    std::unique_ptr<const FrameConverter> lying; ///< for the pictures as the film has them
    mutable std::mutex lock;
    mutable std::vector<std::unique_ptr<SwsContext, ScalerDeleter>> scalers;
};

FrameConverter::FrameConverter(const Options& options) : state(std::make_shared<State>(options)) {}
FrameConverter::~FrameConverter() = default;

bool FrameConverter::IsPlanar(int pixelFormat) const
{
    switch (pixelFormat) {
    case AV_PIX_FMT_YUV420P:
    case AV_PIX_FMT_YUV422P:
    case AV_PIX_FMT_YUV444P:
    case AV_PIX_FMT_YUV410P:
    case AV_PIX_FMT_YUV411P:
    case AV_PIX_FMT_YUVJ420P:
    case AV_PIX_FMT_YUVJ422P:
    case AV_PIX_FMT_YUVJ444P:
        return state->options.planarFrames && state->options.quarterTurns == 0;
    default:
        return false;
    }
}

/// The planes as they are; the buffer keeps the frame.
static MediaFrameBuffer PassOn(const std::shared_ptr<const AVFrame>& frame, ColourRange colourRange)
{
    MediaFrameBuffer buffer;
    buffer.format = MediaFrameBuffer::Format::Yuv;
    const AVPixFmtDescriptor* format = av_pix_fmt_desc_get(static_cast<AVPixelFormat>(frame->format));
    const LumaWeights weights = GetLumaWeights(ChooseYuvMatrix(*frame));
    buffer.yuv = {IsFullRange(*frame, colourRange), static_cast<float>(weights.red),
                  static_cast<float>(weights.blue), 1 << format->log2_chroma_w, 1 << format->log2_chroma_h};
    buffer.bottomUp = frame->linesize[0] < 0;
    for (int index = 0; index < 3; ++index) {
        MediaFrameBuffer::Plane& plane = buffer.planes[index];
        plane.width = index == 0 ? frame->width : AV_CEIL_RSHIFT(frame->width, format->log2_chroma_w);
        plane.height = index == 0 ? frame->height : AV_CEIL_RSHIFT(frame->height, format->log2_chroma_h);
        plane.pitch = std::abs(frame->linesize[index]);
        plane.data = frame->data[index];
        if (buffer.bottomUp)
            plane.data -= static_cast<ptrdiff_t>(plane.height - 1) * plane.pitch;
    }
    buffer.memory = frame;
    return buffer;
}

MediaFrameBuffer FrameConverter::Turn(const MediaFrameBuffer& lying) const
{
    const int width = state->options.width;
    const int height = state->options.height;
    const int quarterTurns = state->options.quarterTurns % 4;
    const std::shared_ptr<unsigned char> memory = lying ? state->pool.Get() : nullptr;
    if (!memory)
        return {};
    // From a pixel to the one beside it, and from a row to the one below, in the memory of the lying picture
    const MediaFrameBuffer::Plane& source = lying.planes[0];
    const ptrdiff_t column = 4, row = source.pitch;
    ptrdiff_t right = std::array{column, -row, -column, row}[quarterTurns];
    const ptrdiff_t down = std::array{row, column, -row, -column}[quarterTurns];
    const unsigned char* corner = source.data + (quarterTurns % 3 == 0 ? 0 : (source.height - 1) * row) +
                                  (quarterTurns < 2 ? 0 : (source.width - 1) * column);
    if (state->options.quarterTurns >= 4) { // mirrored
        corner += (width - 1) * right;
        right = -right;
    }
    constexpr int block = 16; // keeps what is read in the processor's cache
    for (int top = 0; top < height; top += block) {
        for (int left = 0; left < width; left += block) {
            for (int y = top; y < std::min(top + block, height); ++y) {
                for (int x = left; x < std::min(left + block, width); ++x)
                    std::memcpy(memory.get() + ptrdiff_t{y} * state->pitch + 4 * ptrdiff_t{x},
                                corner + x * right + y * down, 4);
            }
        }
    }
    MediaFrameBuffer buffer = lying;
    buffer.width = width;
    buffer.height = height;
    buffer.planes[0] = {memory.get(), state->pitch, width, height};
    buffer.memory = memory;
    return buffer;
}

MediaFrameBuffer FrameConverter::Convert(int index, const std::shared_ptr<const AVFrame>& frame) const
{
    if (state->lying)
        return Turn(state->lying->Convert(index, frame));
    const Options& options = state->options;
    const bool sameSize = frame->width == options.width && frame->height == options.height;
    MediaFrameBuffer buffer;
    if (sameSize && IsPlanar(frame->format)) {
        buffer = PassOn(frame, options.colourRange);
    } else if (const std::shared_ptr<unsigned char> memory = state->pool.Get()) {
        const YuvPicture yuv{frame.get(), IsFullRange(*frame, options.colourRange)};
        if (!(sameSize && ConvertYuvToBgrx(yuv, memory.get(), state->pitch)) &&
            !state->Scale(*frame, memory.get()))
            return {};
        buffer.memory = memory;
        buffer.format = MediaFrameBuffer::Format::Bgrx8;
        buffer.planes[0] = {memory.get(), state->pitch, options.width, options.height};
    }
    buffer.frame = index;
    buffer.hdrColourSpace = GetHdrColourSpace(*frame);
    buffer.width = options.width;
    buffer.height = options.height;
    return buffer;
}

std::shared_future<MediaFrameBuffer> FrameConverter::Start(int index,
                                                           std::shared_ptr<const AVFrame> frame) const
{
    const auto result = std::make_shared<std::promise<MediaFrameBuffer>>();
    std::shared_future<MediaFrameBuffer> future = result->get_future().share();
    if (IsPlanar(frame->format)) {
        result->set_value(Convert(index, frame));
        return future;
    }
    GetConversionQueue().Add([converter = *this, index, frame = std::move(frame), result]() mutable {
        result->set_value(converter.Convert(index, frame));
    });
    return future;
}
