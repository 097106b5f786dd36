/*
 * Supplies what nodes have in common: lookup of their plugs by index or name, and refusals for the
 * four operations that plugs call. A derived node overrides those that it supports, and a call to
 * one of the others ends here with a record and false.
 */
#include "colourGlue/PlugsAndNodesLib/src/NodeBase.h"

#include "colourGlue/PlugsAndNodesLib/src/ErrorContext.h"

namespace ColourGlue
{

namespace
{

template <class Plug, class Plugs> PlugInfo<Plug> GetInfo(const Plugs& plugs, size_t index)
{
    // Beyond the last plug the result has an empty name and a null plug, so callers can probe an
    // index without checking the count.
    if (index >= plugs.size())
        return {};
    // The name is copied, but the plug remains the node's: the pointer is valid only as long as
    // the node lives.
    return {plugs[index].name, plugs[index].plug.get()};
}

template <class Plug, class Plugs> Plug* Find(const Plugs& plugs, const std::string& name)
{
    // The search goes in order of creation, so the first of two equal names wins. Adding a plug
    // does not check for duplicates; SequenceNode::createPlug does so itself.
    for (const auto& entry : plugs) {
        if (entry.name == name)
            return entry.plug.get();
    }
    return nullptr;
}

} // namespace

bool NodeBase::computeFunction(OutPlugBase&, FunctionDataBase&, ErrorContext& errors)
{
    return errors.refuse(*this, "Unknown function plug");
}

bool NodeBase::getValuePlugData(OutPlugBase&, ValueDataBase&, ErrorContext& errors)
{
    return errors.refuse(*this, "Unknown outplug");
}

bool NodeBase::unDirtyOutPlug(OutPlugBase&, ErrorContext& errors)
{
    return errors.refuse(*this, "unknown OutPlugBase");
}

bool NodeBase::dirtyOutPlug(InPlugBase&, ErrorContext& errors)
{
    return errors.refuse(*this, "unknown InPlugBase");
}

PlugInfo<InPlugBase> NodeBase::getInPlugInfo(size_t index) const
{
    return GetInfo<InPlugBase>(inPlugs, index);
}

PlugInfo<OutPlugBase> NodeBase::getOutPlugInfo(size_t index) const
{
    return GetInfo<OutPlugBase>(outPlugs, index);
}

InPlugBase* NodeBase::findInPlug(const std::string& name) const
{
    return Find<InPlugBase>(inPlugs, name);
}

OutPlugBase* NodeBase::findOutPlug(const std::string& name) const
{
    return Find<OutPlugBase>(outPlugs, name);
}

} // namespace ColourGlue
