#pragma once

#include <cstdint>
#include <cstddef>
#include <utility>
#include <vector>

/// The items that the sequence in the movie window plays one after the other, and which of their frames.
/// Empty while no sequence is shown.
struct SequenceParts {
    struct Part {
        uint32_t movieIndex;
        int frameCount; ///< without the handles
        int inHandle;   ///< frames of the file before the first one played; 0: none
    };
    std::vector<Part> parts;

    /// Item and frame in its file; (-1, -1) outside the sequence.
    std::pair<int, int> SequenceFrameToMovieFrame(int sequenceFrame) const;
    int MovieFrameToSequenceFrame(int movieIndex, int frame) const; ///< -1 when the item is not in it
    std::vector<int> GetStartFrames() const;                        ///< of the second and later parts
    std::vector<int> GetMovieIndexes() const;
    int GetFrameCount() const;
};
