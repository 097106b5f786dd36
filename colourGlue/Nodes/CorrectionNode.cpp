/*
 * Answers the requests made to a node with one parameter plug and one function plug. A change
 * travels forward through dirtyOutPlug, and cleaning goes back through unDirtyOutPlug to the
 * in-plug. Only when both plugs are clean does computeFunction read the value and transform the
 * colours. The family's texts decide which optional checks are made and what a refusal records.
 */
#include "colourGlue/Nodes/CorrectionNode.h"

using namespace ColourGlue;

namespace
{

/// Refuses with the text, or without a record when there is none.
template <class Node> bool Refuse(const Node& node, const char* text, ErrorContext& errors)
{
    return text && errors.refuse(node, text);
}

std::string PutIn(std::string text, const char* label)
{
    // The text must contain a "%": without one, find gives npos and replace throws.
    return text.replace(text.find('%'), 1, label);
}

} // namespace

template <class Value>
bool CorrectionNode<Value>::computeFunction(OutPlugBase& plug, FunctionDataBase& data, ErrorContext& errors)
{
    const CorrectionFamily& family = correction.family;
    if (&plug != &outRGBFnPlug)
        return errors.refuse(*this, family.foreignPlug);
    if (outRGBFnPlug.isDirty())
        return errors.refuse(*this, "Can't get a value from the dirty plug outRGBFnPlug");
    if (inPlug.isDirty())
        return errors.refuse(*this,
                             std::string("Can't get a value from the dirty plug ") + correction.dirtyLabel);
    const auto* colours = dynamic_cast<FunctionData*>(&data);
    // When the data is wrong and the value unreadable, readsValueFirst decides which of the two is
    // reported. The second test below keeps a null pointer from being passed to apply.
    if (!colours && !family.readsValueFirst)
        return errors.refuse(*this, family.wrongData);
    Value value{};
    if (!inPlug.getValue(value, errors))
        return errors.refuse(*this, PutIn(family.unreadable, correction.valueLabel));
    if (!colours)
        return errors.refuse(*this, family.wrongData);
    correction.apply(value, *colours);
    return true;
}

template <class Value>
bool CorrectionNode<Value>::getValuePlugData(OutPlugBase&, ValueDataBase&, ErrorContext& errors)
{
    return Refuse(*this, correction.family.valuePlug, errors);
}

template <class Value> bool CorrectionNode<Value>::unDirtyOutPlug(OutPlugBase& plug, ErrorContext& errors)
{
    if (&plug != &outRGBFnPlug)
        return Refuse(*this, correction.family.foreignOutPlug, errors);
    if (!outRGBFnPlug.isDirty() && correction.family.cleanOutPlug)
        return errors.refuse(*this, correction.family.cleanOutPlug);
    // The in-plug is cleaned first, so a failure leaves outRGBFnPlug dirty and computeFunction
    // still refuses.
    if (!inPlug.unDirtyIfDirty(errors))
        return errors.refuse(*this, std::string("unable to clean ") + correction.cleanLabel + " plug");
    outRGBFnPlug.clearDirty();
    return true;
}

template <class Value> bool CorrectionNode<Value>::dirtyOutPlug(InPlugBase& plug, ErrorContext& errors)
{
    if (&plug != &inPlug)
        return Refuse(*this, correction.family.foreignInPlug, errors);
    if (!inPlug.isDirty() && correction.family.cleanInPlug)
        return errors.refuse(*this, correction.family.cleanInPlug);
    return outRGBFnPlug.ensureDirty(errors) || errors.refuse(*this, correction.family.notMarked);
}

// The member templates are defined here, so a further value type needs a line here and one beside
// the extern declarations in the header.
template class CorrectionNode<int>;
template class CorrectionNode<double>;
template class CorrectionNode<TripleRGB>;
