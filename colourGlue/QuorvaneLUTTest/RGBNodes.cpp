#include "colourGlue/QuorvaneLUTTest/RGBNodes.h"

#include <algorithm>
#include <cmath>

using ColourGlue::FunctionData;

namespace
{

constexpr CorrectionFamily triples{
    .foreignPlug = "Unknown plug",
    .wrongData = "data was of incompatable type",
    .unreadable = "Unable to obtain % value",
    .foreignOutPlug = nullptr,
    .foreignInPlug = nullptr,
    .notMarked = "unable to dirty outRGBFnPlug",
    .cleanOutPlug = nullptr,
    .cleanInPlug = nullptr,
    .valuePlug = nullptr,
    .readsValueFirst = true,
};

/// Both colours, channel by channel.
template <double (*formula)(double x, double parameter)>
void Combine(const TripleRGB& parameter, const FunctionData& colours)
{
    std::transform(colours.input, colours.input + colours.count, colours.output,
                   [parameter](const TripleRGB& x) {
                       return TripleRGB{formula(x.red, parameter.red), formula(x.green, parameter.green),
                                        formula(x.blue, parameter.blue)};
                   });
}

double Add(double x, double offset)
{
    return x + offset;
}

double Multiply(double x, double factor)
{
    return factor * x;
}

double Power(double x, double exponent)
{
    return std::pow(x, exponent);
}

constexpr Correction<TripleRGB> add{triples, "RGBAddNode", "addPlug", "addPlug", "add", "add", Combine<Add>};
constexpr Correction<TripleRGB> power{triples, "RGBGammaNode", "gammaPlug",   "gammaPlug",
                                      "gamma", "gamma",        Combine<Power>};
constexpr Correction<TripleRGB> mult{triples, "RGBMultNode", "multPlug",       "multPlug",
                                     "mult",  "mult",        Combine<Multiply>};

} // namespace

RGBAddNode::RGBAddNode() : CorrectionNode(add) {}
RGBGammaNode::RGBGammaNode() : CorrectionNode(power) {}
RGBMultNode::RGBMultNode() : CorrectionNode(mult) {}
