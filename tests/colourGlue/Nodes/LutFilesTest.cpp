/*
 * Loads lut files of several formats through IridasLutReaderNode and checks the colours that come
 * out, then tests the interpolation of StimToRGB3D and LutCurve on their own. Lut links a path to
 * the node: another path makes the node dirty, Load cleans it and thereby reads the file, and the
 * call operator sends one colour through. The files come from the source folder or are written
 * into a TestHome. Broken ones must end in a refusal with messages, while randomly damaged ones
 * may load or not.
 */
#include "colourGlue/Nodes/IridasLutReaderNode.h"
#include "colourGlue/Nodes/LutReaderCSP.h"
#include "colourGlue/PlugsAndNodesLib/src/ValueNode.h"
#include "tests/colourGlue/Corrections.h"
#include "tests/support/TestHome.h"

#include <cmath>
#include <random>

using namespace ColourGlue;
using testing::ElementsAre;

namespace
{

/// The node that applies a file, and the name of the file.
struct Lut {
    ErrorContext errors;
    ValueNode<std::string> path;
    IridasLutReaderNode node;
    OutFnPlug& out = static_cast<OutFnPlug&>(*node.findOutPlug("outRGBFnPlug"));

    explicit Lut(const std::string& file) : path(file)
    {
        EXPECT_TRUE(node.findInPlug("filenamePlug")->connect(path.findOutPlug("valuePlug"), errors));
    }
    bool Load()
    {
        // Starts afresh, so that the messages afterwards belong to this load alone.
        errors = ErrorContext();
        return out.unDirty(errors);
    }
    TripleRGB operator()(TripleRGB colour)
    {
        // Loading again is cheap when the path has not changed, as a clean plug does not read its
        // file anew.
        EXPECT_TRUE(Load() && out.evaluate(&colour, &colour, 1, errors));
        return colour;
    }
    size_t GetResolution()
    {
        size_t resolution = 0;
        // Does not load the file itself, so a colour has to go through, or Load be called,
        // beforehand.
        EXPECT_TRUE(
            static_cast<OutPlug<size_t>*>(node.findOutPlug("resolution"))->getValue(resolution, errors));
        return resolution;
    }
};

std::string Repeat(const std::string& text, int times)
{
    std::string whole;
    for (int i = 0; i < times; ++i)
        whole += text;
    return whole;
}

// The eight corners of a cube with two points on each side, red varying fastest. In a .cube file
// this leaves colours as they are; in a .3dl file, where blue varies fastest, it exchanges red and
// blue.
const std::string corners = "0 0 0\n1 0 0\n0 1 0\n1 1 0\n0 0 1\n1 0 1\n0 1 1\n1 1 1\n";
// A prelut that changes nothing: the number of points, their inputs, their outputs.
const std::string curve = "2\n0 1\n0 1\n";

} // namespace

TEST(LutFiles, OfEachFormatExchangeRedAndBlue)
{
    // SOURCE_FOLDER has to be a string literal, because it is joined to the next one by standing
    // beside it.
    const std::string folder = SOURCE_FOLDER "/tests/colourGlue/Nodes/luts/";
    // Each file comes with the number of points it has on a side.
    const std::pair<std::string, size_t> files[] = {{"swapped.cube", 4}, {"swapped.itx", 4},
                                                    {"swapped.3dl", 5},  {"swapped.lut", 5},
                                                    {"swapped.csp", 4},  {"swapped-shaper.csp", 4}};
    for (const auto& [name, size] : files) {
        SCOPED_TRACE(name);
        Lut lut(folder + name);
        // The luts with a shaper go through curves as well and get a wider tolerance.
        ExpectNear(lut({0.1, 0.5, 1}), {1, 0.5, 0.1}, name.ends_with("-shaper.csp") ? 0.01 : 0.0005);
        ExpectNear(lut({1, 0.25, 0}), {0, 0.25, 1}, name.ends_with("-shaper.csp") ? 0.01 : 0.0005);
        EXPECT_EQ(lut.GetResolution(), size);
    }
}

TEST(LutFiles, WithoutAToolThatWritesThem)
{
    const TestHome home;
    std::string indexed = "channel 3d\nin 8\nout 4096\n\nformat lut\n\nvalues\tred\tgreen\tblue\n";
    std::string fractions = "0 1023\n";
    for (int i = 0; i < 8; ++i) { // blue varies fastest
        const int red = i / 4, green = i / 2 % 2, blue = i % 2;
        // Writes the channels in reverse, which makes the exchange. For i = 6, red and green are 1
        // and blue is 0, so the line for unit 0.5 is 0, 0.5, 0.5.
        const auto write = [&](double unit) {
            return std::to_string(blue * unit) + " " + std::to_string(green * unit) + " " +
                   std::to_string(red * unit) + "\n";
        };
        fractions += write(0.5);
        // Blue gets only half of the full 4096, so that an input red of 0.25 comes out as a blue
        // of 0.125.
        indexed += std::to_string(i) + " " + std::to_string(blue * 4096) + " " +
                   std::to_string(green * 4096) + " " + std::to_string(red * 2048) + "\n";
    }
    // The extension is in capitals on purpose of the check: its case must not matter.
    home.Put("swapped.MGA", indexed);
    home.Put("swapped.3dl", fractions);
    ExpectNear(Lut(home / "swapped.MGA")({0.25, 0.5, 1}), {1, 0.5, 0.125});
    Lut half(home / "swapped.3dl");
    // Entries up to 0.5 are taken as fractions and not stretched to the full range, whatever the
    // first line says.
    ExpectNear(half({0.25, 0.5, 1}), {0.5, 0.25, 0.125});
    half.path.setValue(home / "none.3dl", half.errors);
    EXPECT_FALSE(half.Load());
    // The division binds tighter than the plus, so the path is complete before it is appended.
    const std::string missing = "Unable to open filename " + home / "none.3dl";
    EXPECT_THAT(GetMessages(half.errors), ElementsAre(missing, missing, "unable to get CubeData from File"));
}

TEST(LutFiles, RangesOfNumbers)
{
    const TestHome home;
    // Also covers Windows line ends, a comment, an empty line and a last line without an end.
    home.Put("domain.cube", "TITLE \"x\"\r\nLUT_3D_SIZE 2\r\n# a comment\r\nDOMAIN_MIN -1 0 0\r\n"
                            "DOMAIN_MAX 1 2 1\r\n\r\n" +
                                Repeat("0.5 1.0 7\r\n", 7) + "0.5 1.0 7");
    // The domain rescales the entries: (0.5 + 1) / 2 = 0.75 and 1 / 2 = 0.5, while 7 is cut to 1.
    // All entries are alike, so the input does not matter.
    ExpectNear(Lut(home / "domain.cube")({0, 0, 0}), {0.75, 0.5, 1});
    home.Put("ten.3dl", "0 1023\n" + Repeat("1000 500 0\n", 8));
    // The divisor is the full range of 1023 and not the largest entry, 1000.
    ExpectNear(Lut(home / "ten.3dl")({0, 0, 0}), {1000 / 1023.0, 500 / 1023.0, 0});
    home.Put("black.3dl", "0 1023\n" + Repeat("0 0 0\n", 8));
    // A table of zeros has no largest entry to take a scale from and must still load as black.
    ExpectNear(Lut(home / "black.3dl")({1, 1, 1}), {0, 0, 0});
    home.Put("corners.3dl", "0 1023\n" + corners);
    ExpectNear(Lut(home / "corners.3dl")({1, 0.5, 0}), {0, 0.5, 1});
}

TEST(LutFiles, AreReadOnceForEachName)
{
    const TestHome home;
    home.Put("a.cube", "LUT_3D_SIZE 2\n" + corners);
    home.Put("b.cube", "LUT_3D_SIZE 2\n" + Repeat("0.5 0.5 0.5\n", 8));
    Lut lut(home / "a.cube");
    ExpectNear(lut({0.1, 0.2, 0.3}), {0.1, 0.2, 0.3});
    // The file is now empty, so the next result can only come from what was read before.
    home.Put("a.cube", "");
    EXPECT_TRUE(lut.path.setValue(home / "a.cube", lut.errors));
    ExpectNear(lut({0.1, 0.2, 0.3}), {0.1, 0.2, 0.3});
    EXPECT_TRUE(lut.path.setValue(home / "b.cube", lut.errors));
    ExpectNear(lut({0.1, 0.2, 0.3}), {0.5, 0.5, 0.5});
    // Only the last file is kept. Going back to the first name reads it again and finds it empty.
    EXPECT_TRUE(lut.path.setValue(home / "a.cube", lut.errors));
    EXPECT_FALSE(lut.Load());
    home.Put("a.cube", "LUT_3D_SIZE 2\n" + corners);
    // A failed load is not remembered: the path is the same, yet the mended file is read.
    EXPECT_TRUE(lut.Load());
}

TEST(LutFiles, ThatAreNoneGiveAnErrorAndNoMore)
{
    const TestHome home;
    const std::string csp = "CSPLUTV100\n3D\n", curves = curve + curve + curve;
    const std::string entry = "Unable to obtain entry from lut ", cube = "Unable to read the 3D Cube";
    struct File {
        const char* name;
        std::string content;
        std::string message; ///< the first; empty: the node's own
    };
    // Sizes are refused on their own account or because the entries do not match them. The
    // cut.cube file swaps its last entry for six blanks, so its length stays right while one entry
    // is missing. In wide.mga the side is the cube root of 2147483647, rounded down to 1290. The
    // csp curves are read in the order red, green, blue, so the message names the first bad one;
    // level.csp fails because its inputs do not rise.
    const File files[] = {
        {"empty.cube", "", ""},
        {"empty.csp", "", "Wrong lut header"},
        {"unknown.bak", corners, ""},
        {"sizeless.cube", "TITLE\n" + corners, "A lut has 2 to 129 points on each side, this one 0"},
        {"one.cube", "LUT_3D_SIZE 1\n0 0 0\n", "A lut has 2 to 129 points on each side, this one 1"},
        {"huge.cube", "LUT_3D_SIZE 2000000000\n0 0 0\n",
         "A lut has 2 to 129 points on each side, this one 2000000000"},
        {"negative.cube", "LUT_3D_SIZE -2\n" + corners, "A lut has 2 to 129 points on each side, this one 0"},
        {"short.cube", "LUT_3D_SIZE 129\n" + corners, entry},
        {"cut.cube", "LUT_3D_SIZE 2\n" + corners.substr(0, corners.size() - 6) + "      ", entry},
        {"letters.cube", "LUT_3D_SIZE 2\n1 1 1\nnan nan nan\n" + corners, entry},
        {"flat.cube", "LUT_3D_SIZE 2\nDOMAIN_MAX 0 0 0\n" + Repeat("1 1 1\n", 8),
         "The range of the lut is empty"},
        {"ones.lut", "Mesh 0 12\n" + Repeat("1 1 1\n", 8), "The range of the lut is empty"},
        {"wide.lut", "3DMESH\nMesh 31 12\n" + corners, "A lut has 2 to 129 points on each side, this one 0"},
        {"wide.mga", "in 2147483647\nvalues\n0 0 0 0\n",
         "A lut has 2 to 129 points on each side, this one 1290"},
        {"blank.csp", "\n" + csp + curves + "2 2 2\n" + corners, "Wrong lut header"},
        {"line.csp", "CSPLUTV100\n1D\n", "Second line is not 3D"},
        {"open.csp", csp + "BEGIN METADATA\n" + curves, "Unable to get the red prelut"},
        {"point.csp", csp + curve + "1\n0\n0\n", "Unable to get the green prelut"},
        {"level.csp", csp + curve + curve + "3\n0 0 1\n0 0 1\n", "Unable to get the blue prelut"},
        {"many.csp", csp + "2000000000\n0 1\n0 1\n", "Unable to get the red prelut"},
        {"box.csp", csp + curves + "2 2 3\n" + corners, cube},
        {"short.csp", csp + curves + "129 129 129\n" + corners, cube},
        {"long.csp", csp + curves + "2 2 2\n" + corners + "0 0 0\n", cube},
    };
    for (const auto& [name, content, message] : files) {
        SCOPED_TRACE(name);
        home.Put(name, content);
        Lut lut(home / name);
        EXPECT_FALSE(lut.Load());
        const std::vector<std::string> messages = GetMessages(lut.errors);
        // The reason comes first and the node's own message last; where the table gives no reason,
        // both are the same message.
        EXPECT_EQ(messages.front(), message.empty() ? "unable to get CubeData from File" : message);
        EXPECT_EQ(messages.back(), "unable to get CubeData from File");
    }
    EXPECT_FALSE(Lut(home / "").Load());
    EXPECT_FALSE(Lut("").Load());
}

TEST(LutFiles, OfAnyContentAreSurvived)
{
    const TestHome home;
    const std::string folder = SOURCE_FOLDER "/tests/colourGlue/Nodes/luts/";
    // A fixed seed gives the same files on every run, so a failure can be repeated.
    std::mt19937 random(1);
    const std::string letters = "0123456789 .-+e\n\r#\tMnD\0\xff";
    for (const char* name : {"swapped.cube", "swapped.3dl", "swapped.lut", "swapped-shaper.csp"}) {
        const std::string sound = TestHome::Slurp(folder + name);
        for (int round = 0; round < 60; ++round) {
            // Every third round cuts the file at a random length, which may be 0; hence the check
            // for empty content below, without which the remainder would divide by zero.
            std::string content = sound.substr(0, round % 3 ? sound.size() : random() % sound.size());
            // Damages up to three places among the first 200 characters, which reaches the header
            // even in a long file.
            for (int i = 0; i < 3 && !content.empty(); ++i)
                content[random() % std::min<size_t>(content.size(), 200)] =
                    letters[random() % letters.size()];
            home.Put(name, content);
            // A new node each round, as an old one would keep what it read under the same name.
            Lut lut(home / name);
            // Both outcomes are fine. A lut that loads must also cope with NAN and with a channel
            // beyond 1.
            if (lut.Load())
                lut({0.3, NAN, 2});
        }
    }
}

TEST(StimToRGB3D, InterpolatesWithCubics)
{
    LutGrid grid{3, std::vector<TripleRGB>(27)};
    // Red is the slowest index, so the entries from 2 * 9 = 18 on are the plane where red is 1.
    for (size_t i = 0; i < 9; ++i)
        grid.colours[18 + i] = {1, 0, 0}; // 0, 0, 1 along red
    const StimToRGB3D lut(grid);
    EXPECT_NEAR(lut.Evaluate({0.75, 0.3, 0.9}).red, 0.4375, 1e-12);
    // Here the far 1 has the weight -1 / 16: a cubic may dip below its points.
    EXPECT_NEAR(lut.Evaluate({0.25, 0.3, 0.9}).red, -0.0625, 1e-12);
    EXPECT_EQ(lut.Evaluate({1, 0, 1}).red, 1);
    EXPECT_EQ(lut.Evaluate({-3, 0, 1}).red, 0);
    EXPECT_EQ(lut.Evaluate({NAN, NAN, NAN}).red, 0);
}

TEST(StimToRGB3D, KeepsStraightLines)
{
    for (const size_t size : {2, 3, 17}) {
        LutGrid grid{size, {}};
        // Each entry is its own position. With size 3, i = 14 has the indices 1, 1, 2 and gets the
        // colour 0.5, 0.5, 1.
        for (size_t i = 0; i < size * size * size; ++i)
            grid.colours.push_back({static_cast<double>(i / size / size) / static_cast<double>(size - 1),
                                    static_cast<double>(i / size % size) / static_cast<double>(size - 1),
                                    static_cast<double>(i % size) / static_cast<double>(size - 1)});
        const StimToRGB3D lut(grid);
        ExpectNear(lut.Evaluate({0.1, 0.48, 0.99}), {0.1, 0.48, 0.99}, 1e-12);
        ExpectNear(lut.Evaluate({-0.2, 0.5, 1.7}), {0, 0.5, 1}, 1e-12);
    }
}

TEST(LutCurve, IsSmoothThroughItsPoints)
{
    // Three points of x * x, which the curve must follow between them too.
    const LutCurve bent({0, 0.5, 1}, {0, 0.25, 1});
    EXPECT_NEAR(bent.Evaluate(0.25), 0.0625, 1e-7);
    EXPECT_NEAR(bent.Evaluate(0.5), 0.25, 1e-7);
    EXPECT_NEAR(bent.Evaluate(0.75), 0.5625, 1e-7);
    EXPECT_EQ(bent.Evaluate(-1), 0);
    EXPECT_EQ(bent.Evaluate(7), 1);
    // NAN passes through a curve, whereas StimToRGB3D turns it into 0.
    EXPECT_TRUE(std::isnan(bent.Evaluate(NAN)));
    const LutCurve half({0, 1}, {0, 0.5});
    EXPECT_NEAR(half.Evaluate(0.3), 0.15, 1e-7);
    const LutCurve four({0, 1, 3, 4}, {0, 1, 1, 0});
    // The slope at a point is the one between its neighbours, (1 - 0) / (3 - 0) = 1/3 at 1 and
    // -1/3 at 3. Halfway along the span of 2 this adds 2 / 8 * (1/3 + 1/3) = 1/6.
    EXPECT_NEAR(four.Evaluate(2), 1 + 2 / 3.0 * 0.25 * 1, 1e-6);
}
