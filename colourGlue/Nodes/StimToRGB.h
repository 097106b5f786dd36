#pragma once

#include "colourGlue/PlugsAndNodesLib/src/Triples.h"

#include <vector>

/// A colour transform that was read from a file. Any number of threads may use one.
class IStimToRGB
{
public:
    virtual ~IStimToRGB() = default;
    virtual TripleRGB Evaluate(const TripleRGB& colour) const = 0;
};

/// The colours of a cube's points: that of (red, green, blue) stands at (red * size + green) * size + blue,
/// and point i of a side stands for the input i / (size - 1).
struct LutGrid {
    static constexpr size_t smallest = 2;
    static constexpr size_t largest = 129;

    size_t size = 0;
    std::vector<TripleRGB> colours;

    size_t GetIndex(size_t red, size_t green, size_t blue) const
    {
        return (red * size + green) * size + blue;
    }
};

/// Looks colours up in a grid with tricubic interpolation: Catmull-Rom, over points that go on in a straight
/// line beyond the cube. What is linear in the grid is so between its points; inputs are kept within [0, 1].
class StimToRGB3D : public IStimToRGB
{
public:
    explicit StimToRGB3D(const LutGrid& grid); ///< whose size lies within its limits

    TripleRGB Evaluate(const TripleRGB& colour) const override;

private:
    LutGrid padded; ///< the grid with one more layer on each face
};
