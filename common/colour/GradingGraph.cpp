#include "common/colour/GradingGraph.h"

#include "colourGlue/QuorvaneLUTTest/QVCGFacade.h"

namespace
{

/// A correction of a chain, and the value node that its parameter comes from.
struct Step {
    const char* slot; ///< plug of the chain
    const char* node;
    const char* type;
    const char* parameter; ///< plug of the node
    const char* value;
};

// Each chain is applied from the first to the last.

constexpr Step chain3D[] = {
    {"tintPlug", "changeTintNode", "ChangeTintNode", "tintChangeFactor", "changeTintValue"},
    {"invertPlug", "invertColourNode", "InvertColourNode", "invertColourValuePlug", "invertColourValue"},
    {"satPlug", "changeSaturationNode", "ChangeSaturationNode", "saturationChangeFactor",
     "changeSaturationValue"},
    {"lutPlug", "identityNode3D", "IdentityNode", nullptr, nullptr},
    {"greyScalePlug", "greyScaleNode", "GreyScaleNode", "greyScalePlug", "activeChannels"},
};

constexpr Step chain1D[] = {
    {"prelutPlug", "identityNode", "IdentityNode", nullptr, nullptr},
    {"gammaPlug", "changeGammaNode", "ChangeGammaNode", "gammaChangeFactor", "changeGammaValue"},
    {"contrastPlug", "changeContrastNode", "ChangeContrastNode", "contrastChangeFactor",
     "changeContrastValue"},
    {"addPlug", "addNode", "RGBAddNode", "addPlug", "add"},
    {"multPlug", "multNode", "RGBMultNode", "multPlug", "mult"},
    {"brightnessPlug", "changeBrightnessNode", "ChangeBrightnessNode", "brightnessChangeFactor",
     "changeBrightnessValue"},
};

bool CreateValues(QVCGFacade& graph)
{
    return graph.createDoubleValueNode("changeTintValue", 0) &&
           graph.createIntValueNode("invertColourValue", 0) &&
           graph.createDoubleValueNode("changeSaturationValue", 1) &&
           graph.createStringValueNode("lut3DFilename", "") &&
           graph.createIntValueNode("activeChannels", 0) &&
           graph.createDoubleValueNode("changeGammaValue", 1) &&
           graph.createDoubleValueNode("changeContrastValue", 1) &&
           graph.createRGBValueNode("add", 0, 0, 0) && graph.createRGBValueNode("mult", 1, 1, 1) &&
           graph.createDoubleValueNode("changeBrightnessValue", 1) &&
           graph.createRGBValueNode("ll_white", 685, 685, 685) &&
           graph.createRGBValueNode("ll_black", 95, 95, 95) &&
           graph.createRGBValueNode("ll_dgamma", 1.7, 1.7, 1.7) &&
           graph.createRGBValueNode("ll_fgamma", 1.7, 1.7, 1.7);
}

/// What takes the place of an identity node when the grading asks for it.
bool CreateAlternatives(QVCGFacade& graph)
{
    return graph.createNode("IridasLutReaderNode", "lut3DNode") &&
           graph.connect("lut3DNode", "filenamePlug", "lut3DFilename", "valuePlug") &&
           graph.createNode("Lin2LogNode", "lin2logNode") &&
           graph.connect("lin2logNode", "inWhiteRGBPlug", "ll_white", "valuePlug") &&
           graph.connect("lin2logNode", "inBlackRGBPlug", "ll_black", "valuePlug") &&
           graph.connect("lin2logNode", "inDGammaRGBPlug", "ll_dgamma", "valuePlug") &&
           graph.connect("lin2logNode", "inFGammaRGBPlug", "ll_fgamma", "valuePlug");
}

template <size_t length>
bool CreateChain(QVCGFacade& graph, const char* chain, const Step (&steps)[length], const char* transform)
{
    if (!graph.createNode("RGBSequenceNode", chain))
        return false;
    for (const Step& step : steps) {
        if (!graph.createNode(step.type, step.node) ||
            (step.value && !graph.connect(step.node, step.parameter, step.value, "valuePlug")) ||
            !graph.addSequencePlug(chain, step.slot) ||
            !graph.connect(chain, step.slot, step.node, "outRGBFnPlug"))
            return false;
    }
    return graph.connect(transform, "inFnPlug", chain, "outFnPlug");
}

} // namespace

bool BuildGradingGraph(QVCGFacade& graph)
{
    return CreateValues(graph) && CreateAlternatives(graph) &&
           CreateChain(graph, "seqNode3D", chain3D, "threeDTransform") &&
           CreateChain(graph, "seqNode", chain1D, "oneDTransform");
}
