#pragma once

#include "common/annotations/MovieIndex.h"

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

/// The items that a sequence plays one after the other, and which of their frames.
struct SequenceParts {
    struct Part {
        MovieIndex movieIndex;
        int frameCount; ///< without the handles
        int inHandle;   ///< frames of the file before the first one played; 0: none
    };
    std::vector<Part> parts;

    /// Item and frame in its file; (MovieIndex_Invalid, -1) outside the sequence.
    std::pair<MovieIndex, int> SequenceFrameToMovieFrame(int sequenceFrame) const;
    int MovieFrameToSequenceFrame(MovieIndex movieIndex, int frame) const; ///< -1 when the item is not in it
    /// After films were trimmed, moved, removed or exchanged for new versions: what had this number `before`,
    /// or the nearest that is left.
    int FindFrameAgain(const SequenceParts& before, int frame) const;
    std::vector<int> GetStartFrames() const; ///< of the second and later parts
    int GetLastFrame() const;                ///< -1 when there are no parts
    std::vector<MovieIndex> GetMovieIndexes() const;
};
