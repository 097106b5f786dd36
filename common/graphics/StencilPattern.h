#pragma once

/// Which pixels belong to one eye of an interlaced or checkerboard stereo picture. They follow the screen and
/// not the window, so each eye keeps its rows or squares of the display when the window moves.
struct StencilPattern {
    enum class Kind { None, Interlaced, Checkerboard };
    Kind kind = Kind::None;
    int eye = 0;
    int height = 0;  ///< of the view, in pixels
    int screenX = 0; ///< of its upper left corner on the screen, in pixels
    int screenY = 0;

    /// Column and row count from the upper left corner of the view.
    constexpr bool HasPixel(int column, int row) const
    {
        const int place = screenY + row + (kind == Kind::Checkerboard ? screenX + column : 0);
        return kind == Kind::None || (place & 1) == eye;
    }
};

/// Until EndStencilPattern, GL fills only the pattern's pixels, with and without shaders. It is GL's
/// stipple and not its stencil buffer, which stays free for the eraser strokes.
void BeginStencilPattern(const StencilPattern& pattern);
void EndStencilPattern();
