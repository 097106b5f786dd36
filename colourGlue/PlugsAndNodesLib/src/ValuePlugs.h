#pragma once

#include "colourGlue/PlugsAndNodesLib/src/ErrorContext.h"
#include "colourGlue/PlugsAndNodesLib/src/NodeBase.h"
#include "colourGlue/PlugsAndNodesLib/src/PlugBase.h"
#include "colourGlue/PlugsAndNodesLib/src/Triples.h"

namespace ColourGlue
{

/// Where the node that has a value is to put it.
template <class T> struct ValueData : ValueDataBase {
    explicit ValueData(T& value) : value(value) {}
    T& value;
};

/// Gives one value, which its node holds.
template <class T> class OutPlug : public OutPlugBase
{
public:
    explicit OutPlug(NodeBase* parent) : OutPlugBase(parent) {}

    std::string getTypeString() const override { return std::string("OutPlug<") + valueTypeName<T>() + ">"; }
    bool getValue(T& value, ErrorContext& errors)
    {
        ValueData<T> data(value);
        return parent->getValuePlugData(*this, data, errors) ||
               errors.refuse(*this, "getValuePlugData failed in parent node");
    }
};

/// Takes a value from an OutPlug of the same type.
template <class T> class InPlug : public InPlugBase
{
public:
    explicit InPlug(NodeBase& parent) : InPlugBase(parent, valueWords) {}

    std::string getTypeString() const override { return std::string("InPlug<") + valueTypeName<T>() + ">"; }
    bool canConnectTo(const OutPlugBase* out) const override
    {
        return dynamic_cast<const OutPlug<T>*>(out) != nullptr;
    }
    /// Clean the plug first. The value stays as it was when this fails.
    bool getValue(T& value, ErrorContext& errors) const
    {
        if (!getConnectedOutPlug())
            return errors.refuse(*this, "can't use a NULL plug");
        return static_cast<OutPlug<T>*>(getConnectedOutPlug())->getValue(value, errors) ||
               errors.refuse(*this, "Error from outplug->getValue() in InPlug<T>::getValue()");
    }

private:
    static constexpr Words valueWords{"inplug", "outplug", "OutPlug", "OUTPLUG"};
};

} // namespace ColourGlue
