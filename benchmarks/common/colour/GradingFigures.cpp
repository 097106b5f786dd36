/*
 * Measures how long the colour handler takes to make its 1D and its 3D table anew after one slider
 * has moved.
 */
#include "benchmarks/Figure.h"
#include "common/colour/CGHandler.h"

namespace
{

/// Milliseconds from one slider position to the table of the next.
template <class Update> double MeasureSlider(CGHandler& handler, float ColourSettings::*slider, Update update)
{
    ColourSettings colours;
    colours.gamma = 0.1f;
    colours.contrast = 0.2f;
    colours.linearToLog = true;
    colours.saturation = 0.1f;
    colours.tint = 0.1f;
    return BestMilliseconds(50, [&] {
        // The slider moves by 0.001 in each run, so no run meets the settings of the one before;
        // gamma goes from 0.1 to about 0.15 in 50 runs.
        colours.*slider += 0.001f;
        handler.SetColourSettings(colours);
        update();
    });
}

} // namespace

int main()
{
    CGHandler handler;
    handler.Init();
    handler.SetLut3DFile(SOURCE_FOLDER "/tests/colourGlue/Nodes/luts/swapped.cube");
    PrintAtMost("colour.table-1d",
                MeasureSlider(handler, &ColourSettings::gamma, [&] { handler.Update1DLut(); }), "ms", 1);
    PrintAtMost("colour.table-3d",
                MeasureSlider(handler, &ColourSettings::saturation, [&] { handler.Update3DLut(); }), "ms", 5);
}
