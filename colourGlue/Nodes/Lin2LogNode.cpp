/*
 * Offers linToLog, applied to each channel by itself, as a colour function behind four colour
 * parameters. Each parameter is an input plug described by one row of a table, and the row's index
 * is also its index in inPlugs. A changed parameter dirties the output through dirtyOutPlug.
 * unDirtyOutPlug cleans and checks the parameters before it clears the output, and computeFunction
 * refuses until the output and the inputs are clean.
 */
#include "colourGlue/Nodes/Lin2LogNode.h"

#include "colourGlue/Nodes/ColourFormulas.h"

#include <algorithm>
#include <sstream>

using namespace ColourGlue;

namespace
{

// One input plug: the name it is registered under, the word used for it in messages, and the
// limits that each channel of its value must keep.
struct Parameter {
    const char* plugName;
    const char* label;
    double minimum;
    double maximum;
};

// The inPlugs array in the header has room for four, so another row here needs a larger array
// there. The gammas start above 0, which refuses a gamma of 0.
constexpr std::array<Parameter, 4> parameters{{
    {"inWhiteRGBPlug", "white", 0, 1023},
    {"inBlackRGBPlug", "black", 0, 1023},
    {"inDGammaRGBPlug", "dGamma", 0.001, 10},
    {"inFGammaRGBPlug", "fGamma", 0.001, 10},
}};

} // namespace

Lin2LogNode::Lin2LogNode() : outRGBFnPlug(addOutPlug<OutFnPlug>("outRGBFnPlug"))
{
    // The addresses are kept because dirtyOutPlug recognises a plug by its identity, not by its
    // name.
    for (size_t i = 0; i < parameters.size(); ++i)
        inPlugs[i] = &addInPlug<InPlug<TripleRGB>>(parameters[i].plugName);
}

bool Lin2LogNode::computeFunction(OutPlugBase& plug, FunctionDataBase& data, ErrorContext& errors)
{
    if (&plug != &outRGBFnPlug)
        return errors.refuse(*this, "unknown plug");
    if (outRGBFnPlug.isDirty())
        return errors.refuse(*this, "Can't get a value from the dirty plug outRGBFnPlug");
    for (size_t i = 0; i < parameters.size(); ++i) {
        if (inPlugs[i]->isDirty())
            return errors.refuse(*this, std::string("Can't get a value from the dirty plug ") +
                                            parameters[i].plugName);
    }
    const auto* colours = dynamic_cast<FunctionData*>(&data);
    if (!colours)
        return errors.refuse(*this, "invalid plug data");
    std::transform(colours->input, colours->input + colours->count, colours->output, [](const TripleRGB& x) {
        return TripleRGB{linToLog(x.red), linToLog(x.green), linToLog(x.blue)};
    });
    return true;
}

bool Lin2LogNode::dirtyOutPlug(InPlugBase& plug, ErrorContext& errors)
{
    if (std::find(inPlugs.begin(), inPlugs.end(), &plug) == inPlugs.end())
        return errors.refuse(*this, "unknown InPlugBase");
    if (!plug.isDirty())
        return errors.refuse(*this, "unable to call dirtyOutPlug for a clean inplug");
    return outRGBFnPlug.ensureDirty(errors) || errors.refuse(*this, "unable to mark outRGBFnPlug as dirty");
}

bool Lin2LogNode::unDirtyOutPlug(OutPlugBase& plug, ErrorContext& errors)
{
    if (&plug != &outRGBFnPlug)
        return errors.refuse(*this, "unknown OutPlugBase");
    if (!outRGBFnPlug.isDirty())
        return errors.refuse(*this, "calling unDirtyOutPlug on a clean plug");
    // Stops at the first parameter that fails. The output then stays dirty, so computeFunction
    // goes on refusing.
    for (size_t i = 0; i < parameters.size(); ++i) {
        if (!updateInternalValue(i, errors))
            return errors.refuse(*this, std::string("Failed updating ") + parameters[i].label);
    }
    outRGBFnPlug.clearDirty();
    return true;
}

// Cleans one input, fetches its value and checks it. The value is not kept in the node.
bool Lin2LogNode::updateInternalValue(size_t index, ErrorContext& errors)
{
    const auto& [plugName, label, minimum, maximum] = parameters[index];
    if (!inPlugs[index]->unDirtyIfDirty(errors))
        return errors.refuse(*this, std::string("unable to clean ") + plugName);
    TripleRGB value;
    if (!inPlugs[index]->getValue(value, errors))
        return errors.refuse(*this, std::string("unable to get value from ") + plugName);
    for (const double channel : {value.red, value.green, value.blue}) {
        // The limits themselves pass: a white of 1023 is accepted and one of 1023.5 refused. The
        // message names the first channel value that fails.
        if (!(channel < minimum || channel > maximum))
            continue;
        std::ostringstream message;
        message << label << " value..." << channel << "...is out of acceptable range of (" << minimum
                << " <-> " << maximum << ")";
        return errors.refuse(*this, message.str());
    }
    return true;
}
