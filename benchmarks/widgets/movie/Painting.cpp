// What painting costs on top of the pixels that GL fills: every frame that is played pays it.
#include "benchmarks/Figure.h"
#include "benchmarks/widgets/movie/GradedFilms.h"
#include "common/colour/OcioInterface.h"
#include "common/graphics/FramebufferTargets.h"
#include "common/session/SessionState.h"
#include "tests/support/OffscreenGl.h"
#include "tests/support/StoredItem.h"
#include "tests/support/TestHome.h"
#include "widgets/media/IMovieScreen.h"
#include "widgets/media/MediaHolder.h"
#include "widgets/movie/OverlayPainter.h"
#include "widgets/movie/PicturePainter.h"
#include "widgets/movie/RenderScene.h"

#include <FreeImage.h>
#include <GL/gl.h>

#include <string>
#include <vector>

using Format = MediaFrameBuffer::Format;

static void MeasureUpload(const char* name, Format format, int width, int height, double limit)
{
    const std::vector<unsigned char> pixels(size_t(width) * height * BytesPerPixel(format), 100);
    MediaFrameBuffer buffer{.format = format, .width = width, .height = height};
    buffer.planes[0] = {pixels.data(), width * BytesPerPixel(format), width, height};
    FrameTexture texture;
    const auto upload = [&] {
        texture.Upload(buffer);
        glFinish();
    };
    upload();
    PrintAtMost(name, BestMilliseconds(20, upload), "ms", limit);
    texture.Release();
}

namespace
{

struct NoScreen : IMovieScreen {
    bool ShowFrame(MediaBase&) override { return true; }
    void RequestRedraw() override {}
    void OnRangeEnd() override {}
};

} // namespace

/// A view of few pixels in a session of many items, so that the program's own work is what is left.
static void MeasurePaint()
{
    const TestHome home;
    const std::string path = home / "picture.png";
    FIBITMAP* picture = FreeImage_Allocate(64, 36, 24);
    FreeImage_Save(FIF_PNG, picture, path.c_str());
    FreeImage_Unload(picture);

    SessionState state;
    std::vector<NewMovieRecord> items;
    for (uint32_t index = 0; index < 1000; ++index)
        items.push_back({-1, "item" + std::to_string(index), "hash" + std::to_string(index),
                         MovieIndex::FromNumber(index)});
    state.playList.AddRemoteMovies(items);
    state.currentMovieIndex = 500;
    MovieListEntry& entry = StoredItem(state.playList, 500);
    entry.mediaKind = MediaKind_Image;

    NoScreen screen;
    MediaHolder media(screen);
    media.Open({.path = path}, entry);
    PicturePainter painter(media);
    FramebufferTargets target;
    target.CreateTargets({{64, 36}});
    target.BindTarget(0, true);
    const auto paint = [&] {
        for (int time = 0; time < 100; ++time) {
            painter.UploadFrames();
            const std::optional<RenderScene> scene = TakeScene(state, painter.GetShownFrame(), false, true);
            painter.Paint(*scene, {64, 36}, true, nullptr);
        }
        glFinish();
    };
    paint();
    PrintAtMost("widgets_movie.paint", BestMilliseconds(10, paint) / 100, "ms", 0.2);

    // A slider is dragged: every paint has another grading.
    LoadStartConfig(GetOcioConfiguration());
    entry.ocioColourSpace = "linear";
    const auto paintChanged = [&] {
        entry.colourSettings.gamma += 0.01f;
        entry.colourSettings.saturation += 0.01f;
        painter.Paint(*TakeScene(state, 0, false, true), {64, 36}, true, nullptr);
        glFinish();
    };
    paintChanged();
    PrintAtMost("widgets_movie.changed_grading", BestMilliseconds(20, paintChanged), "ms", 5);
    target.UnbindTarget();
    painter.Release();
}

/// The widest overlay with a pop-up, over a long image sequence with many drawings, and a new time each
/// frame. The target has few pixels, so that the program's own work is what is left.
static void MeasureOverlay()
{
    OverlayLook look;
    look.layout = {.width = 1500, .popup = OverlayControl::DrawTools};
    look.title = ShortenOverlayTitle(std::string(80, 'm'));
    look.frameCount = 20000;
    for (int frame = 0; frame < look.frameCount; ++frame) {
        look.cachedFrames.push_back(frame % 100 < 50);
        if (frame % 10 == 0)
            look.drawnFrames.push_back(frame);
    }
    FramebufferTargets target;
    target.CreateTargets({{64, 36}});
    target.BindTarget(0, true);
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glOrtho(0, look.layout.width, 0, OverlayLayout::height, -1, 1);
    OverlayPainter painter(2);
    const auto paint = [&] {
        for (look.frame = 0; look.frame < 100; ++look.frame) {
            look.timeText = std::to_string(look.frame) + "/20000";
            painter.Draw(OverlayLook(look));
        }
        glFinish();
    };
    paint();
    PrintAtMost("widgets_movie.overlay", BestMilliseconds(10, paint) / 100, "ms", 2);
    target.UnbindTarget();
}

int main()
{
    const OffscreenGl gl;
    MeasureUpload("widgets_movie.upload_1080p_bgrx", Format::Bgrx8, 1920, 1080, 2);
    MeasureUpload("widgets_movie.upload_1080p_bgr", Format::Bgr8, 1920, 1080, 10);
    MeasureUpload("widgets_movie.upload_2160p_bgrx", Format::Bgrx8, 3840, 2160, 8);
    MeasureUpload("widgets_movie.upload_1080p_half", Format::BgrHalf, 1920, 1080, 10);
    MeasurePaint();
    MeasureGradedFilms();
    MeasureOverlay();
}
