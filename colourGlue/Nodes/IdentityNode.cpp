/*
 * Hands colours on unchanged through a single output plug that depends on no input. The plug has
 * to be cleaned by unDirtyOutPlug first, since computeFunction refuses to work while it is dirty.
 */
#include "colourGlue/Nodes/IdentityNode.h"

#include "colourGlue/PlugsAndNodesLib/src/ErrorContext.h"

#include <algorithm>

using namespace ColourGlue;

IdentityNode::IdentityNode() : outRGBFnPlug(addOutPlug<OutFnPlug>("outRGBFnPlug")) {}

bool IdentityNode::computeFunction(OutPlugBase& plug, FunctionDataBase& data, ErrorContext& errors)
{
    if (&plug != &outRGBFnPlug)
        return errors.refuse(*this, "Unknown plug");
    if (outRGBFnPlug.isDirty())
        return errors.refuse(*this, "Can't get a value from the dirty plug outRGBFnPlug");
    const auto* colours = dynamic_cast<FunctionData*>(&data);
    if (!colours)
        return errors.refuse(*this, "data was of incompatable type");
    // Input and output may be the same array. There is nothing to do then, and std::copy does not
    // allow a destination that begins inside its source.
    if (colours->input != colours->output)
        std::copy(colours->input, colours->input + colours->count, colours->output);
    return true;
}

bool IdentityNode::getValuePlugData(OutPlugBase&, ValueDataBase&, ErrorContext&)
{
    return false;
}

bool IdentityNode::unDirtyOutPlug(OutPlugBase& plug, ErrorContext&)
{
    if (&plug != &outRGBFnPlug)
        return false;
    outRGBFnPlug.clearDirty();
    return true;
}

bool IdentityNode::dirtyOutPlug(InPlugBase&, ErrorContext&)
{
    return false;
}
