#pragma once

#include <cstdint>
#include <optional>
#include <string>

/// The name of one file of a sequence, taken apart at the number of its frame.
struct NumberedName {
    std::string before;
    std::string after;
    int number = 0;
    int digits = 0; ///< with the zeros in front, and the minus

    std::string MakeName(int frameNumber) const;
};

/// Looks for the number where the user's pattern (a POSIX extended expression) matches the name: at its end,
/// as in "sh0100.1001.exr", else where it does so first. Digits on both sides of the match belong to it.
/// Nothing when there is no match, or no digit in it.
std::optional<NumberedName> FindFrameNumber(const std::string& fileName, const std::string& pattern);

/// The files of an image sequence.
class SequenceFiles
{
public:
    /// It begins with this file. `knownFrames`: how many the others or a session file have told. Somebody
    /// with another pattern may have added it: where the user's own leads to no second file, and other digits
    /// to later ones, these are the number. In a new sequence (0) the user's pattern alone decides.
    SequenceFiles(const std::string& path, const std::string& pattern, int knownFrames);

    explicit operator bool() const { return first.has_value(); } ///< false: its name has no such number
    std::string GetPath(int frame) const;                        ///< also of a file that is missing
    bool Has(int frame) const;
    int64_t GetSize(int frameCount) const; ///< of the first ones together; 0 when one of them is missing

private:
    std::string folder;
    std::optional<NumberedName> first;
};
