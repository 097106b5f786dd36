/*
 * Checks what an ErrorContext prints at each verbosity and what a record says about its origin.
 * Print feeds ready-made records to a new context, while the last test lets a real node refuse a
 * request and looks at the record it leaves.
 */
#include "colourGlue/PlugsAndNodesLib/src/ErrorContext.h"
#include "colourGlue/PlugsAndNodesLib/src/ValueNode.h"

#include <gtest/gtest.h>

#include <sstream>

using namespace ColourGlue;

namespace
{

std::string Print(ErrorContext::Verbosity verbosity, const std::vector<ErrorRecord>& records)
{
    ErrorContext errors(verbosity);
    for (const ErrorRecord& record : records)
        errors.addError(record);
    std::ostringstream text;
    errors.print(text);
    return text.str();
}

} // namespace

TEST(ErrorContext, PrintsAsMuchAsItWasMadeFor)
{
    const int object = 0;
    std::ostringstream address;
    // The text of a pointer depends on the platform, so the expected one is made by a stream as
    // well.
    address << static_cast<const void*>(&object);
    // The second record has a type without a name, which must print as Unknown.
    const std::vector<ErrorRecord> records{
        {"unable to dirty outplug", ErrorRecord::Error, "Nodes.cpp", 12, "Node::setValue", &object, "Node"},
        {"odd", 3, "Nodes.cpp", 13, "Node::setValue", &object, "Node"},
    };

    EXPECT_EQ(Print(ErrorContext::silent, records), "");
    EXPECT_EQ(Print(ErrorContext::brief, records),
              "0 : [Error] unable to dirty outplug\n1 : [Unknown] odd\n");
    EXPECT_EQ(Print(ErrorContext::full, {records[0]}),
              "0 : [Error] unable to dirty outplug\nNodes.cpp:12:Assertion\n    fn  Node::setValue\n"
              "    memory = " +
                  address.str() + "\n    className = Node\n");
    EXPECT_EQ(Print(ErrorContext::silent, {}), "");
    // Having no errors is worth a line, except to a silent context.
    EXPECT_EQ(Print(ErrorContext::brief, {}), "No errors.\n");
}

TEST(ErrorContext, RecordsTellWhereAndOnWhat)
{
    ValueNode<int> node(1);
    OutPlugBase& plug = *node.findOutPlug("valuePlug");
    ErrorContext errors;
    int value = 0;
    ValueData<int> place(value);
    // The new plug is still dirty, so the node refuses. The assertion ends the test if no record
    // can be expected below.
    ASSERT_FALSE(node.getValuePlugData(plug, place, errors));

    const ErrorRecord& record = errors.getErrors().at(0);
    EXPECT_EQ(record.fn, "ColourGlue::ValueNode<int>::getValuePlugData");
    EXPECT_EQ(record.className, "ColourGlue::ValueNode<int>");
    EXPECT_EQ(record.memory, &node);
    EXPECT_TRUE(record.file.ends_with("ValueNode.h"));
}
