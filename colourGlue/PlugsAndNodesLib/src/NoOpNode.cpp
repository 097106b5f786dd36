/*
 * Joins one in-plug to one out-plug without touching the colours. Evaluation goes from the
 * out-plug through computeFunction to whatever is linked upstream, cleaning takes the same
 * direction, and dirtiness goes the other way. The out-plug has to be cleaned before
 * computeFunction is called.
 */
#include "colourGlue/PlugsAndNodesLib/src/NoOpNode.h"

#include "colourGlue/PlugsAndNodesLib/src/ErrorContext.h"

using namespace ColourGlue;

// The base class owns both plugs on the heap, so these references stay valit when its lists grow.
NoOpNode::NoOpNode()
    : inFnPlug(addInPlug<InFnPlug>("inFnPlug")), outFnPlug(addOutPlug<OutFnPlug>("outFnPlug"))
{
}

bool NoOpNode::computeFunction(OutPlugBase& plug, FunctionDataBase& data, ErrorContext& errors)
{
    if (&plug != &outFnPlug)
        return errors.refuse(*this, "unknown plug");
    if (inFnPlug.isDirty())
        return errors.refuse(*this, "Can't get a value from the dirty plug inFnPlug");
    if (outFnPlug.isDirty())
        return errors.refuse(*this, "Can't get a value from the dirty plug outFnPlug");
    const auto* colours = dynamic_cast<FunctionData*>(&data);
    // The cast gives null when the caller brought something other than arrays of colours.
    if (!colours)
        return errors.refuse(*this, "inavlid plug data");
    return inFnPlug.evaluate(colours->input, colours->output, colours->count, errors) ||
           errors.refuse(*this,
                         "unable to evaluate inFnPlug in NoOpNode to push out same values that come in");
}

bool NoOpNode::unDirtyOutPlug(OutPlugBase& plug, ErrorContext& errors)
{
    if (&plug != &outFnPlug)
        return errors.refuse(*this, "unknown OutPlugBase");
    if (!outFnPlug.isDirty())
        return errors.refuse(*this, "calling unDirtyOutPlug on a clean plug");
    // The in-plug comes first: if it cannot be cleaned, for instance because nothing is linked to
    // it, the out-plug stays dirty.
    if (!inFnPlug.unDirtyIfDirty(errors))
        return errors.refuse(*this, "unable to clean inFnPlug");
    outFnPlug.clearDirty();
    return true;
}

bool NoOpNode::dirtyOutPlug(InPlugBase& plug, ErrorContext& errors)
{
    if (&plug != &inFnPlug)
        return errors.refuse(*this, "unknown InPlugBase");
    // The in-plug sets its own flag before it tells the node, so a clean one here means a call out
    // of turn.
    if (!inFnPlug.isDirty())
        return errors.refuse(*this, "unable to call dirtyOutPlug for a clean inplug");
    return outFnPlug.ensureDirty(errors) || errors.refuse(*this, "unable to mark outFnPlug as dirty");
}
