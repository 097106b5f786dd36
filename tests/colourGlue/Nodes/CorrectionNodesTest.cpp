/*
 * Runs colours through small node graphs and compares the results with expected numbers. The
 * correction nodes take one parameter each, and Correct and CheckRefusals build a graph of their
 * own for every call. Lin2LogNode takes four, so Lin2Log keeps its graph alive and lets a test
 * change a parameter between two conversions. An out plug has to be cleaned with unDirty before it
 * is evaluated.
 */
#include "colourGlue/Nodes/CorrectionNodes.h"

#include "colourGlue/Nodes/IdentityNode.h"
#include "colourGlue/Nodes/Lin2LogNode.h"
#include "tests/colourGlue/Corrections.h"

using namespace ColourGlue;

TEST(CorrectionNodes, MakeOfColoursWhatTheirFormulasSay)
{
    const TripleRGB colour{0.2, 0.4, 0.6};
    ExpectNear(Correct<ChangeBrightnessNode>(2.0, colour), {0.4, 0.8, 1.2});
    ExpectNear(Correct<ChangeGammaNode>(2.0, colour), {0.04, 0.16, 0.36});
    // Below the middle this fits 0.5 * (2 * 0.25)^2 = 0.125, above it the mirror image 1 - 0.125 =
    // 0.875.
    ExpectNear(Correct<ChangeContrastNode>(2.0, {0.25, 0.75, 0.5}), {0.125, 0.875, 0.5});
    ExpectNear(Correct<ChangeContrastNode>(2.0, {-0.1, 1, 0}), {-0.1, 1, 0});
    ExpectNear(Correct<ChangeContrastNode>(1.0, colour), colour);

    ExpectNear(Correct<ChangeSaturationNode>(0.0, colour), {0.6, 0.6, 0.6});
    ExpectNear(Correct<ChangeSaturationNode>(1.0, colour), colour);
    // The largest channel stays and the others move towards it: 0.6 - 0.5 * (0.6 - 0.2) = 0.4 for
    // green.
    ExpectNear(Correct<ChangeSaturationNode>(0.5, {0.6, 0.2, 0.4}), {0.6, 0.4, 0.5});
    ExpectNear(Correct<ChangeSaturationNode>(5.0, {0.3, 0.3, 0.3}), {0.3, 0.3, 0.3});
    ExpectNear(Correct<ChangeSaturationNode>(5.0, {0, 0, 0}), {0, 0, 0});

    ExpectNear(Correct<ChangeTintNode>(0.0, colour), colour);
    // A tint of 1 is half a turn of hue, here from 210 to 390, which is 30 degrees; 2 / 3.0 is
    // then 120 degrees, from red to green.
    ExpectNear(Correct<ChangeTintNode>(1.0, colour), {0.6, 0.4, 0.2});
    ExpectNear(Correct<ChangeTintNode>(2 / 3.0, {1, 0, 0}), {0, 1, 0});
    // Channels are held to 0 to 255 even when the hue does not turn.
    ExpectNear(Correct<ChangeTintNode>(0.0, {-1, 300, 2}), {0, 255, 2});

    // The parameter must be an int here: Correct makes a ValueNode of the argument's type, and an
    // in plug refuses a link to another type.
    ExpectNear(Correct<InvertColourNode>(1, {0.25, 1, 0}), {0.75, 0, 1});
    ExpectNear(Correct<InvertColourNode>(2, colour), colour);

    ExpectNear(Correct<GreyScaleNode>(0, colour), colour);
    ExpectNear(Correct<GreyScaleNode>(1, {0.5, 0.1, 0.9}), {0.5, 0.5, 0.5});
    ExpectNear(Correct<GreyScaleNode>(2, {0.5, 0.1, 0.9}), {0.1, 0.1, 0.1});
    ExpectNear(Correct<GreyScaleNode>(3, {0.5, 0.1, 0.9}), {0.9, 0.9, 0.9});
    EXPECT_EQ(Correct<GreyScaleNode>(4, {1, 1, 1}), (TripleRGB{1, 1, 1}));
    ExpectNear(Correct<GreyScaleNode>(4, {1, 0, 0}), {0.299, 0.299, 0.299});
    ExpectNear(Correct<GreyScaleNode>(4, {0, 1, 0}), {0.587, 0.587, 0.587});
}

TEST(CorrectionNodes, LeaveColoursAloneWithoutAParameter)
{
    CheckRefusals<ChangeBrightnessNode, double>();
    CheckRefusals<ChangeContrastNode, double>();
    CheckRefusals<ChangeGammaNode, double>();
    CheckRefusals<ChangeSaturationNode, double>();
    CheckRefusals<ChangeTintNode, double>();
    CheckRefusals<InvertColourNode, int>();
    CheckRefusals<GreyScaleNode, int>();
}

TEST(IdentityNode, LeavesColoursAlone)
{
    IdentityNode node;
    ErrorContext errors;
    EXPECT_EQ(node.getNumInPlugs(), 0u);
    auto& out = static_cast<OutFnPlug&>(*node.findOutPlug("outRGBFnPlug"));
    const TripleRGB input{-1, 0.1, 7};
    TripleRGB output;
    // The plug starts dirty and refuses to evaluate, even though this node has no inputs to wait
    // for.
    EXPECT_FALSE(out.evaluate(&input, &output, 1, errors));
    EXPECT_TRUE(out.unDirty(errors) && out.evaluate(&input, &output, 1, errors));
    EXPECT_EQ(output, input);
}

namespace
{

struct Lin2Log {
    ErrorContext errors;
    ValueNode<TripleRGB> white{{685, 685, 685}}, black{{95, 95, 95}}, dGamma{{1.7, 1.7, 1.7}},
        fGamma{{1.7, 1.7, 1.7}};
    Lin2LogNode node;
    OutFnPlug& out = static_cast<OutFnPlug&>(*node.findOutPlug("outRGBFnPlug"));

    Lin2Log()
    {
        // Must follow the order of the node's in plugs. All four hold a TripleRGB, so a swapped
        // pair would still connect.
        ValueNode<TripleRGB>* const values[] = {&white, &black, &dGamma, &fGamma};
        for (size_t i = 0; i < 4; ++i)
            EXPECT_TRUE(node.getInPlugInfo(i).plug->connect(values[i]->findOutPlug("valuePlug"), errors));
    }
    TripleRGB Convert(TripleRGB colour)
    {
        EXPECT_TRUE(out.unDirty(errors) && out.evaluate(&colour, &colour, 1, errors));
        return colour;
    }
};

} // namespace

TEST(Lin2LogNode, ConvertsByFixedConstants)
{
    Lin2Log graph;
    // Fits (300 * log10(0.9892 * x + 0.0108) + 685) / 1023, for example 685 / 1023 = 0.6695992 for
    // x = 1.
    ExpectNear(graph.Convert({0, 0.18, 1}), {0.0928906, 0.4573209, 0.6695992}, 1e-7);
    ExpectNear(graph.Convert({13.52, 13.53, 1000}), {0.99998, 1, 1}, 1e-4);
    // The first channel makes the logarithm's argument vanish, and the result must still be a
    // plain 0.
    EXPECT_EQ(graph.Convert({-0.0108 / 0.9892, 14, 14}), (TripleRGB{0, 1, 1}));
    // Another white marks the output dirty but does not alter the result.
    EXPECT_TRUE(graph.white.setValue({700, 700, 700}, graph.errors));
    EXPECT_TRUE(graph.out.isDirty());
    ExpectNear(graph.Convert({0, 0.18, 1}), {0.0928906, 0.4573209, 0.6695992}, 1e-7);
}

TEST(Lin2LogNode, RefusesParametersOutOfRange)
{
    Lin2Log graph;
    graph.Convert({});
    // setValue accepts any number; the range is checked when the output is cleaned.
    EXPECT_TRUE(graph.white.setValue({685, 1100, 685}, graph.errors));
    EXPECT_TRUE(graph.dGamma.setValue({10, 0, 10}, graph.errors));
    EXPECT_FALSE(graph.out.unDirty(graph.errors));
    // dGamma still holds its 0 from above, so this refusal does not depend on white alone.
    EXPECT_TRUE(graph.white.setValue({1023, 0, 685}, graph.errors));
    EXPECT_FALSE(graph.out.unDirty(graph.errors));
    EXPECT_FALSE(Lin2LogNode().findOutPlug("outRGBFnPlug")->unDirty(graph.errors)) << "nothing is connected";
}
