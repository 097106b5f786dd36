/*
 * Reads several plain-text LUT formats with one shared walk, to which each format adds the steps
 * that differ. ReadHeader hands lines to ReadHeaderLine until one is accepted and the line after
 * it parses as an entry. ReadBody then takes one entry from each line, puts it in grid order, lets
 * Normalise scale the values and builds the evaluator. ReadHeaderLine has to set size on the way,
 * since CheckSize and MakeGrid depend on it.
 */
#include "colourGlue/Nodes/TextLutReaders.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace
{

/// The part of the range that lies below the value. 0 is 0 whatever the range.
double GetShare(double value, float low, float high)
{
    const auto number = static_cast<float>(value);
    // The number is held within the range first: from 0 to 1023, both 1023 and 2000 give 1. When
    // low equals high this is 0 / 0, and ReadBody refuses the NaN.
    return number == 0 ? 0 : (std::max(low, std::min(high, number)) - low) / (high - low);
}

void NormaliseAll(LutGrid& grid, float low, float high)
{
    for (TripleRGB& colour : grid.colours)
        colour = {GetShare(colour.red, low, high), GetShare(colour.green, low, high),
                  GetShare(colour.blue, low, high)};
}

/// The highest number of the fewest bits that hold the value, and of a power of two the one below it: files
/// may count to 1023 or to 1024.
int BitDepthMax(int value)
{
    // Values below 1 are handed back, as a negative one would become a huge unsigned number. 1023
    // and 1024 both give 1023, 1025 gives 2047, and 1 gives 0.
    return value < 1 ? value : static_cast<int>(std::bit_ceil(static_cast<unsigned>(value)) - 1);
}

// Counts up to the first word that is no number, so a line of text counts 0. As int, "0.5 1"
// counts 1, because ".5" is left over and does not parse.
template <class Number> int CountNumbers(std::string_view line)
{
    LutNumbers numbers(line);
    int count = 0;
    for (Number number{}; numbers.Take(number);)
        ++count;
    return count;
}

/// Cuts the first word off the line.
std::string_view TakeWord(std::string_view& line)
{
    line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
    const std::string_view word = line.substr(0, line.find_first_of(" \t"));
    line.remove_prefix(word.size());
    return word;
}

/// What follows the first word. 0 without a positive number.
int GetNumberAfterWord(std::string_view line)
{
    TakeWord(line);
    int number = 0;
    return LutNumbers(line).Take(number) ? std::max(number, 0) : 0;
}

// A point in the first or second number makes the next one fail, since Take leaves the point in
// front of it.
bool TakeWholeNumbers(LutNumbers numbers, std::array<float, 3>& entry)
{
    for (float& channel : entry) {
        int number = 0;
        if (!numbers.Take(number))
            return false;
        channel = static_cast<float>(number);
    }
    return true;
}

} // namespace

// -- The shared walk

bool TextLutReader::GetNextLine(std::string_view& line)
{
    while (ReadLine(line)) {
        // Only a # in the first column marks a comment. A line of blanks is not skipped, and it
        // fails as an entry.
        if (!line.empty() && line[0] != '#')
            return true;
    }
    return false;
}

bool TextLutReader::PeekNextLine(std::string_view& line)
{
    const size_t before = position;
    const bool found = GetNextLine(line);
    // Only the position goes back. The view in line stays good, as the content does not change.
    position = before;
    return found;
}

bool TextLutReader::IsNextLineData()
{
    std::string_view line;
    Entry entry;
    return PeekNextLine(line) && ReadEntry(line, entry);
}

bool TextLutReader::ReadEntry(std::string_view line, Entry& entry) const
{
    LutNumbers numbers(line);
    return numbers.Take(entry[0]) && numbers.Take(entry[1]) && numbers.Take(entry[2]);
}

bool TextLutReader::ReadHeader(ColourGlue::ErrorContext& errors)
{
    std::string_view line;
    while (GetNextLine(line)) {
        // ReadHeaderLine comes first because it gathers the size, whatever the next line is. The
        // look ahead leaves the first entry for ReadBody.
        if (ReadHeaderLine(line) && IsNextLineData())
            return CheckSize(errors);
    }
    return false;
}

bool TextLutReader::ReadBody(ColourGlue::ErrorContext& errors)
{
    LutGrid grid = MakeGrid();
    const char* const missing = "Unable to obtain entry from lut ";
    if (grid.colours.empty())
        return errors.refuse(*this, missing);
    for (size_t i = 0; i < grid.colours.size(); ++i) {
        std::string_view line;
        Entry entry;
        if (!GetNextLine(line) || !ReadEntry(line, entry))
            return errors.refuse(*this, missing);
        const size_t inner = i % size, middle = i / size % size, outer = i / size / size;
        // With size 2 and red fastest, entry 1 has inner 1 and goes to index 4. Otherwise the file
        // is taken to be in the grid's own order, with blue fastest.
        const size_t index = fastest == Fastest::red ? grid.GetIndex(inner, middle, outer) : i;
        grid.colours[index] = {entry[0], entry[1], entry[2]};
    }
    Normalise(grid);
    // A NaN or an infinity in one channel carries over to the sum, so one test covers all three.
    const bool isSound = std::all_of(grid.colours.begin(), grid.colours.end(), [](const TripleRGB& colour) {
        return std::isfinite(colour.red + colour.green + colour.blue);
    });
    if (!isSound)
        return errors.refuse(*this, "The range of the lut is empty");
    evaluator = std::make_shared<StimToRGB3D>(grid);
    return true;
}

// -- The formats

bool LutReaderIridas::ReadHeaderLine(std::string_view line)
{
    const std::string_view keyword = TakeWord(line);
    LutNumbers numbers(line);
    if (keyword == "LUT_3D_SIZE") {
        int number = 0;
        // A missing or negative number becomes 0, which CheckSize refuses.
        size = numbers.Take(number) ? std::max(number, 0) : 0;
    }
    if (keyword == "DOMAIN_MIN" || keyword == "DOMAIN_MAX") {
        // Take leaves a channel alone when it fails, so limits that a short line lacks keep their
        // values.
        for (float& channel : keyword == "DOMAIN_MIN" ? domainMinimum : domainMaximum)
            numbers.Take(channel);
    }
    // Any line may be the last of the header; whether the next one parses as an entry decides.
    return true;
}

void LutReaderIridas::Normalise(LutGrid& grid) const
{
    const Entry &low = domainMinimum, &high = domainMaximum;
    for (TripleRGB& colour : grid.colours)
        colour = {GetShare(colour.red, low[0], high[0]), GetShare(colour.green, low[1], high[1]),
                  GetShare(colour.blue, low[2], high[2])};
}

bool LutReaderAutoDesk3DL::ReadHeaderLine(std::string_view line)
{
    // The list of inputs that may follow looks like an entry, so these lines must not end the
    // header.
    if (line.starts_with("3DMESH") || line.starts_with("Mesh"))
        return false;
    size += CountNumbers<int>(line); // the line lists the inputs of the cube's points
    return true;
}

bool LutReaderAutoDesk3DL::ReadEntry(std::string_view line, Entry& entry) const
{
    return TakeWholeNumbers(LutNumbers(line), entry);
}

void LutReaderAutoDesk3DL::Normalise(LutGrid& grid) const
{
    // Both start at 0, so the range includes 0. Values from 64 to 940 are scaled from 0 to 1023,
    // not from 64.
    double lowest = 0, highest = 0;
    for (const TripleRGB& colour : grid.colours) {
        lowest = std::min({lowest, colour.red, colour.green, colour.blue});
        highest = std::max({highest, colour.red, colour.green, colour.blue});
    }
    NormaliseAll(grid, static_cast<float>(lowest),
                 static_cast<float>(BitDepthMax(static_cast<int>(highest))));
}

bool LutReaderLustre::ReadHeaderLine(std::string_view line)
{
    if (line.starts_with("3DMESH"))
        return false;
    if (!line.starts_with("Mesh"))
        return true;
    const int bits = GetNumberAfterWord(line);
    // A 5 after the word gives 33 points. The bound keeps the shift small, and CheckSize refuses
    // the 0.
    size = bits < 16 ? (size_t(1) << bits) + 1 : 0;
    // The inputs of the cube's points usually follow. With 3 points that line looks like an entry.
    std::string_view next;
    // Left in place, the list would pass for the first entry. It is taken only when it has exactly
    // size numbers.
    if (size != 3 && PeekNextLine(next) && CountNumbers<int>(next) == static_cast<int>(size))
        GetNextLine(next);
    return true;
}

bool LutReaderScratch3DL::ReadHeaderLine(std::string_view line)
{
    // Counts fractions as well: 0 0.5 1 adds 3, where the whole-number reader would count 1.
    size += CountNumbers<float>(line);
    return true;
}

bool LutReaderMGA::ReadHeaderLine(std::string_view line)
{
    if (line.starts_with("in")) {
        // The line gives the number of entries, which is the cube of size: 4913 gives 17. Adding
        // 0.5 rounds, as a root slightly below 17 would otherwise be cut to 16.
        size = static_cast<size_t>(std::cbrt(GetNumberAfterWord(line)) + 0.5);
        // Does not end the header, so another line has to be accepted before the entries can
        // begin.
        return false;
    }
    if (line.starts_with("out")) {
        highest = GetNumberAfterWord(line);
        return false;
    }
    return true;
}

bool LutReaderMGA::ReadEntry(std::string_view line, Entry& entry) const
{
    LutNumbers numbers(line);
    int index = 0;
    // The index in front of an entry must be there, but it is not compared with the entry's place.
    return numbers.Take(index) && TakeWholeNumbers(numbers, entry);
}

void LutReaderMGA::Normalise(LutGrid& grid) const
{
    // If highest is 0, each value but 0 becomes NaN, and ReadBody refuses the file.
    NormaliseAll(grid, 0, static_cast<float>(highest));
}
