// What a frame full of drawings costs the program at each repaint, however long GL takes for their pixels.
#include "benchmarks/Figure.h"
#include "common/annotations/DisplayStore.h"
#include "common/annotations/LineDisplayEntry.h"
#include "common/graphics/AnnotationDrawContext.h"
#include "common/graphics/AnnotationPainter.h"
#include "common/graphics/BrushTexture.h"
#include "common/graphics/FramebufferTargets.h"
#include "common/graphics/GlFunctions.h"
#include "tests/support/OffscreenGl.h"

#include <cmath>
#include <string>

/// Scribbles in circles, as a pen leaves them: a point every few pixels.
static std::string AddStroke(DisplayStore& store, int number, int points)
{
    auto stroke = std::make_unique<LineDisplayEntry>("me", 0.5f, 0.5f, 0xFFFFFFFF, 2);
    for (int index = 0; index < points; ++index) {
        const float angle = 0.02f * float(index + 31 * number);
        const float radius = 0.1f + 0.003f * float(number % 100);
        stroke->AddPoint({0.5f + radius * std::cos(angle), 0.5f + radius * std::sin(angle), 0.8f}, false);
    }
    return store.AddEntry(1, 1, std::move(stroke)).objectId;
}

/// GL is told to leave the picture out, so what it takes for pixels does not count. The newest point of a
/// growing stroke comes each time, so nothing is only repeated.
static void MeasurePaint(const char* name, int strokes, double limit)
{
    DisplayStore store;
    std::string last;
    for (int number = 0; number < strokes; ++number)
        last = AddStroke(store, number, 20000 / strokes);

    BrushTexture brush;
    AnnotationDrawContext context;
    context.pictureSize = context.viewportSize = {1920, 1080};
    context.brush = &brush;
    FramebufferTargets target;
    target.CreateTargets({{16, 9}});
    target.BindTarget(0, true);
    AnnotationPainter painter;
    float place = 0;
    const auto paint = [&] {
        place += 0.002f;
        store.AddLinePoint(last, {place, 0.1f, 1}, true);
        painter.DrawFrame(context, store, {1, 1}, {});
    };
    paint();
    GLuint nothingSeen = 0;
    glGenQueries(1, &nothingSeen);
    glBeginQuery(GL_SAMPLES_PASSED, nothingSeen);
    glEndQuery(GL_SAMPLES_PASSED);
    glBeginConditionalRender(nothingSeen, GL_QUERY_WAIT);
    PrintAtMost(name, BestMilliseconds(30, paint), "ms", limit);
    glEndConditionalRender();
    const auto paintAll = [&] {
        paint();
        glFinish();
    };
    std::fprintf(stderr, "%s: %.3g ms with GL's work for a tiny picture\n", name,
                 BestMilliseconds(10, paintAll));
    target.UnbindTarget();
    brush.Release();
}

int main()
{
    const OffscreenGl gl;
    MeasurePaint("graphics.paint-20000-points", 200, 8);
    MeasurePaint("graphics.paint-20000-points-of-one-stroke", 1, 8);
}
