#include "colourGlue/Nodes/CorrectionNodes.h"

#include "colourGlue/Nodes/IdentityNode.h"
#include "colourGlue/Nodes/Lin2LogNode.h"
#include "tests/colourGlue/Corrections.h"

using namespace ColourGlue;
using testing::ElementsAre;

TEST(CorrectionNodes, MakeOfColoursWhatTheirFormulasSay)
{
    const TripleRGB colour{0.2, 0.4, 0.6};
    ExpectNear(Correct<ChangeBrightnessNode>(2.0, colour), {0.4, 0.8, 1.2});
    ExpectNear(Correct<ChangeGammaNode>(2.0, colour), {0.04, 0.16, 0.36});
    ExpectNear(Correct<ChangeContrastNode>(2.0, {0.25, 0.75, 0.5}), {0.125, 0.875, 0.5});
    ExpectNear(Correct<ChangeContrastNode>(2.0, {-0.1, 1, 0}), {-0.1, 1, 0});
    ExpectNear(Correct<ChangeContrastNode>(1.0, colour), colour);

    ExpectNear(Correct<ChangeSaturationNode>(0.0, colour), {0.6, 0.6, 0.6});
    ExpectNear(Correct<ChangeSaturationNode>(1.0, colour), colour);
    ExpectNear(Correct<ChangeSaturationNode>(0.5, {0.6, 0.2, 0.4}), {0.6, 0.4, 0.5});
    ExpectNear(Correct<ChangeSaturationNode>(5.0, {0.3, 0.3, 0.3}), {0.3, 0.3, 0.3});
    ExpectNear(Correct<ChangeSaturationNode>(5.0, {0, 0, 0}), {0, 0, 0});

    ExpectNear(Correct<ChangeTintNode>(0.0, colour), colour);
    ExpectNear(Correct<ChangeTintNode>(1.0, colour), {0.6, 0.4, 0.2});
    ExpectNear(Correct<ChangeTintNode>(2 / 3.0, {1, 0, 0}), {0, 1, 0});
    ExpectNear(Correct<ChangeTintNode>(0.0, {-1, 300, 2}), {0, 255, 2});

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

namespace
{

/// The words of the nodes with one number, which differ in their labels alone.
NodeWords Name(const std::string& type, const std::string& plug, const std::string& dirty,
               const std::string& value)
{
    return {type,
            plug,
            "unknown plug",
            "invalid plug data",
            "Can't get a value from the dirty plug " + dirty,
            "Failed to obtain value from " + value + " plug",
            "unable to clean " + dirty + " plug",
            "unknown InPlugBase",
            "unknown OutPlugBase"};
}

} // namespace

TEST(CorrectionNodes, RefuseInTheirOwnWords)
{
    const std::string brightness = "brightnessChangeFactor", contrast = "contrastChangeFactor",
                      gamma = "gammaChangeFactor", saturation = "saturationChangeFactor",
                      tint = "tintChangeFactor";
    CheckRefusals<ChangeBrightnessNode, double>(
        Name("ChangeBrightnessNode", brightness, brightness, brightness));
    CheckRefusals<ChangeContrastNode, double>(
        Name("ChangeContrastNode", contrast, contrast, "contrastChangeValue"));
    CheckRefusals<ChangeGammaNode, double>(Name("ChangeGammaNode", gamma, gamma, "gammaValue"));
    CheckRefusals<ChangeSaturationNode, double>(
        Name("ChangeSaturationNode", saturation, saturation, "saturationChangeValue"));
    CheckRefusals<ChangeTintNode, double>(Name("ChangeTintNode", tint, tint, "tintChangeValue"));
    CheckRefusals<InvertColourNode, int>(
        Name("InvertColourNode", "invertColourValuePlug", "invertColour", "invertColourChangeValue"));
    CheckRefusals<GreyScaleNode, int>(
        {"GreyScaleNode", "greyScalePlug", "Unknown plug", "data was of incompatable type",
         "Can't get a value from the dirty plug applyPlug", "Failed to obtain value from applyPlug plug",
         "unable to clean activeChannels plug", "", "unknown OutPlugBase"});
}

TEST(IdentityNode, LeavesColoursAlone)
{
    IdentityNode node;
    ErrorContext errors;
    EXPECT_EQ(node.getNumInPlugs(), 0u);
    auto& out = static_cast<OutFnPlug&>(*node.findOutPlug("outRGBFnPlug"));
    const TripleRGB input{-1, 0.1, 7};
    TripleRGB output;
    EXPECT_FALSE(out.evaluate(&input, &output, 1, errors));
    EXPECT_THAT(GetMessages(errors), ElementsAre("Can't get a value from the dirty plug outRGBFnPlug",
                                                 "computeFunction failed in parent node"));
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
    ExpectNear(graph.Convert({0, 0.18, 1}), {0.0928906, 0.4573209, 0.6695992}, 1e-7);
    ExpectNear(graph.Convert({13.52, 13.53, 1000}), {0.99998, 1, 1}, 1e-4);
    EXPECT_EQ(graph.Convert({-0.0108 / 0.9892, 14, 14}), (TripleRGB{0, 1, 1}));
    EXPECT_TRUE(graph.white.setValue({700, 700, 700}, graph.errors));
    EXPECT_TRUE(graph.out.isDirty());
    ExpectNear(graph.Convert({0, 0.18, 1}), {0.0928906, 0.4573209, 0.6695992}, 1e-7);
}

TEST(Lin2LogNode, RefusesParametersOutOfRange)
{
    Lin2Log graph;
    graph.Convert({});
    EXPECT_TRUE(graph.white.setValue({685, 1100, 685}, graph.errors));
    EXPECT_TRUE(graph.dGamma.setValue({10, 0, 10}, graph.errors));
    EXPECT_FALSE(graph.out.unDirty(graph.errors));
    EXPECT_TRUE(graph.white.setValue({1023, 0, 685}, graph.errors));
    EXPECT_FALSE(graph.out.unDirty(graph.errors));
    EXPECT_THAT(GetMessages(graph.errors),
                ElementsAre("white value...1100...is out of acceptable range of (0 <-> 1023)",
                            "Failed updating white",
                            "dGamma value...0...is out of acceptable range of (0.001 <-> 10)",
                            "Failed updating dGamma"));
    Lin2LogNode loose;
    ErrorContext errors;
    EXPECT_FALSE(loose.findOutPlug("outRGBFnPlug")->unDirty(errors));
    EXPECT_THAT(GetMessages(errors), ElementsAre("can't undirty a NULL OutPlug",
                                                 "unable to clean inWhiteRGBPlug", "Failed updating white"));
}
