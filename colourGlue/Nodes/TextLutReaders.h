// The LUT formats that list the colours of the cube's points, one a line. They differ in their header lines,
// in what an entry looks like, in the order of the entries and in the range of their numbers.
#pragma once

#include "colourGlue/Nodes/LutReaderBase.h"

#include <array>

/// The walk that they share. Empty lines and those that begin with "#" are skipped everywhere.
class TextLutReader : public LutReaderBase
{
public:
    bool ReadHeader(ColourGlue::ErrorContext& errors) override;
    bool ReadBody(ColourGlue::ErrorContext& errors) override;

protected:
    using Entry = std::array<float, 3>;
    enum class Fastest { red, blue }; ///< the index that changes from one entry to the next

    explicit TextLutReader(Fastest fastest = Fastest::blue) : fastest(fastest) {}

    /// Takes from a header line what it tells. False when the entries cannot begin with the next line.
    virtual bool ReadHeaderLine(std::string_view line) = 0;
    virtual bool ReadEntry(std::string_view line, Entry& entry) const;
    virtual void Normalise(LutGrid&) const {} ///< brings the numbers of the file to [0, 1]

    bool GetNextLine(std::string_view& line);
    bool PeekNextLine(std::string_view& line);

private:
    bool IsNextLineData();
    const Fastest fastest;
};

/// .cube and .itx
class LutReaderIridas : public TextLutReader
{
public:
    LutReaderIridas() : TextLutReader(Fastest::red) {}

private:
    bool ReadHeaderLine(std::string_view line) override;
    void Normalise(LutGrid& grid) const override;

    Entry domainMinimum{0, 0, 0};
    Entry domainMaximum{1, 1, 1};
};

/// .3dl with whole numbers, whose largest one tells their range
class LutReaderAutoDesk3DL : public TextLutReader
{
protected:
    bool ReadHeaderLine(std::string_view line) override;
    bool ReadEntry(std::string_view line, Entry& entry) const override;
    void Normalise(LutGrid& grid) const override;
};

/// .lut: the same with the size in a line of its own
class LutReaderLustre : public LutReaderAutoDesk3DL
{
private:
    bool ReadHeaderLine(std::string_view line) override;
};

/// .3dl with fractions
class LutReaderScratch3DL : public TextLutReader
{
private:
    bool ReadHeaderLine(std::string_view line) override;
};

/// .mga, whose entries begin with a running number
class LutReaderMGA : public TextLutReader
{
private:
    bool ReadHeaderLine(std::string_view line) override;
    bool ReadEntry(std::string_view line, Entry& entry) const override;
    void Normalise(LutGrid& grid) const override;

    int highest = 65535;
};
