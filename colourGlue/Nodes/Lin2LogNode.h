#pragma once

#include "colourGlue/PlugsAndNodesLib/src/FunctionPlugs.h"
#include "colourGlue/PlugsAndNodesLib/src/ValuePlugs.h"

#include <array>

/// Turns linear values into logarithmic ones (linToLog). Its four parameters are checked, but the conversion
/// is always the same.
class Lin2LogNode : public ColourGlue::NodeBase
{
public:
    Lin2LogNode();

    bool computeFunction(ColourGlue::OutPlugBase& plug, ColourGlue::FunctionDataBase& data,
                         ColourGlue::ErrorContext& errors) override;
    bool unDirtyOutPlug(ColourGlue::OutPlugBase& plug, ColourGlue::ErrorContext& errors) override;
    bool dirtyOutPlug(ColourGlue::InPlugBase& plug, ColourGlue::ErrorContext& errors) override;
    std::string getTypeName() const override { return "Lin2LogNode"; }

private:
    bool updateInternalValue(size_t parameter, ColourGlue::ErrorContext& errors);

    std::array<ColourGlue::InPlug<TripleRGB>*, 4> inPlugs;
    ColourGlue::OutFnPlug& outRGBFnPlug;
};
