#pragma once

#include "common/annotations/MovieIndex.h"

#include <string>
#include <vector>

class IBusyBox;
class IMoviePlayer;
class ISessionPrompts;
struct ColourSettings;

/// The session window as the session knows it. The session tells it what has changed, after it has changed
/// it, and asks it small questions. GUI thread only.
///
/// Before the window exists SessionController::GetView gives a NoView, so callers need no test for null.
class ISessionView
{
public:
    virtual ~ISessionView() = default;

    virtual int GetCurrentFrame() const = 0; ///< of the shown media; 0 without any
    virtual bool IsLooping() const = 0;
    virtual void SetLooping(bool looping) = 0;
    virtual void MaskChanged() = 0;
    virtual void OnHandlesChanged() = 0;
    virtual void OnAspectRatioChanged() = 0;
    virtual void Repaint() = 0;
    virtual bool HasSecondaryMedia() const = 0; ///< a linked item is shown beside the current one
    virtual void OnStereoSettingsChanged() = 0;
    /// The settings are stored in the item already.
    virtual void ColourSettingsChanged(MovieIndex movie, const ColourSettings& settings) = 0;
    virtual void SetMovieLutPath(MovieIndex movie, const std::string& path) = 0;
    virtual void OnDrawingsChanged() = 0;
    virtual void OnPlayRangeChanged() = 0;
    virtual void OnGroupsChanged() = 0;
    virtual void OnMovieRemoved(MovieIndex movie) = 0; ///< while the item still exists
    virtual void OnFramesCleared() = 0;
    virtual void OnFrameChanged(MovieIndex movie, int frame, bool refreshNotes) = 0;
    virtual void UpdateNoteThumbnails() = 0;
    virtual void RedrawMovie() = 0; ///< both only while paused: a playing film redraws itself
    virtual void RedrawMovieOverlay() = 0;
    virtual void RequestUserInterfaceUpdate() = 0; ///< soon, and at most once a second

    // What buttons and keys do
    virtual void ApplyVolume() = 0;
    virtual void TogglePlaylistView() = 0;
    virtual void ToggleFullScreen() = 0;
    virtual void CycleTimeDisplay() = 0;

    // The session
    virtual void UpdateParticipants() = 0;
    virtual void FinaliseSessionSetup(const std::string& roomAddress) = 0;
    virtual void OnReviewClosed() = 0;       ///< its creator has closed it
    virtual void OnSessionTerminated() = 0;  ///< the room is gone
    virtual void RefreshSessionStatus() = 0; ///< title, status text and everything else
    /// The start dialog, until the user is in a session, has opened one, or gives up. The name is filled in.
    virtual void RunLoginDialog(const std::string& userName) = 0;
    enum class LoginEnd {
        Connecting,   ///< the dialog comes back when that fails
        SessionOpened ///< from a file
    };
    virtual void EndLoginDialog(LoginEnd reason) = 0;

    // The window
    virtual void ShowSessionWindow() = 0;
    virtual void HideSessionWindow() = 0;
    virtual bool IsWindowShown() const = 0;
    virtual ISessionPrompts& Prompts() = 0; ///< what the session has to ask the user
    virtual bool IsColourGraphAvailable() const = 0;
    virtual float GetPlaybackSpeed() const = 0; ///< 0: paused, or no media
    virtual bool IsMediaOpen() const = 0;
    virtual int GetFrameCount() const = 0; ///< of the shown media; 0 without any
    /// Starts adding them; the group may be empty.
    virtual void AddMovies(const std::vector<std::string>& paths, const std::string& group) = 0;
    virtual void FinishAddingMovies() = 0; ///< returns when those are in the session
    virtual bool OpenSessionFile(const std::string& path) = 0;
    virtual void UpdateUserInterface() = 0; ///< everything, now
    virtual void LayoutMoviePanel() = 0;
    virtual bool WriteReferenceFile(const std::string& path) = 0; ///< what the sequence player reads

    virtual IMoviePlayer& Player() = 0;
    virtual IBusyBox& BusyBox() = 0;
    virtual void SetStatusMessage(const std::string& text, int red, int green, int blue) = 0;
    /// Runs SessionOperations::LocateMoviesInFolder on the window's worker, beside a button to stop it.
    virtual void StartLocateMoviesThread(const std::string& folder, bool showResult) = 0;
    /// Thumbnails made from encrypted media go, and all lists are drawn anew.
    virtual void OnEncryptedMediaWithdrawn() = 0;
};
