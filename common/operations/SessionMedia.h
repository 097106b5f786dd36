#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/session/ColourSettings.h"

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

class SessionController;
struct AspectRatioModifiers;

/// Questions and changes about the session's items that many windows share. GUI thread, but for the questions
/// about the shown sequence, which any thread may ask.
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

    // -- Questions

    bool HasMedia() const;
    bool HasSecondaryMedia() const; ///< an item is compared with another one
    bool CanWatermarkMovie(MovieIndex movie) const;

    // -- Changes

    /// Out of the session, with their drawings and notes and for everybody.
    void RemoveMovies(const std::vector<MovieIndex>& movies);
    void RemoveMovie(MovieIndex movie) { RemoveMovies({movie}); }
    void UnlinkMoviesLinkedTo(MovieIndex movie);
    /// The record's flag tells whether all items take it over, or none is bound to the others any more.
    void ApplyAspectToAllMovies(const AspectRatioModifiers& modifiers);

    void CopyColourSettings(const ColourSettings& settings) { copiedColours = settings; }
    bool HasCopiedColourSettings() const { return copiedColours.has_value(); }
    void PasteColourSettings();

    void WithdrawEncryptedMedia(); ///< nobody can play it any more on this computer
    void AddDemoFiles();
    void AddDemoMovieShortcut();

    /// Held for the whole of an addition of files, so that two never mix. Never taken on the GUI thread.
    std::mutex addMutex;

private:
    void LeaveCurrentMovie(const std::vector<MovieIndex>& removed);

    SessionController& controller;
    std::optional<ColourSettings> copiedColours;
};
