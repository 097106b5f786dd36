#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"

#include <atomic>
#include <memory>
#include <string>
#include <vector>

class SessionFrame;
class wxCloseEvent;

/// Makes new films of items, with their drawings and colours burnt in. The work runs on a thread of its own,
/// on a copy of the session as it was at the start, and the status text tells how far it is. GUI thread.
class MovieExport
{
public:
    explicit MovieExport(SessionFrame& frame);
    /// Gives up what is running, as the end of the program does (JobQueue::StopAll). No half film stays.
    ~MovieExport();

    /// The session goes off line for it, when the user agrees. Items that are no films are passed over.
    void Start(const std::vector<MovieIndex>& movies);
    bool IsRunning() const { return job != nullptr; }

private:
    struct Film;
    struct Job;
    std::unique_ptr<Job> Prepare(const std::vector<MovieIndex>& movies) const;
    void Work();
    bool GoesOn() const;
    bool Export(const Film& film); ///< false when its drive does not answer
    void OnEnded();
    void OnWindowClosing(wxCloseEvent& event);

    SessionFrame& frame;
    std::unique_ptr<Job> job; ///< belongs to the thread while that runs
    Guarded<std::string> progress;
    PostedCall showProgress;
    PostedCall ended;
    std::atomic<bool> isGivenUp = false;
    JobQueue work{1}; ///< last: its end is awaited before the other members go
};
