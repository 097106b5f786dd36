#pragma once

#include "colourGlue/Nodes/LutReaderBase.h"

#include <array>
#include <vector>

/// A smooth curve through points whose inputs increase. Beyond its ends it goes on level.
class LutCurve
{
public:
    LutCurve() = default;
    LutCurve(std::vector<float> inputs, std::vector<float> outputs); ///< as many, at least 2
    double Evaluate(double x) const;

private:
    std::vector<float> inputs;
    std::vector<float> outputs;
    std::vector<double> slopes; ///< at each point
};

/// .csp: a curve for each channel, and a cube behind them in which red varies fastest.
class LutReaderCSP : public LutReaderBase
{
public:
    bool ReadHeader(ColourGlue::ErrorContext& errors) override;
    bool ReadBody(ColourGlue::ErrorContext& errors) override;

private:
    bool GetNextLine(std::string_view& line); ///< that is not blank, without the blanks around it
    bool ReadCurve(LutCurve& curve);
    bool ReadNumbers(std::vector<float>& numbers);

    std::array<LutCurve, 3> curves;
};
