#pragma once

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

    bool IsMovieRefFile(int movie) const;
    bool IsCurrentMovieRefFile() const;
    std::pair<int, int> SequenceFrameToMovie(int frame) const; ///< item and frame in it; both -1 for none
    int MovieFrameToSequenceFrame(int movie, int frame) const; ///< -1 when it is not shown
    std::vector<int> GetSequenceStartFrames() const;           ///< of the second and later items
    std::vector<int> GetSequenceMovieIndexes() const;
    /// The item that is looked at: of a sequence the one under the current frame. -1 for none.
    int GetMovieUnderFrame() const;

    // -- Questions

    bool HasMedia() const;
    bool HasSecondaryMedia() const; ///< an item is compared with another one
    bool CanWatermarkMovie(int movie) const;

    // -- Changes

    /// Out of the session, with their drawings and notes and for everybody.
    void RemoveMovies(const std::vector<uint32_t>& movies);
    void RemoveMovie(uint32_t movie) { RemoveMovies({movie}); }
    void UnlinkMoviesLinkedTo(int movie);
    /// The record's flag tells whether all items take it over, or none is bound to the others any more.
    void ApplyAspectToAllMovies(const AspectRatioModifiers& modifiers);

    void CopyColourSettings(const ColourSettings& settings) { copiedColours = settings; }
    bool HasCopiedColourSettings() const { return copiedColours.has_value(); }
    void PasteColourSettings();

    void WithdrawEncryptedMedia(); ///< nobody can play it any more on this computer
    void AddDemoFiles();
    void AddDemoMovieShortcut();
    void RunDuePeriodicUserScripts(); ///< call it once a minute

    /// Held for the whole of an addition of files, so that two never mix. Never taken on the GUI thread.
    std::mutex addMutex;

private:
    void LeaveCurrentMovie(const std::vector<uint32_t>& removed);

    SessionController& controller;
    std::optional<ColourSettings> copiedColours;
};
