// The arithmetic of the colour corrections, one colour at a time.
#pragma once

#include "colourGlue/PlugsAndNodesLib/src/Triples.h"

/// An S through (0.5, 0.5), the steeper the larger the exponent; 1 changes nothing. Values outside [0, 1] may
/// come out as no number above 1 and are unchanged below 0.
double contrastCurve(double x, double exponent);

/// Hue in degrees from 0, saturation, value. Black has the hue -1, other greys have none.
struct HsvColour {
    double hue, saturation, value;
};
HsvColour rgbToHsvDegrees(const TripleRGB& colour);
TripleRGB hsvDegreesToRgb(const HsvColour& colour);

/// Turns colours about the grey axis, in single precision, and keeps them within [0, 255].
class TintRotation
{
public:
    explicit TintRotation(double halfTurns);
    TripleRGB operator()(const TripleRGB& colour) const;

private:
    float diagonalRed, diagonal, up, down;
};

/// Linear light as a printing density of 10 bits, from 0 to 1: 95 is black and 685 white.
double linToLog(double x);
