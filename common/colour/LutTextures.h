#pragma once

#include <memory>

class CGHandler;
struct LutBuffer;

/// The tables of a grading as textures of one GL context, which must be current for all operations. They hold
/// 16 bits a channel, from 0 to 1, and are filtered linearly.
class LutTextures
{
public:
    LutTextures() = default; ///< needs no GL
    LutTextures(const LutTextures&) = delete;
    LutTextures& operator=(const LutTextures&) = delete;

    /// The names of the textures, with the handler's latest tables; 0 while it has none. Look a value c up at
    /// c * (1 - 1 / n) + 0.5 / n, with n entries on a side.
    unsigned Get1D(const CGHandler& handler);
    unsigned Get3D(const CGHandler& handler);

    void Release(); ///< what is left otherwise goes with the context

private:
    struct Texture {
        unsigned name = 0;
        std::shared_ptr<const LutBuffer> table; ///< that it shows
    };
    static unsigned Show(Texture& texture, std::shared_ptr<const LutBuffer> table, unsigned target);

    Texture lut1D;
    Texture lut3D;
};
