#pragma once

#include "colourGlue/Nodes/StimToRGB.h"
#include "colourGlue/PlugsAndNodesLib/src/ErrorContext.h"

#include <memory>
#include <string>
#include <string_view>

/// Reads one 3-D LUT file, whatever it holds: the result is a table or an error. The three steps are called
/// in this order, each only when the one before has succeeded. Only IridasLutReaderNode uses the readers,
/// which no user reaches.
class LutReaderBase
{
public:
    virtual ~LutReaderBase() = default;

    bool OpenLut(const std::string& path, ColourGlue::ErrorContext& errors);
    virtual bool ReadHeader(ColourGlue::ErrorContext& errors) = 0;
    virtual bool ReadBody(ColourGlue::ErrorContext& errors) = 0;

    size_t GetSize() const { return size; } ///< points on each side of the cube
    const std::shared_ptr<const IStimToRGB>& GetEvaluator() const { return evaluator; }

protected:
    bool ReadLine(std::string_view& line); ///< whatever it holds; false at the end
    bool CheckSize(ColourGlue::ErrorContext& errors) const;
    /// Room for the cube. Empty when the rest of the file is too short for it, so that a few bytes cannot ask
    /// for much memory.
    LutGrid MakeGrid() const;

    size_t size = 0;
    size_t position = 0; ///< of the next line in the file
    std::shared_ptr<const IStimToRGB> evaluator;

private:
    std::string content;
};

/// The numbers at the beginning of a text, one after another, whatever the locale.
class LutNumbers
{
public:
    explicit LutNumbers(std::string_view text) : text(text) {}
    bool Take(float& number);
    bool Take(int& number); ///< ends before a point

private:
    template <class Number> bool TakeNumber(Number& number);
    std::string_view text;
};
