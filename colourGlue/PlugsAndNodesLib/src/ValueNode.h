/*
 * A source of the graph: it has no in-plugs, so cleaning its out-plug computes nothing and only
 * clears the flag. setValue stores a new value and sends dirtiness downstream; a reader then
 * cleans the plug and has getValuePlugData copy the value out. Reading while the plug is dirty is
 * refused, although the value is at hand.
 */
#pragma once

#include "colourGlue/PlugsAndNodesLib/src/ValuePlugs.h"

#include <utility>

namespace ColourGlue
{

/// Holds one value, a parameter of the graph, and gives it through its plug "valuePlug".
template <class T> class ValueNode : public NodeBase
{
public:
    explicit ValueNode(T value) : valuePlug(addOutPlug<OutPlug<T>>("valuePlug")), value(std::move(value)) {}

    /// Marks what depends on it as dirty; an equal value changes nothing.
    bool setValue(const T& newValue, ErrorContext& errors)
    {
        // Without this test, setting the same value again would make everything downstream be
        // computed anew.
        if (newValue == value)
            return true;
        value = newValue;
        // Several changes before the next cleaning spread only once, since the plug is still dirty
        // from the first.
        return valuePlug.ensureDirty(errors) || errors.refuse(*this, "unable to dirty outplug");
    }

    bool getValuePlugData(OutPlugBase& plug, ValueDataBase& data, ErrorContext& errors) override
    {
        if (&plug != &valuePlug)
            return errors.refuse(*this, "unknown plug");
        if (valuePlug.isDirty())
            return errors.refuse(*this, "Can't get a value from the dirty plug valuePlug");
        const auto* place = dynamic_cast<ValueData<T>*>(&data);
        // The place must be one for exactly this kind of value; nothing is converted.
        if (!place)
            return errors.refuse(*this, "inavlid plug data");
        place->value = value;
        return true;
    }

    bool unDirtyOutPlug(OutPlugBase& plug, ErrorContext& errors) override
    {
        if (&plug != &valuePlug)
            return errors.refuse(*this, "unknown OutPlugBase");
        if (!valuePlug.isDirty())
            return errors.refuse(*this, "calling unDirtyOutPlug on a clean plug");
        // Nothing stands upstream, so there is nothing to clean first.
        valuePlug.clearDirty();
        return true;
    }

    std::string getTypeName() const override { return "ValueNode"; }

private:
    OutPlug<T>& valuePlug;
    T value;
};

} // namespace ColourGlue
