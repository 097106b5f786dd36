/*
 * Runs colours through the functions linked to its in-plugs, each taking the result of the one
 * before. createPlug adds the stages, unDirtyOutPlug cleans them all and then the out-plug, and
 * only after that does computeFunction agree to run. A change at any stage makes the single
 * out-plug dirty.
 */
#include "colourGlue/PlugsAndNodesLib/src/SequenceNode.h"

#include "colourGlue/PlugsAndNodesLib/src/ErrorContext.h"

#include <algorithm>

namespace ColourGlue
{

SequenceNode::SequenceNode() : outFnPlug(addOutPlug<OutFnPlug>("outFnPlug")) {}

bool SequenceNode::createPlug(const std::string& name, ErrorContext& errors)
{
    if (findInPlug(name))
        return errors.refuse(*this, "a plug of name " + name + " already exists in this sequence node");
    addInPlug<InFnPlug>(name);
    // A new stage changes the result, so everything downstream is marked. The plug starts dirty
    // and without a source, and the node cannot be cleaned until it is linked.
    return outFnPlug.markAsDirty(errors);
}

bool SequenceNode::computeFunction(OutPlugBase& plug, FunctionDataBase& data, ErrorContext& errors)
{
    if (&plug != &outFnPlug)
        return errors.refuse(*this, "unknown plug");
    if (outFnPlug.isDirty())
        return errors.refuse(*this, "Can't get a value from the dirty plug outFnPlug");
    // All stages are checked before any is run, so a dirty one costs no computation.
    for (size_t i = 0; i < getNumInPlugs(); ++i) {
        const PlugInfo<InPlugBase> stage = getInPlugInfo(i);
        if (stage.plug->isDirty())
            return errors.refuse(*this, "Can't get a value from the dirty " + stage.name + " plug");
    }
    const auto* colours = dynamic_cast<FunctionData*>(&data);
    if (!colours)
        return errors.refuse(*this, "inavlid plug data");

    // Working on copies lets the caller pass one array as both input and output, and leaves the
    // output untouched when a stage fails.
    std::vector<TripleRGB> current(colours->input, colours->input + colours->count);
    std::vector<TripleRGB> next(colours->count);
    for (size_t i = 0; i < getNumInPlugs(); ++i) {
        const PlugInfo<InPlugBase> stage = getInPlugInfo(i);
        const auto& function = static_cast<const InFnPlug&>(*stage.plug);
        if (!function.evaluate(current.data(), next.data(), colours->count, errors))
            return errors.refuse(*this, "Evaluate failed on " + stage.name + " plug");
        // The result becomes the next stage's input. With stages f and g, current holds f(x) after
        // the first round and g(f(x)) after the second; with none it is still the copied input.
        current.swap(next);
    }
    std::copy(current.begin(), current.end(), colours->output);
    return true;
}

bool SequenceNode::getValuePlugData(OutPlugBase&, ValueDataBase&, ErrorContext& errors)
{
    return errors.refuse(*this, "No value plugs in a SequenceNode");
}

bool SequenceNode::unDirtyOutPlug(OutPlugBase&, ErrorContext& errors)
{
    for (size_t i = 0; i < getNumInPlugs(); ++i) {
        // A failure leaves the stages before it clean and the out-plug dirty, so a later attempt
        // skips those that are done.
        if (!getInPlugInfo(i).plug->unDirtyIfDirty(errors))
            return errors.refuse(*this, "Unable to clean plug");
    }
    outFnPlug.clearDirty();
    return true;
}

bool SequenceNode::dirtyOutPlug(InPlugBase&, ErrorContext& errors)
{
    // When the out-plug is dirty already, what stands downstream was marked before and the spread
    // ends here.
    return outFnPlug.ensureDirty(errors) || errors.refuse(*this, "unable to dirty plug");
}

} // namespace ColourGlue
