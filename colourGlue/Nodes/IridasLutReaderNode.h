#pragma once

#include "colourGlue/PlugsAndNodesLib/src/FunctionPlugs.h"
#include "colourGlue/PlugsAndNodesLib/src/ValuePlugs.h"

#include <memory>

class IStimToRGB;
class LutReaderBase;

/// Applies a 3-D LUT file, whose name comes through "filenamePlug". The extension tells the format. The file
/// is read once for each name, when somebody next wants a result.
///
/// No user reaches it, nor the readers behind it: the picture is shown without the 3-D table that it is a
/// part of (CGHandler), and LUTs of users come with an OpenColorIO configuration.
class IridasLutReaderNode : public ColourGlue::NodeBase
{
public:
    IridasLutReaderNode();
    ~IridasLutReaderNode() override;

    bool computeFunction(ColourGlue::OutPlugBase& plug, ColourGlue::FunctionDataBase& data,
                         ColourGlue::ErrorContext& errors) override;
    bool getValuePlugData(ColourGlue::OutPlugBase& plug, ColourGlue::ValueDataBase& data,
                          ColourGlue::ErrorContext& errors) override;
    bool unDirtyOutPlug(ColourGlue::OutPlugBase& plug, ColourGlue::ErrorContext& errors) override;
    bool dirtyOutPlug(ColourGlue::InPlugBase& plug, ColourGlue::ErrorContext& errors) override;
    std::string getTypeName() const override { return "IridasLUTReaderNode"; }

private:
    bool loadFile(ColourGlue::ErrorContext& errors);
    bool loadWithReader(LutReaderBase& reader, const std::string& path, ColourGlue::ErrorContext& errors);

    ColourGlue::InPlug<std::string>& filenamePlug;
    ColourGlue::OutPlug<size_t>& resolutionPlug; ///< points on each side of the cube
    ColourGlue::OutFnPlug& outRGBFnPlug;
    std::shared_ptr<const IStimToRGB> evaluator; ///< of the file that was read last
    size_t resolution = 0;
};
