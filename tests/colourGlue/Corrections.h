// Checks that hold for every node with one parameter.
#pragma once

#include "colourGlue/PlugsAndNodesLib/src/FunctionPlugs.h"
#include "colourGlue/PlugsAndNodesLib/src/ValueNode.h"
#include "tests/colourGlue/Errors.h"

#include <gmock/gmock.h>

/// What the node makes of a colour with the parameter.
template <class Node, class Value> TripleRGB Correct(const Value& parameter, TripleRGB colour)
{
    using namespace ColourGlue;
    ErrorContext errors;
    ValueNode<Value> source(parameter);
    Node node;
    auto& out = static_cast<OutFnPlug&>(*node.findOutPlug("outRGBFnPlug"));
    EXPECT_TRUE(node.getInPlugInfo(0).plug->connect(source.findOutPlug("valuePlug"), errors));
    EXPECT_TRUE(out.unDirty(errors) && out.evaluate(&colour, &colour, 1, errors));
    return colour;
}

inline void ExpectNear(const TripleRGB& colour, const TripleRGB& expected, double tolerance = 1e-6)
{
    EXPECT_NEAR(colour.red, expected.red, tolerance);
    EXPECT_NEAR(colour.green, expected.green, tolerance);
    EXPECT_NEAR(colour.blue, expected.blue, tolerance);
}

/// Has a value that nobody can read.
template <class Value> struct MuteNode : ColourGlue::NodeBase {
    MuteNode() { addOutPlug<ColourGlue::OutPlug<Value>>("valuePlug"); }
    bool unDirtyOutPlug(ColourGlue::OutPlugBase& plug, ColourGlue::ErrorContext&) override
    {
        plug.clearDirty();
        return true;
    }
    std::string getTypeName() const override { return "MuteNode"; }
};

/// The node leaves colours alone when it is asked for the output of another one, when its parameter is
/// missing or unreadable, and when it gets something else than colours.
template <class Node, class Value> void CheckRefusals()
{
    using namespace ColourGlue;
    struct : FunctionDataBase {
    } unknownData;
    TripleRGB colour{1, 2, 3};
    FunctionData data(&colour, &colour, 1);
    MuteNode<Value> mute;
    ValueNode<Value> source{Value()};
    Node node, other;
    SCOPED_TRACE(node.getTypeName());
    ErrorContext refusals, errors;
    InPlugBase& in = *node.getInPlugInfo(0).plug;
    OutPlugBase& out = *node.findOutPlug("outRGBFnPlug");
    OutPlugBase& foreignOut = *other.findOutPlug("outRGBFnPlug");

    EXPECT_FALSE(node.computeFunction(foreignOut, data, refusals));
    EXPECT_FALSE(node.unDirtyOutPlug(foreignOut, refusals));
    EXPECT_FALSE(node.dirtyOutPlug(*other.getInPlugInfo(0).plug, refusals));
    EXPECT_FALSE(out.unDirty(refusals)) << "nothing is connected";
    EXPECT_FALSE(node.computeFunction(out, data, refusals));
    out.clearDirty();
    EXPECT_FALSE(node.computeFunction(out, data, refusals));

    EXPECT_TRUE(in.connect(mute.findOutPlug("valuePlug"), errors) && out.unDirty(errors));
    EXPECT_FALSE(node.computeFunction(out, data, refusals));
    in.disconnectFromOutPlug();
    EXPECT_TRUE(in.connect(source.findOutPlug("valuePlug"), errors) && out.unDirty(errors));
    EXPECT_FALSE(node.computeFunction(out, unknownData, refusals));
    EXPECT_EQ(colour, (TripleRGB{1, 2, 3}));
    EXPECT_FALSE(GetMessages(refusals).empty());
    EXPECT_TRUE(node.computeFunction(out, data, errors));
    EXPECT_TRUE(GetMessages(errors).empty());
}
