/*
 * Holds what the LUT readers share: the file in memory, the walk over its lines and the parsing of
 * numbers. OpenLut loads the whole file; ReadLine then hands out views into that buffer and moves
 * position on, and MakeGrid judges by position whether the rest can hold the cube. The views are
 * good only until the next OpenLut.
 */
#include "colourGlue/Nodes/LutReaderBase.h"

#include <charconv>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <limits>

namespace
{

/// Enough for the largest cube with long numbers.
constexpr uintmax_t largestFile = 256 * 1024 * 1024;

// Three numbers of one digit, two blanks and one line end: 6 bytes.
constexpr size_t shortestEntry = std::string_view("0 0 0\n").size();

} // namespace

bool LutReaderBase::OpenLut(const std::string& path, ColourGlue::ErrorContext& errors)
{
    position = 0;
    std::error_code error;
    const bool isFile = std::filesystem::is_regular_file(path, error); // a named pipe would block
    const uintmax_t length = isFile ? std::filesystem::file_size(path, error) : 0;
    std::ifstream file;
    if (isFile && !error)
        file.open(path, std::ios::binary);
    if (!file.is_open())
        return errors.refuse(*this, "Unable to open filename " + path);
    if (length > largestFile)
        return errors.refuse(*this, "The file is too large for a lut: " + path);
    content.resize(length);
    file.read(content.data(), static_cast<std::streamsize>(length));
    // If fewer bytes arrive than the size promised, the unread rest is cut off and not parsed as
    // zero bytes.
    content.resize(static_cast<size_t>(file.gcount()));
    return true;
}

bool LutReaderBase::ReadLine(std::string_view& line)
{
    if (position >= content.size())
        return false;
    const size_t end = std::min(content.find_first_of("\r\n", position), content.size());
    line = std::string_view(content).substr(position, end - position);
    // Takes "\r\n" as one line end, so no empty line appears between the two: in "ab\r\ncd" end is
    // 2 and the next line starts at 4. After a last line without an end, position lands one past
    // the content.
    position = end + (content.compare(end, 2, "\r\n") == 0 ? 2 : 1);
    return true;
}

bool LutReaderBase::CheckSize(ColourGlue::ErrorContext& errors) const
{
    if (size >= LutGrid::smallest && size <= LutGrid::largest)
        return true;
    return errors.refuse(*this, "A lut has 2 to 129 points on each side, this one " + std::to_string(size));
}

LutGrid LutReaderBase::MakeGrid() const
{
    LutGrid grid{size, {}};
    // Needs a size that CheckSize has passed: 129 points give 2146689 entries, far from
    // overflowing.
    const size_t entries = size * size * size;
    // Without std::min a position one past the end would make the difference wrap to a huge
    // number.
    const size_t rest = content.size() - std::min(position, content.size());
    // A cube of size 2 has 8 entries and needs 48 bytes, so 47 are enough.
    if (rest + 1 >= entries * shortestEntry) // the last line may lack its end
        grid.colours.resize(entries);
    return grid;
}

template <class Number> bool LutNumbers::TakeNumber(Number& number)
{
    const size_t start = text.find_first_not_of(" \t\v\f");
    if (start == std::string_view::npos)
        return false;
    std::string_view digits = text.substr(start);
    // std::from_chars takes no leading plus. "+-1" keeps its plus and so fails.
    if (digits.size() > 1 && digits[0] == '+' && digits[1] != '-')
        digits.remove_prefix(1);
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (error != std::errc())
        return false;
    text = digits.substr(static_cast<size_t>(end - digits.data()));
    return true;
}

bool LutNumbers::Take(float& number)
{
    double exact = 0; // small values that a float holds as 0 are numbers too
    // std::from_chars also reads "inf" and "nan". The negated comparison refuses both, and numbers
    // too large for a float.
    if (!TakeNumber(exact) || !(std::abs(exact) <= std::numeric_limits<float>::max()))
        return false;
    number = static_cast<float>(exact);
    return true;
}

bool LutNumbers::Take(int& number)
{
    return TakeNumber(number);
}
