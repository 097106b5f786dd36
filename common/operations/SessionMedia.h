#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/session/ColourSettings.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

class SessionController;

/// Questions about the session's items that many windows share. GUI thread, but for those about the shown
/// sequence, which any thread may ask.
class SessionMedia
{
public:
    explicit SessionMedia(SessionController& controller) : controller(controller) {}

    // -- Sequences: items that play several others as one

    bool IsMovieRefFile(MovieIndex movie) const;
    bool IsCurrentMovieRefFile() const;
    /// The item and the frame in it; MovieIndex_Invalid and -1 outside the sequence.
    std::pair<MovieIndex, int> SequenceFrameToMovie(int frame) const;
    int MovieFrameToSequenceFrame(MovieIndex movie, int frame) const; ///< -1 when it is not shown
    std::vector<int> GetSequenceStartFrames() const;                  ///< of the second and later items
    std::vector<MovieIndex> GetSequenceMovieIndexes() const;
    /// The item that is looked at: of a sequence the one under the current frame.
    MovieIndex GetMovieUnderFrame() const;
    /// The item whose file is wanted while nothing is shown: the current one, or the first film of the
    /// current sequence that has none.
    MovieIndex GetMovieToLocate() const;
    /// What the window has open: the current item, of a sequence also its films, and the item that is
    /// compared with it.
    std::vector<MovieIndex> GetOpenMovies() const;

    // -- Questions

    bool HasMedia() const;
    bool IsAwaited() const;         ///< the current item has its file, and is opened in a moment
    bool HasSecondaryMedia() const; ///< an item is compared with another one
    bool CanWatermarkMovie(MovieIndex movie) const;

    // -- The colour settings that the user has copied

    void CopyColourSettings(const ColourSettings& settings) { copiedColours = settings; }
    bool HasCopiedColourSettings() const { return copiedColours.has_value(); }
    void PasteColourSettings();

private:
    SessionController& controller;
    std::optional<ColourSettings> copiedColours;
};
