#include "colourGlue/Nodes/StimToRGB.h"

#include <array>

namespace
{

/// The four points of one axis that an input lies between, and their shares.
struct Place {
    size_t first = 0;
    std::array<double, 4> weights;
};

Place Locate(double x, size_t size)
{
    Place place;
    double t = 0;
    if (x >= 1) {
        place.first = size - 2;
        t = 1;
    } else if (x > 0) { // else also what is no number
        const double position = x * static_cast<double>(size - 1);
        place.first = static_cast<size_t>(position);
        t = position - static_cast<double>(place.first);
    }
    const double u = 1 - t;
    place.weights = {-0.5 * t * u * u, (1 + t - 1.5 * t * t) * u, (1 + u - 1.5 * u * u) * t,
                     -0.5 * t * t * u};
    return place;
}

void Add(TripleRGB& sum, const TripleRGB& colour, double share)
{
    sum.red += colour.red * share;
    sum.green += colour.green * share;
    sum.blue += colour.blue * share;
}

/// The point beyond `last`, in a straight line from the one before it.
TripleRGB Continue(const TripleRGB& last, const TripleRGB& before)
{
    return {2 * last.red - before.red, 2 * last.green - before.green, 2 * last.blue - before.blue};
}

/// Fills both ends of one line of the padded grid.
void Extrapolate(LutGrid& padded, size_t start, size_t step)
{
    const auto point = [&](size_t i) -> TripleRGB& { return padded.colours[start + i * step]; };
    const size_t last = padded.size - 1;
    point(0) = Continue(point(1), point(2));
    point(last) = Continue(point(last - 1), point(last - 2));
}

} // namespace

StimToRGB3D::StimToRGB3D(const LutGrid& grid)
{
    const size_t size = grid.size;
    padded.size = size + 2;
    padded.colours.resize(padded.size * padded.size * padded.size);
    for (size_t red = 0; red < size; ++red) {
        for (size_t green = 0; green < size; ++green) {
            for (size_t blue = 0; blue < size; ++blue)
                padded.colours[padded.GetIndex(red + 1, green + 1, blue + 1)] =
                    grid.colours[grid.GetIndex(red, green, blue)];
        }
    }
    // Each axis runs over the layers that those before it have added, and so fills the edges and corners.
    const size_t redStep = padded.GetIndex(1, 0, 0), greenStep = padded.GetIndex(0, 1, 0);
    for (size_t i = 1; i <= size; ++i) {
        for (size_t j = 1; j <= size; ++j)
            Extrapolate(padded, padded.GetIndex(0, i, j), redStep);
    }
    for (size_t i = 0; i < padded.size; ++i) {
        for (size_t j = 1; j <= size; ++j)
            Extrapolate(padded, padded.GetIndex(i, 0, j), greenStep);
    }
    for (size_t i = 0; i < padded.size; ++i) {
        for (size_t j = 0; j < padded.size; ++j)
            Extrapolate(padded, padded.GetIndex(i, j, 0), 1);
    }
}

TripleRGB StimToRGB3D::Evaluate(const TripleRGB& colour) const
{
    const size_t size = padded.size - 2;
    const Place red = Locate(colour.red, size), green = Locate(colour.green, size),
                blue = Locate(colour.blue, size);
    TripleRGB sum;
    for (size_t i = 0; i < 4; ++i) {
        for (size_t j = 0; j < 4; ++j) {
            const double share = red.weights[i] * green.weights[j];
            const size_t start = padded.GetIndex(red.first + i, green.first + j, blue.first);
            for (size_t k = 0; k < 4; ++k)
                Add(sum, padded.colours[start + k], share * blue.weights[k]);
        }
    }
    return sum;
}
