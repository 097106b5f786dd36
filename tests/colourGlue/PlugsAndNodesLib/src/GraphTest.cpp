/*
 * Checks how plugs and nodes pass work along a graph. Changes travel downstream as dirty marks,
 * and functions are computed only when somebody cleans an out plug with unDirty and then calls
 * evaluate. CountingNode records how often it is told of a change and asked for colours, and it
 * can be made to refuse either. Graph links a whole chain for the normal course, while Loose
 * leaves its nodes apart for the table of refusals. Callers add their messages after the one of
 * the cause, so the expected lists read from the inside outwards.
 */
#include "colourGlue/PlugsAndNodesLib/src/NoOpNode.h"
#include "colourGlue/PlugsAndNodesLib/src/SequenceNode.h"
#include "colourGlue/PlugsAndNodesLib/src/ValueNode.h"
#include "tests/colourGlue/Errors.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>
#include <optional>

using namespace ColourGlue;
using testing::ElementsAre;

namespace
{

/// Adds its parameter to red, and counts what it is asked for.
class CountingNode : public NodeBase
{
public:
    // The plugs are made by the base class, and the members only refer to them.
    CountingNode() : offset(addInPlug<InPlug<double>>("offset")), out(addOutPlug<OutFnPlug>("out")) {}

    bool computeFunction(OutPlugBase&, FunctionDataBase& data, ErrorContext& errors) override
    {
        const auto& colours = static_cast<FunctionData&>(data);
        // Counts calls and not colours, and counts the failing ones as well.
        ++evaluations;
        elements = colours.count;
        double value = 0;
        // Gives up before anything is written, so a failure leaves the output as it was.
        if (fails || !offset.getValue(value, errors))
            return errors.refuse(*this, "broken");
        // The factor makes the order of two nodes visible: 5 becomes 51 and then 512 with the
        // offsets 1 and 2, but 521 the other way round.
        for (size_t i = 0; i < colours.count; ++i)
            colours.output[i] = {colours.input[i].red * 10 + value, 0, 0};
        return true;
    }
    bool unDirtyOutPlug(OutPlugBase&, ErrorContext& errors) override
    {
        // The source has to be clean first. If that fails, the output stays dirty and the next
        // request tries again.
        if (!offset.unDirtyIfDirty(errors))
            return false;
        out.clearDirty();
        return true;
    }
    bool dirtyOutPlug(InPlugBase&, ErrorContext& errors) override
    {
        // Counted before the answer, so a refused change is included.
        ++timesTold;
        return !refusesChanges && out.ensureDirty(errors);
    }
    std::string getTypeName() const override { return "CountingNode"; }

    InPlug<double>& offset;
    OutFnPlug& out;
    int evaluations = 0;
    size_t elements = 0;
    int timesTold = 0;
    bool fails = false;
    bool refusesChanges = false;
};

template <class Node> OutPlugBase* GetOut(Node& node)
{
    return node.getOutPlugInfo(0).plug;
}

template <class Node> InPlugBase& GetIn(Node& node, size_t index = 0)
{
    return *node.getInPlugInfo(index).plug;
}

/// value -> counting -> sequence -> noOp
struct Graph {
    ErrorContext errors;
    ValueNode<double> value{1};
    CountingNode counting;
    SequenceNode sequence;
    NoOpNode noOp;

    Graph()
    {
        EXPECT_TRUE(GetIn(counting).connect(GetOut(value), errors));
        // A sequence has no in plug until one is created, so this has to come before the link to
        // it.
        EXPECT_TRUE(sequence.createPlug("stage", errors));
        EXPECT_TRUE(GetIn(sequence).connect(GetOut(counting), errors));
        EXPECT_TRUE(GetIn(noOp).connect(GetOut(sequence), errors));
    }
    std::vector<TripleRGB> Evaluate(size_t count)
    {
        const std::vector<TripleRGB> input(count, {1, 1, 1});
        std::vector<TripleRGB> output(count);
        // Cleaning the last plug cleans the whole chain before it; evaluate refuses a dirty one.
        EXPECT_TRUE(noOp.getOutFnPlug().unDirty(errors));
        EXPECT_TRUE(noOp.getOutFnPlug().evaluate(input.data(), output.data(), count, errors));
        return output;
    }
};

} // namespace

TEST(Graph, ChangesCostNothingUntilSomebodyPulls)
{
    Graph graph;
    // Cleans the graph, as only a clean plug passes on the news of a change. The counters then
    // start from zero.
    graph.Evaluate(1);
    graph.counting.evaluations = graph.counting.timesTold = 0;

    // The values run from 2 to 101, each differing from the one before, so none is skipped as
    // unchanged.
    for (int i = 0; i < 100; ++i)
        EXPECT_TRUE(graph.value.setValue(i + 2, graph.errors));
    EXPECT_EQ(graph.counting.evaluations, 0);
    // The first change marks the node dirty, and the other 99 find it dirty already and stop
    // there.
    EXPECT_EQ(graph.counting.timesTold, 1);

    // Red is 1 * 10 + 101, so only the last value counts.
    EXPECT_EQ(graph.Evaluate(1024).back(), (TripleRGB{111, 0, 0}));
    // One call serves all 1024 colours.
    EXPECT_EQ(graph.counting.evaluations, 1);
    EXPECT_EQ(graph.counting.elements, 1024u);
    EXPECT_THAT(GetMessages(graph.errors), ElementsAre());
}

TEST(Graph, OnlyAnotherValueIsAChange)
{
    Graph graph;
    const auto isDirtyAfter = [&graph](double value) {
        // Cleans the graph first, or a mark left by the previous value would pass for a new one.
        graph.Evaluate(1);
        EXPECT_TRUE(graph.value.setValue(value, graph.errors));
        return graph.noOp.getOutFnPlug().isDirty();
    };
    EXPECT_FALSE(isDirtyAfter(1));
    EXPECT_TRUE(isDirtyAfter(0));
    // The value is 0 by now, and -0.0 compares equal to it.
    EXPECT_FALSE(isDirtyAfter(-0.0));
    EXPECT_TRUE(isDirtyAfter(std::nan("")));
    // NAN is not equal even to itself, so setting it twice is a change both times.
    EXPECT_TRUE(isDirtyAfter(std::nan("")));
}

TEST(Graph, SequencesApplyTheirPlugsInTheOrderOfCreation)
{
    ErrorContext errors;
    ValueNode<double> one(1), two(2);
    CountingNode first, second;
    SequenceNode sequence;
    EXPECT_TRUE(GetIn(first).connect(GetOut(one), errors) && GetIn(second).connect(GetOut(two), errors));
    EXPECT_TRUE(sequence.createPlug("a", errors) && sequence.createPlug("b", errors));
    // Linked in reverse, to show that the order of the links does not matter.
    EXPECT_TRUE(sequence.findInPlug("b")->connect(GetOut(second), errors));
    EXPECT_TRUE(sequence.findInPlug("a")->connect(GetOut(first), errors));

    const TripleRGB input{5, 0, 0};
    // Starts with numbers that the graph cannot yield from this input, so an untouched output
    // would show.
    TripleRGB output{7, 7, 7};
    auto& out = static_cast<OutFnPlug&>(*GetOut(sequence));
    EXPECT_TRUE(out.unDirty(errors) && out.evaluate(&input, &output, 1, errors));
    // The first stage gives 5 * 10 + 1 = 51, the second 51 * 10 + 2 = 512.
    EXPECT_EQ(output, (TripleRGB{512, 0, 0}));

    second.fails = true;
    EXPECT_FALSE(out.evaluate(&input, &output, 1, errors));
    // The first stage has succeeded, yet its 51 must not reach the output when a later one fails.
    EXPECT_EQ(output, (TripleRGB{512, 0, 0}));
    EXPECT_THAT(GetMessages(errors),
                ElementsAre("broken", "computeFunction failed in parent node",
                            "computeFunction failed in parent node", "Evaluate failed on b plug",
                            "computeFunction failed in parent node"));
}

TEST(Graph, EmptySequencesPassColoursOn)
{
    ErrorContext errors;
    SequenceNode sequence;
    const TripleRGB input{1, 2, 3};
    TripleRGB output;
    // With no stage the plug can be cleaned at once, and the colours must still be copied, as
    // input and output are separate.
    auto& out = static_cast<OutFnPlug&>(*GetOut(sequence));
    EXPECT_TRUE(out.unDirty(errors) && out.evaluate(&input, &output, 1, errors));
    EXPECT_EQ(output, input);
}

TEST(Graph, AChangeEndsAtTheFirstNodeThatRefusesIt)
{
    ErrorContext errors;
    ValueNode<double> value(1);
    CountingNode nodes[3];
    for (CountingNode& node : nodes)
        EXPECT_TRUE(node.offset.connect(GetOut(value), errors) && node.out.unDirty(errors));
    nodes[1].refusesChanges = true;

    // Dependants are told in the order in which they were linked, and the refusal of the second
    // ends the round.
    EXPECT_FALSE(value.setValue(2, errors));
    // The refusing node's in plug is marked all the same; only the third one never hears of the
    // change.
    EXPECT_TRUE(nodes[0].offset.isDirty() && nodes[1].offset.isDirty());
    EXPECT_FALSE(nodes[2].offset.isDirty());
    EXPECT_THAT(GetMessages(errors),
                ElementsAre("unable to mark the dependant as dirty", "unable to dirty outplug"));
}

TEST(Graph, LinksEndWithWhicheverNodeGoesFirst)
{
    ErrorContext errors;
    auto value = std::make_unique<ValueNode<double>>(1);
    auto first = std::make_unique<CountingNode>(), second = std::make_unique<CountingNode>();
    for (CountingNode* node : {first.get(), second.get()})
        EXPECT_TRUE(node->offset.connect(GetOut(*value), errors) && node->out.unDirty(errors));

    // The node takes its plug off the value's list of dependants, so the next change must reach
    // the second node alone.
    first.reset();
    EXPECT_TRUE(value->setValue(2, errors));
    // Clean again, so that the mark at the end is due to the value going away.
    EXPECT_TRUE(second->out.unDirty(errors));

    value.reset();
    // The in plug forgets a source that is gone and does not keep a dangling pointer.
    EXPECT_EQ(second->offset.getConnectedOutPlug(), nullptr);
    EXPECT_TRUE(second->out.isDirty());
}

TEST(Graph, DisconnectingMarksWhatComesAfter)
{
    Graph graph;
    graph.Evaluate(1);
    // Losing the source counts as a change and is passed on to the end of the chain.
    GetIn(graph.counting).disconnectFromOutPlug();
    EXPECT_TRUE(graph.noOp.getOutFnPlug().isDirty());
    EXPECT_FALSE(graph.noOp.getOutFnPlug().unDirty(graph.errors));
    // One message each from the unlinked plug, the sequence and the last node; CountingNode adds
    // none.
    EXPECT_THAT(GetMessages(graph.errors), ElementsAre("can't undirty a NULL OutPlug", "Unable to clean plug",
                                                       "unable to clean inFnPlug"));
    EXPECT_TRUE(GetIn(graph.counting).connect(GetOut(graph.value), graph.errors));
    // The same graph works again after a new link: 1 * 10 + 1 = 11.
    EXPECT_EQ(graph.Evaluate(1).at(0).red, 11);
}

TEST(Graph, PlugsAreFoundByNameAndToldByType)
{
    ValueNode<std::string> text("");
    EXPECT_EQ(text.getTypeName(), "ValueNode");
    EXPECT_EQ(text.findOutPlug("valuePlug"), text.getOutPlugInfo(0).plug);
    // An index past the end gives an empty entry and no failure.
    EXPECT_EQ(text.getOutPlugInfo(1).plug, nullptr);
    EXPECT_EQ(text.getOutPlugInfo(1).name, "");
    // In plugs and out plugs are searched apart, so the name of one does not find the other.
    EXPECT_EQ(text.findInPlug("valuePlug"), nullptr);
    EXPECT_EQ(GetOut(text)->getTypeString(), "OutPlug<std::string>");
    EXPECT_EQ(OutPlug<size_t>(nullptr).getTypeString(), "OutPlug<size_t>");
    NoOpNode noOp;
    EXPECT_EQ(GetIn(noOp).getTypeString(), "InFnPlug<TripleRGB,TripleRGB>");
    EXPECT_EQ(GetOut(noOp)->getTypeString(), "OutFnPlug<TripleRGB,TripleRGB>");
}

// -- What is refused, and in which words

namespace
{

/// A graph that stays unconnected, so that most requests fail.
struct Loose {
    // Two value nodes of different types, so that a link or a request can be of the wrong one.
    ValueNode<int> whole{1};
    ValueNode<double> number{1};
    CountingNode counting;
    NoOpNode noOp;
    SequenceNode sequence;
    TripleRGB colour;
    FunctionData colours{&colour, &colour, 1};
    // A refused request must leave this 5 alone, which is checked after every entry of the table.
    // It has to stand before place, which is made from it.
    double value = 5;
    ValueData<double> place{value};
    // Neither colours nor a value, for nodes that must check what they are given.
    struct : FunctionDataBase {
    } unknownData;
};

struct Refusal {
    const char* what;
    // Returns false for the refusal under test. A preparing step that fails returns false too, but
    // then the messages differ from the expected ones.
    std::function<bool(Loose&, ErrorContext&)> request;
    std::vector<std::string> messages;
};

const std::vector<Refusal> refusals = {
    {"value of a dirty plug",
     [](Loose& x, ErrorContext& errors) {
         // The link succeeds, but nobody cleans the source before its value is asked for.
         return x.counting.offset.connect(GetOut(x.number), errors) &&
                x.counting.offset.getValue(x.value, errors);
     },
     {"Can't get a value from the dirty plug valuePlug", "getValuePlugData failed in parent node",
      "Error from outplug->getValue() in InPlug<T>::getValue()"}},
    {"value without a source",
     [](Loose& x, ErrorContext& errors) { return x.counting.offset.getValue(x.value, errors); },
     {"can't use a NULL plug"}},
    {"value of another type",
     [](Loose& x, ErrorContext& errors) {
         // Cleaned first, so that the type of the place is the only thing left to refuse.
         return GetOut(x.whole)->unDirty(errors) &&
                x.whole.getValuePlugData(*GetOut(x.whole), x.place, errors);
     },
     {"inavlid plug data"}},
    {"value of another node",
     [](Loose& x, ErrorContext& errors) {
         return x.whole.getValuePlugData(*GetOut(x.number), x.place, errors);
     },
     {"unknown plug"}},
    {"cleaning a clean value",
     [](Loose& x, ErrorContext& errors) {
         // Asks the node directly, since cleaning through a plug that is already clean is no
         // error.
         return GetOut(x.whole)->unDirty(errors) && x.whole.unDirtyOutPlug(*GetOut(x.whole), errors);
     },
     {"calling unDirtyOutPlug on a clean plug"}},
    {"function of a value node",
     [](Loose& x, ErrorContext& errors) {
         return x.whole.computeFunction(*GetOut(x.whole), x.colours, errors);
     },
     {"Unknown function plug"}},
    {"change at a value node",
     [](Loose& x, ErrorContext& errors) { return x.whole.dirtyOutPlug(x.counting.offset, errors); },
     {"unknown InPlugBase"}},
    {"link of other types",
     [](Loose& x, ErrorContext& errors) { return x.counting.offset.connect(GetOut(x.whole), errors); },
     {"the provided outplug to connect to is of an invalid type"}},
    {"link to nothing",
     [](Loose& x, ErrorContext& errors) { return x.counting.offset.connect(nullptr, errors); },
     {"the provided outplug to connect to is of an invalid type"}},
    {"function linked to a value",
     [](Loose& x, ErrorContext& errors) { return GetIn(x.noOp).connect(GetOut(x.whole), errors); },
     {"the provided outfnplug to connect to is of an invalid type"}},
    {"second link",
     [](Loose& x, ErrorContext& errors) {
         // Even a second link to the same source is refused; the first has to be undone before.
         return x.counting.offset.connect(GetOut(x.number), errors) &&
                x.counting.offset.connect(GetOut(x.number), errors);
     },
     {"the inplug already has a connection. disconnect the previous connection before adding this new "
      "connection"}},
    {"second link of a function",
     [](Loose& x, ErrorContext& errors) {
         return GetIn(x.noOp).connect(GetOut(x.sequence), errors) &&
                GetIn(x.noOp).connect(GetOut(x.sequence), errors);
     },
     {"the infnplug already has a connection. disconnect the previous connection before adding this new "
      "connection"}},
    {"link that the node refuses",
     [](Loose& x, ErrorContext& errors) {
         // Linking marks the in plug as dirty, so a node that refuses changes also refuses links.
         x.counting.refusesChanges = true;
         return x.counting.offset.connect(GetOut(x.number), errors);
     },
     {"unable to mark the inplug as dirty"}},
    {"removing a plug that is not linked",
     [](Loose& x, ErrorContext& errors) {
         return GetOut(x.number)->removeADownstreamPlug(x.counting.offset, errors);
     },
     {"the requested inplugbase to remove is not a part of the outplugbase's dependant list"}},
    {"cleaning a plug without a node",
     [](Loose&, ErrorContext& errors) { return OutPlug<int>(nullptr).unDirty(errors); },
     {"cant undirty an OutPlug with no parent"}},
    {"cleaning a chain without a beginning",
     [](Loose& x, ErrorContext& errors) { return GetOut(x.noOp)->unDirty(errors); },
     {"can't undirty a NULL OutFnPlug", "unable to clean inFnPlug"}},
    {"function of a dirty chain",
     [](Loose& x, ErrorContext& errors) {
         // The dirty chain is refused before the null pointers could matter.
         return x.noOp.getOutFnPlug().evaluate(nullptr, nullptr, 0, errors);
     },
     {"Can't get a value from the dirty plug inFnPlug", "computeFunction failed in parent node"}},
    {"change of a clean plug",
     [](Loose& x, ErrorContext& errors) {
         // An empty sequence needs no source and is enough to get a clean in plug, whose node must
         // not be told of a change.
         return GetIn(x.noOp).connect(GetOut(x.sequence), errors) && GetOut(x.noOp)->unDirty(errors) &&
                x.noOp.dirtyOutPlug(GetIn(x.noOp), errors);
     },
     {"unable to call dirtyOutPlug for a clean inplug"}},
    {"sequence with a dirty stage",
     [](Loose& x, ErrorContext& errors) {
         if (!x.sequence.createPlug("lutPlug", errors))
             return false;
         // Marked clean by hand, as unDirty would fail on the unlinked stage. This gets past the
         // check of the output to that of the stage.
         GetOut(x.sequence)->clearDirty();
         return x.sequence.computeFunction(*GetOut(x.sequence), x.colours, errors);
     },
     {"Can't get a value from the dirty lutPlug plug"}},
    {"dirty sequence",
     [](Loose& x, ErrorContext& errors) {
         return x.sequence.computeFunction(*GetOut(x.sequence), x.colours, errors);
     },
     {"Can't get a value from the dirty plug outFnPlug"}},
    {"sequence with other data",
     [](Loose& x, ErrorContext& errors) {
         // An empty sequence can be cleaned without links, which leaves only the data to object
         // to.
         return GetOut(x.sequence)->unDirty(errors) &&
                x.sequence.computeFunction(*GetOut(x.sequence), x.unknownData, errors);
     },
     {"inavlid plug data"}},
    {"stage of the same name",
     [](Loose& x, ErrorContext& errors) {
         return x.sequence.createPlug("a", errors) && x.sequence.createPlug("a", errors);
     },
     {"a plug of name a already exists in this sequence node"}},
    {"value of a sequence",
     [](Loose& x, ErrorContext& errors) {
         return x.sequence.getValuePlugData(*GetOut(x.sequence), x.place, errors);
     },
     {"No value plugs in a SequenceNode"}},
};

} // namespace

TEST(Graph, RefusalsTellWhyFromTheInnermostCauseOutwards)
{
    for (const Refusal& refusal : refusals) {
        SCOPED_TRACE(refusal.what);
        // Each request gets new nodes and a new context, because some of them add links, stages or
        // flags that would disturb the next.
        Loose loose;
        ErrorContext errors;
        EXPECT_FALSE(refusal.request(loose, errors));
        // Compares the whole list, so a missing, extra or reordered message fails as well.
        EXPECT_EQ(GetMessages(errors), refusal.messages);
        EXPECT_EQ(loose.value, 5);
    }
}
