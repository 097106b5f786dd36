// The corrections of the grading, one node each, with the plug that takes their parameter. The three that
// work on each channel for itself are in colourGlue/QuorvaneLUTTest/RGBNodes.h.
#pragma once

#include "colourGlue/Nodes/CorrectionNode.h"

/// "brightnessChangeFactor" multiplies every channel.
struct ChangeBrightnessNode : CorrectionNode<double> {
    ChangeBrightnessNode();
};
/// "contrastChangeFactor" is the exponent of contrastCurve.
struct ChangeContrastNode : CorrectionNode<double> {
    ChangeContrastNode();
};
/// "gammaChangeFactor" is the exponent of every channel.
struct ChangeGammaNode : CorrectionNode<double> {
    ChangeGammaNode();
};
/// "saturationChangeFactor": 0 leaves the grey of the largest channel.
struct ChangeSaturationNode : CorrectionNode<double> {
    ChangeSaturationNode();
};
/// "tintChangeFactor" turns the hue, in half turns.
struct ChangeTintNode : CorrectionNode<double> {
    ChangeTintNode();
};
/// "invertColourValuePlug": 1 inverts.
struct InvertColourNode : CorrectionNode<int> {
    InvertColourNode();
};
/// "greyScalePlug": 1, 2, 3 show red, green, blue alone, 4 the luminance, all as grey.
struct GreyScaleNode : CorrectionNode<int> {
    GreyScaleNode();
};
