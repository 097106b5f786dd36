#include "colourGlue/CGFacade/src/ColourGlueFacade.h"

#include "colourGlue/CGFacade/src/INodeCreator.h"
#include "colourGlue/PlugsAndNodesLib/src/NoOpNode.h"
#include "colourGlue/PlugsAndNodesLib/src/SequenceNode.h"
#include "colourGlue/PlugsAndNodesLib/src/ValueNode.h"
#include "tests/colourGlue/Errors.h"

#include <gmock/gmock.h>

#include <functional>

using testing::ElementsAre;

namespace
{

struct MakesNothing : INodeCreator {
    std::shared_ptr<ColourGlue::NodeBase> create() override { return nullptr; }
};

/// "noOp" and "sequence", unconnected, and "value".
struct Graph : ColourGlueFacade {
    Graph()
    {
        EXPECT_TRUE(addNodeType("NoOp", std::make_shared<SimpleNodeCreator<NoOpNode>>()));
        EXPECT_TRUE(addNodeType("Nothing", std::make_shared<MakesNothing>()));
        EXPECT_TRUE(createNode("NoOp", "noOp"));
        EXPECT_TRUE(addNode("sequence", std::make_shared<ColourGlue::SequenceNode>()));
        EXPECT_TRUE(createDoubleValueNode("value", 1));
    }
};

struct Refusal {
    std::function<bool(Graph&)> request;
    std::string message;
};

const std::vector<Refusal> refusals = {
    {[](Graph& graph) { return graph.addNodeType("NoOp", nullptr); }, "nodeType: ...NoOp... already exists."},
    {[](Graph& graph) { return graph.createNode("", ""); },
     "Cannot create a node without a variable (nodeType) type."},
    {[](Graph& graph) { return graph.createNode("NoOp", ""); },
     "Cannot create a node without a variable (nodeID) name."},
    {[](Graph& graph) { return graph.createNode("unknown", "value"); },
     "The provided nodeID-- value --already exists."},
    {[](Graph& graph) { return graph.createNode("unknown", "new"); },
     "The nodeType-- unknown --does not exist."},
    {[](Graph& graph) { return graph.createNode("Nothing", "new"); },
     "unable to create node of type: Nothing"},
    {[](Graph& graph) { return graph.createIntValueNode("value", 1); },
     "The provided nodeID-- value --already exists."},
    {[](Graph& graph) { return graph.updateStringValueNode("new", ""); },
     "The provided nodeID-- new --does not exists."},
    {[](Graph& graph) { return graph.updateStringValueNode("value", ""); },
     "nodeID is not a ValueNode of type string"},
    {[](Graph& graph) { return graph.connect("", "p", "b", "q"); }, "Connect called with empty first nodeID"},
    {[](Graph& graph) { return graph.connect("a", "p", "b", ""); },
     "Connect called with empty second plugID"},
    {[](Graph& graph) { return graph.connect("noOp", "inFnPlug", "value", "valuePlug"); },
     "Trying to connect noOp.inFnPlug to value.valuePlug, and value.valuePlug to noOp.inFnPlug both failed"},
    {[](Graph& graph) { return graph.canConnect("noOp", "inFnPlug", "value", "valuePlug"); },
     "It is not possible to connect A to B or B to A... only failure for B to A shown"},
    {[](Graph& graph) { return graph.disconnect("new", "inFnPlug"); },
     "The provided nodeID-- new --does not exist."},
    {[](Graph& graph) { return graph.disconnect("noOp", "outFnPlug"); },
     "No inplug by the name-- outFnPlug --exists for the node noOp"},
};

} // namespace

TEST(ColourGlueFacade, RefusalsTellWhyAndChangeNothing)
{
    for (const Refusal& refusal : refusals) {
        SCOPED_TRACE(refusal.message);
        Graph graph;
        EXPECT_FALSE(refusal.request(graph));
        EXPECT_THAT(GetMessages(graph.getErrors()), ElementsAre(refusal.message));
        EXPECT_THAT(graph.getNodeIDs(), ElementsAre("noOp", "sequence", "value"));
        EXPECT_EQ(graph.getErrorText(), "\n");
        graph.clearErrors();
        EXPECT_THAT(GetMessages(graph.getErrors()), ElementsAre());
    }
}

TEST(ColourGlueFacade, ConnectsInEitherOrder)
{
    for (const bool inPlugFirst : {true, false}) {
        Graph graph;
        EXPECT_TRUE(inPlugFirst ? graph.connect("noOp", "inFnPlug", "sequence", "outFnPlug")
                                : graph.connect("sequence", "outFnPlug", "noOp", "inFnPlug"));
        EXPECT_THAT(GetMessages(graph.getErrors()), ElementsAre());
        EXPECT_EQ(graph.getNode("noOp")->findInPlug("inFnPlug")->getConnectedOutPlug(),
                  graph.getNode("sequence")->findOutPlug("outFnPlug"));

        EXPECT_FALSE(graph.connect("noOp", "inFnPlug", "sequence", "outFnPlug"));
        EXPECT_TRUE(graph.canConnect("noOp", "inFnPlug", "sequence", "outFnPlug"));
        EXPECT_TRUE(graph.disconnect("noOp", "inFnPlug"));
        EXPECT_TRUE(graph.disconnect("noOp", "inFnPlug"));
        EXPECT_TRUE(graph.connect("noOp", "inFnPlug", "sequence", "outFnPlug"));
    }
}

TEST(ColourGlueFacade, WrongNamesAreToldWithThePossibleOnes)
{
    Graph graph;
    const auto getReason = [&graph](const char* inNode, const char* inPlug) {
        EXPECT_FALSE(graph.connect("sequence", "outFnPlug", inNode, inPlug));
        return GetMessages(graph.getLookupErrors()).at(0);
    };
    EXPECT_EQ(getReason("noOp", "in"), "No inplug by the name-- in --exists for the node noOp\n"
                                       "The possible inplug IDs for noOp are:\ninFnPlug\n");
    const std::string unknown = "The provided nodeID-- new --does not exist.";
    EXPECT_EQ(getReason("new", "in"), unknown + "\nThe possible nodeIDs are:\nnoOp\nsequence\nvalue\n");
    for (int i = 0; i < 17; ++i)
        EXPECT_TRUE(graph.createIntValueNode("x" + std::to_string(i), i));
    EXPECT_TRUE(getReason("new", "in").ends_with("\nx9\n"));
    EXPECT_TRUE(graph.createIntValueNode("y", 0));
    EXPECT_EQ(getReason("new", "in"), unknown + "\nToo many node IDs to list");
}

TEST(ColourGlueFacade, ListsNamesInTheirOrder)
{
    Graph graph;
    EXPECT_TRUE(graph.createIntValueNode("ab", 0) && graph.createIntValueNode("b", 0) &&
                graph.createIntValueNode("B", 0) && graph.createIntValueNode("a", 0));
    EXPECT_THAT(graph.getNodeIDs(), ElementsAre("B", "a", "ab", "b", "noOp", "sequence", "value"));
    EXPECT_THAT(graph.getNodeTypes(), ElementsAre("NoOp", "Nothing"));
    EXPECT_THAT(graph.getPlugIDs("noOp"), ElementsAre("inFnPlug", "outFnPlug"));
    EXPECT_THAT(graph.getInPlugIDs("value"), ElementsAre());
    ColourGlueFacade::Names names;
    EXPECT_FALSE(graph.getPlugIDs("new", names));
}

TEST(ColourGlueFacade, ValuesAreThoseOfTheLastUpdate)
{
    Graph graph;
    EXPECT_TRUE(graph.createStringValueNode("text", "a") && graph.createXYZValueNode("xyz", 1, 2, 3));
    EXPECT_TRUE(graph.updateStringValueNode("text", "b") &&
                graph.updateTripleXYZValueNode("xyz", TripleXYZ{4, 5, 6}));
    const auto getValue = [&graph]<class T>(const char* node, T value) {
        ColourGlue::ErrorContext errors;
        auto* plug = dynamic_cast<ColourGlue::OutPlug<T>*>(graph.getNode(node)->findOutPlug("valuePlug"));
        EXPECT_TRUE(plug && plug->unDirty(errors) && plug->getValue(value, errors));
        return value;
    };
    EXPECT_EQ(getValue("text", std::string()), "b");
    EXPECT_EQ(getValue("xyz", TripleXYZ()), (TripleXYZ{4, 5, 6}));
}
