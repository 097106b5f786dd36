#include "common/colour/LutTextures.h"

#include "common/colour/CGHandler.h"
#include "tests/support/OffscreenGl.h"

#include <gtest/gtest.h>

#include <GL/gl.h>

#include <vector>

namespace
{

std::vector<unsigned short> ReadTexture(unsigned target, unsigned name, size_t entries)
{
    std::vector<unsigned short> pixels(entries * 4);
    glBindTexture(target, name);
    glGetTexImage(target, 0, GL_RGBA, GL_UNSIGNED_SHORT, pixels.data());
    return pixels;
}

} // namespace

TEST(LutTextures, HoldTheTableTo16Bits)
{
    const OffscreenGl gl;
    LutTextures textures;
    CGHandler handler;
    EXPECT_EQ(textures.Get1D(handler), 0u);
    handler.Init();
    const unsigned lut1D = textures.Get1D(handler);
    ASSERT_TRUE(lut1D);

    const std::vector<unsigned short> greys = ReadTexture(GL_TEXTURE_1D, lut1D, 1024);
    for (size_t i = 0; i < greys.size(); ++i)
        ASSERT_NEAR(greys[i], static_cast<double>(i / 4) / 1023 * 65535,
                    0.51); // GL rounds in single precision

    ColourSettings colours;
    colours.offsetAll = 0.5f;
    handler.SetColourSettings(colours);
    handler.Update1DLut();
    EXPECT_EQ(textures.Get1D(handler), lut1D);
    EXPECT_EQ(ReadTexture(GL_TEXTURE_1D, lut1D, 1024)[0], 32768);
    EXPECT_EQ(glGetError(), static_cast<GLenum>(GL_NO_ERROR));
    textures.Release();
    EXPECT_FALSE(glIsTexture(lut1D));
}
