#pragma once

#include "colourGlue/PlugsAndNodesLib/src/FunctionPlugs.h"

/// Passes on the function that is linked to "inFnPlug": the fixed end of a chain whose inside is relinked.
class NoOpNode : public ColourGlue::NodeBase
{
public:
    NoOpNode();

    ColourGlue::OutFnPlug& getOutFnPlug() { return outFnPlug; }

    bool computeFunction(ColourGlue::OutPlugBase& plug, ColourGlue::FunctionDataBase& data,
                         ColourGlue::ErrorContext& errors) override;
    bool unDirtyOutPlug(ColourGlue::OutPlugBase& plug, ColourGlue::ErrorContext& errors) override;
    bool dirtyOutPlug(ColourGlue::InPlugBase& plug, ColourGlue::ErrorContext& errors) override;
    std::string getTypeName() const override { return "NoOpNode"; }

private:
    ColourGlue::InFnPlug& inFnPlug;
    ColourGlue::OutFnPlug& outFnPlug;
};
