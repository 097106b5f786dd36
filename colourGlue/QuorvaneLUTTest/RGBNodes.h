// The corrections with a parameter for each channel.
#pragma once

#include "colourGlue/Nodes/CorrectionNode.h"

/// "addPlug" is added.
struct RGBAddNode : CorrectionNode<TripleRGB> {
    RGBAddNode();
};
/// "gammaPlug" is the exponent.
struct RGBGammaNode : CorrectionNode<TripleRGB> {
    RGBGammaNode();
};
/// "multPlug" is the factor.
struct RGBMultNode : CorrectionNode<TripleRGB> {
    RGBMultNode();
};
