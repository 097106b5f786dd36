/*
 * Carries an evaluation upstream: an in-plug hands the caller's arrays to its source, and that
 * out-plug wraps them in a FunctionData for its node to fill. Each step that fails adds its own
 * record.
 */
#include "colourGlue/PlugsAndNodesLib/src/FunctionPlugs.h"

#include "colourGlue/PlugsAndNodesLib/src/ErrorContext.h"

namespace ColourGlue
{

std::string OutFnPlug::getTypeString() const
{
    return "OutFnPlug<TripleRGB,TripleRGB>";
}

bool OutFnPlug::evaluate(const TripleRGB* input, TripleRGB* output, size_t count, ErrorContext& errors)
{
    FunctionData data(input, output, count);
    return parent->computeFunction(*this, data, errors) ||
           errors.refuse(*this, "computeFunction failed in parent node");
}

std::string InFnPlug::getTypeString() const
{
    return "InFnPlug<TripleRGB,TripleRGB>";
}

bool InFnPlug::canConnectTo(const OutPlugBase* out) const
{
    // The cast gives null for a null pointer too, so neither that nor another kind of plug is
    // accepted.
    return dynamic_cast<const OutFnPlug*>(out) != nullptr;
}

bool InFnPlug::evaluate(const TripleRGB* input, TripleRGB* output, size_t count, ErrorContext& errors) const
{
    if (!getConnectedOutPlug())
        return errors.refuse(*this, "can't use a NULL plug");
    // The static cast holds because connect takes only what canConnectTo has accepted.
    return static_cast<OutFnPlug*>(getConnectedOutPlug())->evaluate(input, output, count, errors) ||
           errors.refuse(*this, "computeFunction failed in parent node");
}

} // namespace ColourGlue
