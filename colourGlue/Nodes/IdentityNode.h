#pragma once

#include "colourGlue/PlugsAndNodesLib/src/FunctionPlugs.h"

/// Leaves colours as they are: what stands in the place of a correction that is not wanted.
class IdentityNode : public ColourGlue::NodeBase
{
public:
    IdentityNode();

    bool computeFunction(ColourGlue::OutPlugBase& plug, ColourGlue::FunctionDataBase& data,
                         ColourGlue::ErrorContext& errors) override;
    bool getValuePlugData(ColourGlue::OutPlugBase& plug, ColourGlue::ValueDataBase& data,
                          ColourGlue::ErrorContext& errors) override;
    bool unDirtyOutPlug(ColourGlue::OutPlugBase& plug, ColourGlue::ErrorContext& errors) override;
    bool dirtyOutPlug(ColourGlue::InPlugBase& plug, ColourGlue::ErrorContext& errors) override;
    std::string getTypeName() const override { return "IdentityNode"; }

private:
    ColourGlue::OutFnPlug& outRGBFnPlug;
};
