#include "colourGlue/QuorvaneLUTTest/QVCGFacade.h"

#include "colourGlue/CGFacade/src/INodeCreator.h"
#include "colourGlue/QuorvaneLUTTest/RGBNodes.h"
#include "tests/colourGlue/Corrections.h"

#include <map>

using testing::ElementsAre;

namespace
{

/// Doubles red, unless it is broken, and counts the calls with their elements.
class CountingNode : public ColourGlue::NodeBase
{
public:
    CountingNode() { addOutPlug<ColourGlue::OutFnPlug>("out"); }
    bool unDirtyOutPlug(ColourGlue::OutPlugBase& plug, ColourGlue::ErrorContext&) override
    {
        plug.clearDirty();
        return true;
    }
    bool computeFunction(ColourGlue::OutPlugBase&, ColourGlue::FunctionDataBase& data,
                         ColourGlue::ErrorContext&) override
    {
        const auto& colours = static_cast<ColourGlue::FunctionData&>(data);
        calls.push_back(colours.count);
        for (size_t i = 0; i < colours.count; ++i)
            colours.output[i] = {colours.input[i].red * 2, colours.input[i].green, colours.input[i].blue};
        return !broken;
    }
    std::string getTypeName() const override { return "CountingNode"; }

    std::vector<size_t> calls;
    bool broken = false;
};

struct Graph : QVCGFacade {
    std::shared_ptr<CountingNode> counting = std::make_shared<CountingNode>();
    LutBuffer lut1D{1024, {}}, lut3D;
    Graph() { EXPECT_TRUE(addNode("counting", counting)); }
    void Link()
    {
        EXPECT_TRUE(connect("oneDTransform", "inFnPlug", "counting", "out"));
        EXPECT_TRUE(connect("threeDTransform", "inFnPlug", "counting", "out"));
    }
};

std::vector<float> GetEntry(const LutBuffer& table, size_t index)
{
    return {table.data.begin() + index * 4, table.data.begin() + index * 4 + 4};
}

} // namespace

TEST(QVCGFacade, TablesHaveTheirOrderAndAlpha)
{
    Graph graph;
    graph.Link();
    ASSERT_TRUE(graph.compute1DLut(graph.lut1D) && graph.compute3DLut(graph.lut3D));
    EXPECT_THAT(graph.counting->calls, ElementsAre(1024, 4096));

    ASSERT_EQ(graph.lut1D.data.size(), 4096u);
    const float place = 300 / 1023.f;
    EXPECT_THAT(GetEntry(graph.lut1D, 300), ElementsAre(2 * place, place, place, place));
    EXPECT_THAT(GetEntry(graph.lut1D, 1023), ElementsAre(2, 1, 1, 1));
    ASSERT_EQ(graph.lut3D.size, 16u);
    ASSERT_EQ(graph.lut3D.data.size(), 4096u * 4);
    EXPECT_THAT(GetEntry(graph.lut3D, (3 * 16 + 2) * 16 + 1), ElementsAre(2 / 15.f, 2 / 15.f, 3 / 15.f, 1));
}

TEST(QVCGFacade, FailuresLeaveTheTableAsItWas)
{
    Graph graph;
    graph.lut1D.data = {1, 2, 3};
    graph.lut3D = {7, {4, 5}};
    const auto fail = [&graph] {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(graph.compute1DLut(graph.lut1D));
        EXPECT_FALSE(graph.compute3DLut(graph.lut3D));
        EXPECT_THAT(graph.lut1D.data, ElementsAre(1, 2, 3));
        EXPECT_EQ(graph.lut3D.size, 7u);
        EXPECT_THAT(graph.lut3D.data, ElementsAre(4, 5));
        return testing::internal::GetCapturedStderr();
    };
    EXPECT_EQ(fail(), ""); // nothing is linked to the transforms
    graph.Link();
    graph.counting->broken = true;
    EXPECT_THAT(fail(), testing::StartsWith("FATAL ERROR at "));
    graph.counting->broken = false;
    graph.lut1D.size = 1;
    EXPECT_FALSE(graph.compute1DLut(graph.lut1D));
}

TEST(QVCGFacade, KnowsTheProgramsNodes)
{
    QVCGFacade graph;
    EXPECT_THAT(graph.getNodeIDs(), ElementsAre("oneDTransform", "threeDTransform"));
    const std::map<std::string, std::string> otherNames = {{"RGBGamma", "RGBGammaNode"},
                                                           {"IridasLutReaderNode", "IridasLUTReaderNode"},
                                                           {"RGBSequenceNode", "SequenceNode<T>"}};
    EXPECT_EQ(graph.getNodeTypes().size(), 15u);
    for (const std::string& type : graph.getNodeTypes()) {
        ASSERT_TRUE(graph.createNode(type, type));
        const auto other = otherNames.find(type);
        EXPECT_EQ(graph.getNode(type)->getTypeName(), other == otherNames.end() ? type : other->second);
    }
}

TEST(QVCGFacade, SetsValuesOfTheirTypeOnly)
{
    QVCGFacade graph;
    EXPECT_TRUE(graph.createIntValueNode("int", 1) && graph.createStringValueNode("text", ""));
    EXPECT_TRUE(graph.setIntValue("int", 2) && graph.setStringValue("text", "a"));
    EXPECT_FALSE(graph.setDoubleValue("int", 2));
    EXPECT_FALSE(graph.setTripleRGBValue("text", 1, 2, 3));
    EXPECT_FALSE(graph.setIntValue("none", 2));
    EXPECT_FALSE(graph.addSequencePlug("int", "a"));
    EXPECT_TRUE(graph.createNode("RGBSequenceNode", "chain"));
    EXPECT_TRUE(graph.addSequencePlug("chain", "a"));
    EXPECT_FALSE(graph.addSequencePlug("chain", "a"));
    EXPECT_THAT(GetMessages(graph.getErrors()), ElementsAre());
}

TEST(RGBNodes, WorkOnEachChannelForItself)
{
    const TripleRGB colour{0.2, 0.4, 0.6};
    ExpectNear(Correct<RGBAddNode>(TripleRGB{1, 0, -1}, colour), {1.2, 0.4, -0.4});
    ExpectNear(Correct<RGBMultNode>(TripleRGB{1, 0, -1}, colour), {0.2, 0, -0.6});
    ExpectNear(Correct<RGBGammaNode>(TripleRGB{1, 0, 2}, colour), {0.2, 1, 0.36});
}

TEST(RGBNodes, LeaveColoursAloneWithoutAParameter)
{
    CheckRefusals<RGBAddNode, TripleRGB>();
    CheckRefusals<RGBGammaNode, TripleRGB>();
    CheckRefusals<RGBMultNode, TripleRGB>();
}
