#pragma once

#include <memory>

class CGHandler;
struct LutBuffer;

/// The 1-D table of a grading as a texture of one GL context, which must be current for all operations. It
/// holds 16 bits a channel, from 0 to 1, and is filtered linearly.
class LutTextures
{
public:
    LutTextures() = default; ///< needs no GL
    LutTextures(const LutTextures&) = delete;
    LutTextures& operator=(const LutTextures&) = delete;

    /// The name of the texture, with the handler's latest table; 0 while it has none. Look a value c up at
    /// c * (1 - 1 / n) + 0.5 / n, with n entries.
    unsigned Get1D(const CGHandler& handler);

    void Release(); ///< what is left otherwise goes with the context

private:
    unsigned name = 0;
    std::shared_ptr<const LutBuffer> shown;
};
