#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Worker.h"

#include <atomic>
#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <vector>

class SessionController;
class SessionFrame;
class StatusBar;
class wxWindow;

/// Adds, locates and removes the session's media for the user, with the questions that belong to it. Files
/// are read on a worker, one task at a time, beside a button to stop it. GUI thread.
class MediaWork
{
public:
    MediaWork(SessionFrame& frame, StatusBar& statusBar);

    // -- On the worker. Nothing is begun while it runs.

    void Add(const std::vector<std::string>& paths, const std::string& group); ///< the group may be empty
    void LocateInFolder(const std::string& folder, bool showResult);
    /// Files dropped on the session window, or on one that lists the session's media. Without a group they
    /// go into the current one.
    void OnDropFiles(const std::vector<std::string>& paths, std::optional<std::string> group = std::nullopt);

    bool IsRunning() const { return isRunning; }
    void Stop();   ///< adding or locating ends at the next file
    void Finish(); ///< returns when it has done all, or the user has stopped it
    void End();    ///< stops it and waits for its end
    void EndWithin(std::chrono::milliseconds limit); ///< the same when the program ends: no longer than that
    bool IsEnding() const { return isEnding; }       ///< one of these two waits

    // -- With questions

    /// Makes the item the current one. Without its file it is looked for first; when the user does not want
    /// that, it is shown as missing.
    void OpenMovie(MovieIndex movie);
    void LocateCurrentMedia();
    void OpenSearchedMovie(MovieIndex movie, bool isFound);
    bool OfferDownload(MovieIndex movie); ///< true when the user declines: its file may be looked for here
    /// Asks about drawings that were not saved, and takes sequences along whose members go.
    void RemoveMovies(std::vector<MovieIndex> movies);

    /// Fetches an item's file. The media manager puts its own way here, which shows the progress.
    std::function<void(MovieIndex)> download;

private:
    struct Drop {
        std::vector<std::string> paths;
        std::string group;
        bool isForGroup; ///< all of it is media then, also the ".xml" that cameras put beside their films
    };
    using Task = std::function<void(SessionController&, const std::atomic<bool>& stop)>;
    void Start(const char* progressText, Task task);
    void TakeDropped(const Drop& drop);
    void LocateDropped(const std::vector<std::string>& paths);
    void OnEnded();

    SessionFrame& frame;
    StatusBar& statusBar;
    bool isRunning = false, isEnding = false;
    std::deque<Drop> dropped;         ///< while others were being read: they have their turn next
    std::function<void()> afterwards; ///< set by a task: what the user is told when it has ended
    unsigned openRequests = 0;        ///< counts the calls of OpenMovie
    PostedCall ended;
    Worker worker;
};

// Ask for what to add, in a dialog over `parent` (MediaCommands.cpp).
void AskAndAddMedia(SessionFrame& frame, wxWindow* parent);  ///< into the current group
void AskAndAddFolder(SessionFrame& frame, wxWindow* parent); ///< into a group of its name
