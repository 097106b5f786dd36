/*
 * Keeps the two ends of a link in step and moves dirtiness and cleaning along it. Marking goes
 * downstream, from an out-plug to its dependants, their nodes and those nodes' out-plugs; cleaning
 * goes upstream through the same chain. An in-plug becomes clean only after its source, which is
 * why ensureDirty may stop at an out-plug that is dirty already.
 */
#include "colourGlue/PlugsAndNodesLib/src/PlugBase.h"

#include "colourGlue/PlugsAndNodesLib/src/ErrorContext.h"
#include "colourGlue/PlugsAndNodesLib/src/NodeBase.h"

#include <algorithm>
#include <iostream>

namespace ColourGlue
{

OutPlugBase::~OutPlugBase()
{
    // The list is taken away first, so nothing that the nodes do when told can alter the one being
    // walked.
    const std::vector<InPlugBase*> told = std::move(dependants);
    for (InPlugBase* plug : told)
        plug->disconnect();
}

bool OutPlugBase::markAsDirty(ErrorContext& errors)
{
    // Set before the dependants are told, so that a path leading back here through ensureDirty
    // ends.
    dirty = true;
    for (size_t i = 0; i < dependants.size(); ++i) { // nodes that are told may change the list
        if (!dependants[i]->markAsDirty(errors))
            return errors.refuse(*this, "unable to mark the dependant as dirty");
    }
    return true;
}

bool OutPlugBase::unDirty(ErrorContext& errors)
{
    if (!parent)
        return errors.refuse(*this, "cant undirty an OutPlug with no parent");
    // The flag is not cleared here: the node does that with clearDirty once its own inputs are
    // clean.
    return !dirty || parent->unDirtyOutPlug(*this, errors);
}

bool OutPlugBase::removeADownstreamPlug(InPlugBase& plug, ErrorContext& errors)
{
    if (std::find(dependants.begin(), dependants.end(), &plug) == dependants.end())
        return errors.refuse(
            *this, "the requested inplugbase to remove is not a part of the outplugbase's dependant list");
    // This clears only the in-plug's end and marks it dirty; the erase below removes the other
    // end.
    plug.disconnect();
    std::erase(dependants, &plug);
    return true;
}

InPlugBase::~InPlugBase()
{
    // Otherwise the source would keep a pointer to a destroyed plug and follow it at its next
    // marking.
    if (source)
        std::erase(source->dependants, this);
}

bool InPlugBase::connect(OutPlugBase* out, ErrorContext& errors)
{
    if (source)
        return errors.refuse(*this,
                             std::string("the ") + words.in +
                                 " already has a connection. disconnect the previous connection before "
                                 "adding this new connection");
    // This also stops a null pointer, which is dereferenced below.
    if (!canConnectTo(out))
        return errors.refuse(*this, std::string("the provided ") + words.out +
                                        " to connect to is of an invalid type");
    source = out;
    out->dependants.push_back(this);
    return markAsDirty(errors) ||
           errors.refuse(*this, std::string("unable to mark the ") + words.in + " as dirty");
}

void InPlugBase::disconnectFromOutPlug()
{
    ErrorContext errors;
    if (source)
        source->removeADownstreamPlug(*this, errors);
}

void InPlugBase::disconnect()
{
    // Cleared before the marking, so that nodes told of the change already find the plug without a
    // source.
    source = nullptr;
    ErrorContext errors;
    if (markAsDirty(errors))
        return;
    std::cerr << "ERROR DURING DISCONNECT " << words.disconnected << "!" << std::endl;
    errors.print(std::cerr);
}

bool InPlugBase::markAsDirty(ErrorContext& errors)
{
    // The flag has to be set before the node is told: NoOpNode::dirtyOutPlug refuses a clean
    // in-plug.
    dirty = true;
    return parent->dirtyOutPlug(*this, errors);
}

bool InPlugBase::unDirty(ErrorContext& errors)
{
    if (!source)
        return errors.refuse(*this, std::string("can't undirty a NULL ") + words.sourceClass);
    if (!source->unDirty(errors))
        return false;
    dirty = false;
    return true;
}

} // namespace ColourGlue
