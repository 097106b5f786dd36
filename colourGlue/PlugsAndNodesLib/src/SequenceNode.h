#pragma once

#include "colourGlue/PlugsAndNodesLib/src/FunctionPlugs.h"

namespace ColourGlue
{

/// Applies the functions that are linked to its in-plugs one after another, in the order in which the plugs
/// were created. Without any, colours pass unchanged.
class SequenceNode : public NodeBase
{
public:
    SequenceNode();

    bool createPlug(const std::string& name, ErrorContext& errors); ///< refused for a name that it has

    bool computeFunction(OutPlugBase& plug, FunctionDataBase& data, ErrorContext& errors) override;
    bool getValuePlugData(OutPlugBase& plug, ValueDataBase& data, ErrorContext& errors) override;
    bool unDirtyOutPlug(OutPlugBase& plug, ErrorContext& errors) override;
    bool dirtyOutPlug(InPlugBase& plug, ErrorContext& errors) override;
    std::string getTypeName() const override { return "SequenceNode<T>"; }

private:
    OutFnPlug& outFnPlug;
};

} // namespace ColourGlue
