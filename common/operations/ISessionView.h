#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/operations/SessionChange.h"

#include <string>
#include <vector>

class IBusyBox;
class IMoviePlayer;
class ISessionPrompts;

/// The session window as the session knows it. The session tells it what has changed, after it has changed
/// it, and asks it small questions. What is drawn anew then is the window's business. GUI thread only.
///
/// Before the window exists SessionController::GetView gives a NoView, so callers need no test for null.
class ISessionView
{
public:
    virtual ~ISessionView() = default;

    // What has changed
    virtual void OnSessionChange(SessionChange change) = 0;
    /// The drawings of one frame, which may not be the shown one.
    virtual void OnFrameChanged(MovieIndex movie, int frame, bool refreshNotes) = 0;
    virtual void OnMovieRemoved(MovieIndex movie) = 0; ///< while the item still exists

    // The media that it shows
    virtual int GetCurrentFrame() const = 0; ///< 0 without any
    virtual int GetFrameCount() const = 0;   ///< 0 without any
    virtual bool IsMediaOpen() const = 0;
    virtual bool HasSecondaryMedia() const = 0; ///< a linked item is shown beside the current one
    virtual float GetPlaybackSpeed() const = 0; ///< 0: paused, or no media
    virtual bool IsLooping() const = 0;
    virtual void SetLooping(bool looping) = 0;

    /// What stays wrong until somebody does something, such as a configuration of colours that is missing.
    /// Empty when nothing is.
    virtual std::string DescribeTrouble() const = 0;

    // The session
    virtual void FinaliseSessionSetup(const std::string& roomAddress) = 0;
    virtual void OnReviewClosed() = 0;      ///< its creator has closed it
    virtual void OnSessionTerminated() = 0; ///< the room is gone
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
    /// Starts adding them; the group may be empty.
    virtual void AddMovies(const std::vector<std::string>& paths, const std::string& group) = 0;
    virtual void FinishAddingMovies() = 0; ///< returns when those are in the session
    virtual bool OpenSessionFile(const std::string& path) = 0;

    virtual IMoviePlayer& Player() = 0;
    virtual IBusyBox& BusyBox() = 0;
    virtual void SetStatusMessage(const std::string& text, int red, int green, int blue) = 0;
    /// Runs SessionOperations::LocateMoviesInFolder on the window's worker, beside a button to stop it.
    virtual void StartLocateMoviesThread(const std::string& folder, bool showResult) = 0;
    /// Thumbnails made from encrypted media go, and all lists are drawn anew.
    virtual void OnEncryptedMediaWithdrawn() = 0;
};
