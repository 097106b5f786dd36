/*
 * Describes seven corrections as constant tables that pair names and message labels with a
 * function over an array of colours. A node's constructor hands its table to CorrectionNode, which
 * keeps a reference, reads the parameter and calls the function; that runs a formula through
 * ForEachColour or ForEachChannel. The tables have static storage and so outlive the nodes, and
 * their lambdas capture nothing, as the plain function pointer in Correction requires.
 */
#include "colourGlue/Nodes/CorrectionNodes.h"

#include "colourGlue/Nodes/ColourFormulas.h"

#include <algorithm>
#include <cmath>

using ColourGlue::FunctionData;

namespace
{

// Has a text for each check, so its nodes also refuse to clean an out-plug that is already clean.
constexpr CorrectionFamily factors{
    .foreignPlug = "unknown plug",
    .wrongData = "invalid plug data",
    .unreadable = "Failed to obtain value from % plug",
    .foreignOutPlug = "unknown OutPlugBase",
    .foreignInPlug = "unknown InPlugBase",
    .notMarked = "unable to mark outRGBFnPlug as dirty",
    .cleanOutPlug = "calling unDirtyOutPlug on a clean plug",
    .cleanInPlug = "unable to call dirtyOutPlug for a clean inplug",
    .valuePlug = "Unknown outplug",
    .readsValueFirst = false,
};

// The null texts change behaviour: cleaning a clean out-plug is allowed, and a foreign in-plug or
// a request for a value is refused without a record.
constexpr CorrectionFamily greyScale{
    .foreignPlug = "Unknown plug",
    .wrongData = "data was of incompatable type",
    .unreadable = "Failed to obtain value from % plug",
    .foreignOutPlug = "unknown OutPlugBase",
    .foreignInPlug = nullptr,
    .notMarked = "unable to mark outRGBFnPlug as dirty",
    .cleanOutPlug = nullptr,
    .cleanInPlug = "unable to call dirtyOutPlug for a clean inplug",
    .valuePlug = nullptr,
    .readsValueFirst = false,
};

template <class Formula> void ForEachColour(const FunctionData& colours, Formula formula)
{
    // Input and output may be the same array, since each colour is read before its result is
    // written; a count of 0 writes nothing.
    std::transform(colours.input, colours.input + colours.count, colours.output, formula);
}

template <class Formula> void ForEachChannel(const FunctionData& colours, Formula formula)
{
    ForEachColour(colours, [formula](const TripleRGB& colour) {
        return TripleRGB{formula(colour.red), formula(colour.green), formula(colour.blue)};
    });
}

void Saturate(const double& factor, const FunctionData& colours)
{
    ForEachColour(colours, [factor](const TripleRGB& colour) {
        HsvColour hsv = rgbToHsvDegrees(colour);
        // The value is kept, so the largest channel stays as it is: factor 0.5 turns (1, 0.5, 0.5)
        // into (1, 0.75, 0.75). Nothing is clamped, and factor 3 gives (1, -0.5, -0.5).
        hsv.saturation *= factor;
        return hsvDegreesToRgb(hsv);
    });
}

void Invert(const int& inverted, const FunctionData& colours)
{
    ForEachChannel(colours, [inverted](double x) -> double {
        const auto rounded = static_cast<float>(x);
        // Numbers other than 1 leave the colours as they are, apart from the rounding to single
        // precision.
        return inverted == 1 ? 1 - rounded : rounded;
    });
}

/// In a single grey of single precision; the weights are of that precision too.
void ShowChannels(const int& channels, const FunctionData& colours)
{
    ForEachColour(colours, [channels](const TripleRGB& colour) -> TripleRGB {
        const auto [red, green, blue] = colour;
        const auto mix = [](double first, double second, double third) -> TripleRGB {
            // The weights add up to about 1, so three equal arguments come back as that channel.
            // The sum is formed in double precision and rounded once.
            const auto grey = static_cast<float>(first * 0.587f + second * 0.299f + third * 0.114f);
            return {grey, grey, grey};
        };
        switch (channels) {
        case 1:
            return mix(red, red, red);
        case 2:
            return mix(green, green, green);
        case 3:
            return mix(blue, blue, blue);
        case 4:
            // Green goes first because the first weight is the largest: pure green gives 0.587 and
            // pure red 0.299.
            return mix(green, red, blue);
        default:
            // Numbers not listed above keep the three channels apart, rounded to single precision.
            return {static_cast<float>(red), static_cast<float>(green), static_cast<float>(blue)};
        }
    });
}

// node, plug, and the labels for: plug dirty, value unreadable, plug not cleaned

constexpr Correction<double> brightness{
    factors,
    "ChangeBrightnessNode",
    "brightnessChangeFactor",
    "brightnessChangeFactor",
    "brightnessChangeFactor",
    "brightnessChangeFactor",
    [](const double& factor, const FunctionData& colours) {
        ForEachChannel(colours, [factor](double x) { return factor * x; });
    },
};
// The plug is called contrastChangeFactor, but an unreadable value is reported as
// contrastChangeValue.
constexpr Correction<double> contrast{
    factors,
    "ChangeContrastNode",
    "contrastChangeFactor",
    "contrastChangeFactor",
    "contrastChangeValue",
    "contrastChangeFactor",
    [](const double& exponent, const FunctionData& colours) {
        ForEachChannel(colours, [exponent](double x) { return contrastCurve(x, exponent); });
    },
};
constexpr Correction<double> power{
    factors,
    "ChangeGammaNode",
    "gammaChangeFactor",
    "gammaChangeFactor",
    "gammaValue",
    "gammaChangeFactor",
    [](const double& exponent, const FunctionData& colours) {
        // Exponent 2 takes 0.5 to 0.25; a negative channel with a fractional exponent gives NaN.
        ForEachChannel(colours, [exponent](double x) { return std::pow(x, exponent); });
    },
};
constexpr Correction<double> saturation{
    factors,
    "ChangeSaturationNode",
    "saturationChangeFactor",
    "saturationChangeFactor",
    "saturationChangeValue",
    "saturationChangeFactor",
    Saturate,
};
constexpr Correction<double> tint{
    factors,
    "ChangeTintNode",
    "tintChangeFactor",
    "tintChangeFactor",
    "tintChangeValue",
    "tintChangeFactor",
    [](const double& halfTurns, const FunctionData& colours) {
        // Built once for each array, so sine and cosine are not worked out again for each colour.
        ForEachColour(colours, TintRotation(halfTurns));
    },
};
constexpr Correction<int> invert{
    factors,        "InvertColourNode",        "invertColourValuePlug",
    "invertColour", "invertColourChangeValue", "invertColour",
    Invert,
};
// The plug is created as greyScalePlug, while the messages call it applyPlug or activeChannels.
constexpr Correction<int> channels{
    greyScale, "GreyScaleNode", "greyScalePlug", "applyPlug", "applyPlug", "activeChannels", ShowChannels,
};

} // namespace

ChangeBrightnessNode::ChangeBrightnessNode() : CorrectionNode(brightness) {}
ChangeContrastNode::ChangeContrastNode() : CorrectionNode(contrast) {}
ChangeGammaNode::ChangeGammaNode() : CorrectionNode(power) {}
ChangeSaturationNode::ChangeSaturationNode() : CorrectionNode(saturation) {}
ChangeTintNode::ChangeTintNode() : CorrectionNode(tint) {}
InvertColourNode::InvertColourNode() : CorrectionNode(invert) {}
GreyScaleNode::GreyScaleNode() : CorrectionNode(channels) {}
