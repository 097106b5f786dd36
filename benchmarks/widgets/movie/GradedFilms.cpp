// The figures "media.frames_*" once more, with every frame painted through a display transform and a grading.
#include "benchmarks/widgets/movie/GradedFilms.h"

#include "benchmarks/Figure.h"
#include "benchmarks/widgets/media/FilmFigures.h"
#include "common/colour/OcioInterface.h"
#include "common/graphics/DrawGeometry.h"
#include "common/graphics/FramebufferTargets.h"
#include "common/graphics/GlFunctions.h"
#include "widgets/movie/FrameTexture.h"
#include "widgets/movie/PictureShader.h"
#include "widgets/movie/RenderHooks.h"
#include "widgets/movie/RenderScene.h"

#include <cstdio>
#include <string>

static void MeasureGradedFilm(const char* name, const std::string& path)
{
    RenderScene scene;
    scene.coloursShown = true;
    ShownItem& item = scene.items[0];
    item.ocioColourSpace = "Rec.709";
    item.colours.gamma = item.colours.saturation = 0.2f;
    PictureShader shader;
    FrameTexture frame;
    FramebufferTargets target;
    const auto paint = [&] {
        shader.Draw({scene, item}, frame,
                    [&] { DrawTexturedQuads(pictureQuad, pictureQuad, frame.GetTexture()); });
        glFinish();
    };
    const auto paintInto = [&](PixelSize size) {
        target.CreateTargets({size});
        target.BindTarget(0, true);
        glViewport(0, 0, size.width, size.height);
        glMatrixMode(GL_PROJECTION);
        glLoadIdentity();
        glOrtho(0, 1, 0, 1, -1, 1);
    };

    // Filling a view is the graphics card's work, which here the processors do: the view has few pixels.
    paintInto({64, 36});
    MeasureFrames(name, path, true, [&](const MediaFrameBuffer& buffer) {
        frame.Upload(buffer);
        paint();
    });
    target.UnbindTarget();
    paintInto({1280, 720});
    std::printf("# %s: software GL fills a view of 720 rows in %.1f ms", name, BestMilliseconds(10, paint));
    scene.coloursShown = false;
    std::printf(", without grading and transform in %.1f\n", BestMilliseconds(10, paint));
    target.UnbindTarget();
    target.DestroyTargets();
    frame.Release();
    shader.Release();
}

void MeasureGradedFilms()
{
    LoadStartConfig(GetOcioConfiguration());
    MeasureGradedFilm("widgets_movie.graded_frames_h264_1080", GetFilm());
    MeasureGradedFilm("widgets_movie.graded_frames_h264_2160", GetLargeFilm());
    MeasureGradedFilm("widgets_movie.graded_frames_prores_1080", GetProResFilm());
}
