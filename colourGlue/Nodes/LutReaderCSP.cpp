/*
 * Reads a .csp file into three curves and a cube and joins them in one evaluator. ReadHeader
 * checks the opening lines, skips metadata and builds a curve for each channel; ReadBody reads the
 * cube and moves the curves out of the reader into a CurvesAndCube. A colour goes through the
 * curves first, and their results are the place to look up in the cube.
 */
#include "colourGlue/Nodes/LutReaderCSP.h"

#include <algorithm>

namespace
{

class CurvesAndCube : public IStimToRGB
{
public:
    CurvesAndCube(std::array<LutCurve, 3> curves, const LutGrid& grid) : curves(std::move(curves)), cube(grid)
    {
    }
    TripleRGB Evaluate(const TripleRGB& colour) const override
    {
        return cube.Evaluate({curves[0].Evaluate(colour.red), curves[1].Evaluate(colour.green),
                              curves[2].Evaluate(colour.blue)});
    }

private:
    const std::array<LutCurve, 3> curves;
    const StimToRGB3D cube;
};

std::string_view Trim(std::string_view line)
{
    const char* const blanks = " \t\v\f";
    line.remove_prefix(std::min(line.find_first_not_of(blanks), line.size()));
    // On a blank line npos + 1 wraps to 0, which gives an empty view.
    return line.substr(0, line.find_last_not_of(blanks) + 1);
}

} // namespace

// -- The curve

LutCurve::LutCurve(std::vector<float> inputPoints, std::vector<float> outputPoints)
    : inputs(std::move(inputPoints)), outputs(std::move(outputPoints)), slopes(inputs.size())
{
    // Divides by the distance of two inputs, so they must differ. ReadCurve makes sure of that.
    const auto getSlope = [this](size_t from, size_t to) {
        return (double(outputs[to]) - outputs[from]) / (double(inputs[to]) - inputs[from]);
    };
    const size_t last = inputs.size() - 1;
    // An inner point gets the slope of the chord between its two neighbours.
    for (size_t i = 1; i < last; ++i)
        slopes[i] = getSlope(i - 1, i + 1);
    // The outer pieces are parabolas, or one straight line.
    slopes[0] = last == 1 ? getSlope(0, 1) : 2 * getSlope(0, 1) - slopes[1];
    // With the points (0, 0), (1, 1) and (3, 2) the inner slope is 2/3, the first 2 * 1 - 2/3 =
    // 4/3 and the last 2 * 1/2 - 2/3 = 1/3.
    slopes[last] = last == 1 ? getSlope(0, 1) : 2 * getSlope(last - 1, last) - slopes[last - 1];
}

double LutCurve::Evaluate(double x) const
{
    // The negation brings NaN in here as well, and it is handed on. Otherwise it would reach the
    // search below.
    if (!(x > inputs.front()))
        return x != x ? x : outputs.front();
    if (x >= inputs.back())
        return outputs.back();
    // x lies strictly between the ends here, so next is at least 1 and at most the last index.
    const size_t next = std::upper_bound(inputs.begin(), inputs.end(), x) - inputs.begin();
    const size_t piece = next - 1;
    const double width = double(inputs[next]) - inputs[piece];
    const double rise = double(outputs[next]) - outputs[piece];
    const double t = (x - inputs[piece]) / width;
    const double start = slopes[piece] * width, end = slopes[next] * width;
    // A cubic Hermite piece. t = 0 gives the left output; at t = 1 start and end cancel out and
    // leave rise, which gives the right one. Neighbouring pieces share the slope at their common
    // point, so the curve has no kink.
    return outputs[piece] + t * (start + t * (3 * rise - 2 * start - end + t * (start + end - 2 * rise)));
}

// -- The file

bool LutReaderCSP::GetNextLine(std::string_view& line)
{
    while (ReadLine(line)) {
        line = Trim(line);
        if (!line.empty())
            return true;
    }
    return false;
}

bool LutReaderCSP::ReadNumbers(std::vector<float>& numbers)
{
    std::string_view line;
    if (!GetNextLine(line))
        return false;
    LutNumbers source(line);
    // Stops without an error at the first word that is no number. ReadCurve notices when too few
    // have come.
    for (float number = 0; source.Take(number);)
        numbers.push_back(number);
    return true;
}

bool LutReaderCSP::ReadCurve(LutCurve& curve)
{
    std::string_view line;
    int count = 0;
    std::vector<float> inputs, outputs;
    // The operands run from left to right, which is the order in the file: the count, the line of
    // inputs, the line of outputs.
    if (!GetNextLine(line) || !LutNumbers(line).Take(count) || count < 2 || !ReadNumbers(inputs) ||
        !ReadNumbers(outputs))
        return false;
    const auto points = static_cast<size_t>(count);
    // No memory is asked for by count before this test, so a huge count in a short file just fails
    // here.
    if (inputs.size() < points || outputs.size() < points)
        return false;
    // Numbers beyond the count are dropped, which gives both lists the one length that LutCurve
    // needs.
    inputs.resize(points);
    outputs.resize(points);
    // Finds a neighbour that is equal or smaller, so 0 0.5 0.5 1 is refused too. Equal inputs
    // would make a slope divide by 0.
    if (std::adjacent_find(inputs.begin(), inputs.end(), std::greater_equal<>()) != inputs.end())
        return false;
    curve = LutCurve(std::move(inputs), std::move(outputs));
    return true;
}

bool LutReaderCSP::ReadHeader(ColourGlue::ErrorContext& errors)
{
    std::string_view line;
    // ReadLine does not skip blank lines, so the mark has to stand in the very first line.
    if (!ReadLine(line) || Trim(line) != "CSPLUTV100")
        return errors.refuse(*this, "Wrong lut header");
    if (!GetNextLine(line) || line != "3D")
        return errors.refuse(*this, "Second line is not 3D");
    const size_t before = position;
    if (GetNextLine(line) && line == "BEGIN METADATA") {
        while (line != "END METADATA" && GetNextLine(line)) {
        }
    } else {
        // Metadata may be absent. The line just taken then belongs to the red curve and has to be
        // read again.
        position = before;
    }
    const char* const names[] = {"red", "green", "blue"};
    for (size_t i = 0; i < curves.size(); ++i) {
        if (!ReadCurve(curves[i]))
            return errors.refuse(*this, std::string("Unable to get the ") + names[i] + " prelut");
    }
    return true;
}

bool LutReaderCSP::ReadBody(ColourGlue::ErrorContext& errors)
{
    const char* const unreadable = "Unable to read the 3D Cube";
    std::string_view line;
    int sides[3] = {};
    if (!GetNextLine(line))
        return errors.refuse(*this, unreadable);
    LutNumbers numbers(line);
    for (int& side : sides) {
        // The first side is compared with itself, the others with it: 17 17 16 is refused.
        if (!numbers.Take(side) || side < 2 || side != sides[0])
            return errors.refuse(*this, unreadable);
    }
    size = static_cast<size_t>(sides[0]);
    if (!CheckSize(errors))
        return false;
    LutGrid grid = MakeGrid();
    if (grid.colours.empty())
        return errors.refuse(*this, unreadable);
    for (size_t i = 0; i < grid.colours.size(); ++i) {
        float red = 0, green = 0, blue = 0;
        if (!GetNextLine(line))
            return errors.refuse(*this, unreadable);
        LutNumbers entry(line);
        if (!entry.Take(red) || !entry.Take(green) || !entry.Take(blue))
            return errors.refuse(*this, unreadable);
        // Red varies fastest in the file, but blue does in the grid. With size 2, entry 1 is the
        // point (1, 0, 0) and goes to index 4.
        grid.colours[grid.GetIndex(i % size, i / size % size, i / size / size)] = {red, green, blue};
    }
    // More text after the last entry means that the stated size does not fit the file.
    if (GetNextLine(line))
        return errors.refuse(*this, unreadable);
    evaluator = std::make_shared<CurvesAndCube>(std::move(curves), grid);
    return true;
}
