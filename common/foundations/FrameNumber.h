#pragma once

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

/// The same for the first file of a sequence that somebody else has added, perhaps with another pattern.
/// Where the user's own leads to no second file, and other digits to the last one, these are the number.
std::optional<NumberedName> FindFrameNumberOfSequence(const std::string& path, const std::string& pattern,
                                                      int frameCount);
