#include "common/colour/CGHandler.h"

#include "colourGlue/QuorvaneLUTTest/LutBuffer.h"
#include "common/preferences/Preferences.h"
#include "tests/support/StoredItem.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>

#include <array>
#include <cmath>

namespace
{

using Colour = std::array<double, 3>;

double Factor(double slider)
{
    return slider < 0 ? slider + 1 : std::exp(slider);
}

/// The 1-D table's colour for a grey, of a handler that is made for the grading.
Colour Grade1D(const ColourSettings& colours, size_t entry = 700)
{
    CGHandler handler;
    handler.Init();
    handler.SetColourSettings(colours);
    handler.Update1DLut();
    const std::vector<float>& data = handler.Get1DLut()->data;
    return {data[entry * 4], data[entry * 4 + 1], data[entry * 4 + 2]};
}

constexpr size_t darkRed = (2 * 16 + 4) * 16 + 10; ///< red 10/15, green 4/15, blue 2/15

Colour Get3D(const CGHandler& handler, size_t entry = darkRed)
{
    const std::vector<float>& data = handler.Get3DLut()->data;
    return {data[entry * 4], data[entry * 4 + 1], data[entry * 4 + 2]};
}

Colour Grade3D(const ColourSettings& colours)
{
    CGHandler handler;
    handler.Init();
    handler.SetColourSettings(colours);
    EXPECT_TRUE(handler.Update3DLut());
    return Get3D(handler);
}

void ExpectColour(const Colour& colour, const Colour& expected)
{
    for (size_t i = 0; i < 3; ++i)
        EXPECT_NEAR(colour[i], expected[i], 1e-5);
}

const std::string corners = "LUT_3D_SIZE 2\n0 0 0\n0 0 1\n0 1 0\n0 1 1\n1 0 0\n1 0 1\n1 1 0\n1 1 1\n";

} // namespace

TEST(CGHandler, ANeutralGradingChangesNothingToTheLastOf16Bits)
{
    CGHandler handler;
    handler.Init();
    handler.Update1DLut();
    handler.Update3DLut();
    const auto expectBits = [](float value, double exact) {
        EXPECT_EQ(std::lround(value * 65535.0), std::lround(exact * 65535));
    };
    const LutBuffer &lut1D = *handler.Get1DLut(), &lut3D = *handler.Get3DLut();
    ASSERT_EQ(lut1D.data.size(), 1024u * 4);
    for (size_t i = 0; i < lut1D.data.size(); ++i)
        expectBits(lut1D.data[i], static_cast<double>(i / 4) / 1023);
    ASSERT_EQ(lut3D.data.size(), 4096u * 4);
    for (size_t i = 0; i < 4096; ++i) {
        expectBits(lut3D.data[i * 4], static_cast<double>(i % 16) / 15);
        expectBits(lut3D.data[i * 4 + 1], static_cast<double>(i / 16 % 16) / 15);
        expectBits(lut3D.data[i * 4 + 2], static_cast<double>(i / 256) / 15);
        EXPECT_EQ(lut3D.data[i * 4 + 3], 1);
    }
}

TEST(CGHandler, SlidersAreFactors)
{
    EXPECT_EQ(SliderValueToFactor(0), 1);
    EXPECT_EQ(SliderValueToFactor(-1), 0);
    EXPECT_EQ(SliderValueToFactor(-0.5f), 0.5f);
    EXPECT_NEAR(SliderValueToFactor(0.5f), std::exp(0.5), 1e-6);
}

TEST(CGHandler, The1DChainGoesFromGammaToBrightness)
{
    const double grey = 700 / 1023.0;
    ColourSettings colours;
    colours.gamma = 0.5f;
    colours.contrast = -0.3f;
    const double curved = 1 - 0.5 * std::pow(2 * (1 - std::pow(grey, std::exp(0.5))), 0.7);
    const double below = 0.5 * std::pow(2 * std::pow(grey, std::exp(0.5)), 0.7);
    const double contrasted = std::pow(grey, std::exp(0.5)) > 0.5 ? curved : below;
    ExpectColour(Grade1D(colours), {contrasted, contrasted, contrasted});

    colours.offsetAll = 0.05f;
    colours.offsetRed = 0.1f;
    colours.multiplierGreen = 0.2f;
    colours.multiplierBlue = -0.4f;
    colours.brightness = -0.1f;
    ExpectColour(Grade1D(colours), {(contrasted + 0.15) * 0.9, (contrasted + 0.05) * Factor(0.2) * 0.9,
                                    (contrasted + 0.05) * 0.6 * 0.9});
}

/// Grey is mixed of the graded colours, which the shader does.
TEST(CGHandler, TheViewOfOneChannelHasItsOffsetAndMultiplierInAll)
{
    const double grey = 700 / 1023.0;
    ColourSettings colours;
    colours.offsetRed = 0.1f;
    colours.offsetGreen = 0.2f;
    colours.offsetBlue = 0.3f;
    colours.multiplierRed = -0.5f;
    colours.multiplierBlue = 0.5f;
    const Colour graded{(grey + 0.1) * 0.5, grey + 0.2, (grey + 0.3) * std::exp(0.5)};
    const std::pair<int, Colour> views[] = {
        {0, graded},
        {1, {(grey + 0.1) * 0.5, (grey + 0.1) * 0.5, (grey + 0.1) * 0.5}},
        {2, {grey + 0.2, grey + 0.2, grey + 0.2}},
        {3, {(grey + 0.3) * std::exp(0.5), (grey + 0.3) * std::exp(0.5), (grey + 0.3) * std::exp(0.5)}},
        {4, graded},
    };
    for (const auto& [view, expected] : views) {
        SCOPED_TRACE(view);
        colours.activeChannels = static_cast<ColourChannels>(view);
        ExpectColour(Grade1D(colours), expected);
    }
}

TEST(CGHandler, The3DChainGoesFromTintToTheChannelView)
{
    const double red = 10 / 15.0, green = 4 / 15.0, blue = 2 / 15.0;
    ColourSettings colours;
    colours.tint = 1; // half a turn about the grey axis
    const double twice = 2 / 3.0 * (red + green + blue);
    const Colour tinted{twice - red, twice - green, twice - blue};
    ExpectColour(Grade3D(colours), tinted);
    colours.invert = true;
    const Colour inverted{1 - tinted[0], 1 - tinted[1], 1 - tinted[2]};
    ExpectColour(Grade3D(colours), inverted);
    colours.saturation = -1; // the grey of the largest channel
    const double grey = std::max({inverted[0], inverted[1], inverted[2]});
    ExpectColour(Grade3D(colours), {grey, grey, grey});
    colours = ColourSettings();
    colours.activeChannels = Channels_Green;
    ExpectColour(Grade3D(colours), {green, green, green});
}

TEST(CGHandler, AGradingThatIsOffLeavesTheDisplayGamma)
{
    const double grey = 700 / 1023.0;
    ColourSettings colours;
    colours.gamma = 0.3f;
    colours.linearToLog = true;
    colours.enabled = false;
    ExpectColour(Grade1D(colours), {grey, grey, grey});
    Preferences::GetInstance()->BaseGamma = 0.2f;
    const double shown = std::pow(grey, std::exp(0.2));
    ExpectColour(Grade1D(colours), {shown, shown, shown});
    colours.linearToLog = false;
    colours.enabled = true;
    const double graded = std::pow(grey, std::exp(0.5));
    ExpectColour(Grade1D(colours), {graded, graded, graded});
    Preferences::GetInstance()->BaseGamma = 0;
}

TEST(CGHandler, LinearToLogComesAndGoes)
{
    CGHandler handler;
    handler.Init();
    const auto getWhite = [&handler] {
        handler.Update1DLut();
        return handler.Get1DLut()->data[1023 * 4];
    };
    ColourSettings colours;
    colours.linearToLog = true;
    handler.SetColourSettings(colours);
    EXPECT_NEAR(getWhite(), 685 / 1023.0, 1e-6);
    colours.enabled = false;
    handler.SetColourSettings(colours);
    EXPECT_EQ(getWhite(), 1);
    handler.SetColourSettings({});
    EXPECT_EQ(getWhite(), 1);
}

TEST(CGHandler, TablesAreMadeOnlyAfterAChange)
{
    CGHandler handler;
    handler.Init();
    const auto lut1D = handler.Get1DLut(), lut3D = handler.Get3DLut();
    ColourSettings colours;
    for (int i = 0; i <= 100; ++i) {
        colours.gamma = static_cast<float>(i % 100);
        handler.SetColourSettings(colours);
    }
    handler.Update1DLut();
    handler.Update3DLut();
    EXPECT_EQ(handler.Get1DLut(), lut1D);
    colours.gamma = 0.1f;
    handler.SetColourSettings(colours);
    handler.Update1DLut();
    handler.Update3DLut();
    EXPECT_NE(handler.Get1DLut(), lut1D);
    EXPECT_EQ(handler.Get3DLut(), lut3D);
    EXPECT_EQ(lut1D->data[700 * 4], 700 / 1023.f); // whoever paints with it still may
}

TEST(CGHandler, LutFilesAreReadOnceWhileSlidersMove)
{
    const TestHome home;
    home.Put("swapped.cube", corners);
    CGHandler handler;
    handler.Init();
    EXPECT_TRUE(handler.SetLut3DFile(home / "swapped.cube"));
    ExpectColour(Get3D(handler), {2 / 15.0, 4 / 15.0, 10 / 15.0});

    home.Put("swapped.cube", "no longer a lut");
    ColourSettings colours;
    colours.invert = true;
    colours.lutPath = "other.cube";
    handler.SetColourSettings(colours);
    EXPECT_EQ(handler.GetLut3DFile(), home / "swapped.cube");
    EXPECT_TRUE(handler.Update3DLut());
    ExpectColour(Get3D(handler), {13 / 15.0, 11 / 15.0, 5 / 15.0});

    EXPECT_TRUE(handler.SetLut3DFile(""));
    ExpectColour(Get3D(handler), {5 / 15.0, 11 / 15.0, 13 / 15.0});
    EXPECT_TRUE(handler.SetLut3DFile(home / "swapped.cube"));
    ExpectColour(Get3D(handler), {13 / 15.0, 11 / 15.0, 5 / 15.0});
}

TEST(CGHandler, LutFilesThatAreNoneCountAsMissing)
{
    const TestHome home;
    home.Put("broken.cube", "LUT_3D_SIZE 2\n");
    home.Put("sound.cube", corners);
    CGHandler handler;
    handler.Init();
    for (const char* name : {"broken.cube", "missing.cube", ""}) {
        SCOPED_TRACE(name);
        EXPECT_TRUE(handler.SetLut3DFile(home / "sound.cube"));
        EXPECT_TRUE(handler.SetLut3DFile(home / name));
        EXPECT_EQ(handler.GetLut3DFile(), "");
        ExpectColour(Get3D(handler), {10 / 15.0, 4 / 15.0, 2 / 15.0});
    }
}

TEST(CGHandler, DoesNothingBeforeItIsInitialised)
{
    CGHandler handler;
    handler.Update1DLut();
    handler.Update3DLut();
    EXPECT_FALSE(handler.Update3DLut());
    EXPECT_FALSE(handler.SetLut3DFile("a.cube"));
    EXPECT_EQ(handler.GetLut3DFile(), "a.cube");
    EXPECT_EQ(handler.Get1DLut(), nullptr);
}
