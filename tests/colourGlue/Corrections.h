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

/// The words of one node for what it refuses. Empty: no record.
struct NodeWords {
    std::string type, plug;
    std::string foreignPlug, wrongData;
    std::string dirty, unreadable, notCleaned;
    std::string foreignInPlug, foreignOutPlug;
};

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

template <class Node, class Value> void CheckRefusals(const NodeWords& words)
{
    using namespace ColourGlue;
    using Messages = std::vector<std::string>;
    SCOPED_TRACE(words.type);
    const auto lastOf = [](const ErrorContext& errors) {
        const Messages messages = GetMessages(errors);
        return messages.empty() ? "" : messages.back();
    };
    const auto refuse = [&](auto request) {
        ErrorContext errors;
        EXPECT_FALSE(request(errors));
        return lastOf(errors);
    };
    struct : FunctionDataBase {
    } unknownData;
    TripleRGB colour{1, 2, 3};
    FunctionData data(&colour, &colour, 1);
    MuteNode<Value> mute;
    ValueNode<Value> source{Value()};
    Node node, other;
    ErrorContext errors;
    InPlugBase& in = *node.findInPlug(words.plug);
    OutPlugBase& out = *node.findOutPlug("outRGBFnPlug");
    OutPlugBase& foreignOut = *other.findOutPlug("outRGBFnPlug");

    EXPECT_EQ(node.getTypeName(), words.type);
    EXPECT_EQ(refuse([&](auto& errors) { return node.computeFunction(foreignOut, data, errors); }),
              words.foreignPlug);
    EXPECT_EQ(refuse([&](auto& errors) { return node.unDirtyOutPlug(foreignOut, errors); }),
              words.foreignOutPlug);
    EXPECT_EQ(refuse([&](auto& errors) { return node.dirtyOutPlug(*other.findInPlug(words.plug), errors); }),
              words.foreignInPlug);
    EXPECT_EQ(refuse([&](auto& errors) { return out.unDirty(errors); }), words.notCleaned);
    EXPECT_EQ(refuse([&](auto& errors) { return node.computeFunction(out, data, errors); }),
              "Can't get a value from the dirty plug outRGBFnPlug");
    out.clearDirty();
    EXPECT_EQ(refuse([&](auto& errors) { return node.computeFunction(out, data, errors); }), words.dirty);

    EXPECT_TRUE(in.connect(mute.findOutPlug("valuePlug"), errors) && out.unDirty(errors));
    EXPECT_EQ(refuse([&](auto& errors) { return node.computeFunction(out, data, errors); }),
              words.unreadable);
    in.disconnectFromOutPlug();
    EXPECT_TRUE(in.connect(source.findOutPlug("valuePlug"), errors) && out.unDirty(errors));
    EXPECT_EQ(refuse([&](auto& errors) { return node.computeFunction(out, unknownData, errors); }),
              words.wrongData);
    EXPECT_EQ(colour, (TripleRGB{1, 2, 3}));
    EXPECT_TRUE(node.computeFunction(out, data, errors));
    EXPECT_EQ(GetMessages(errors), Messages());
}
