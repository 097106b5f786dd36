#pragma once

#include "common/media/NewItem.h"
#include "common/operations/AddMoviesResult.h"

#include <cstddef>
#include <optional>
#include <set>
#include <string>
#include <vector>

class SessionController;
class SessionOperations;

/// One addition of files, and of folders with all below them, to the session. New items get their numbers
/// while it goes on; but each request has the server tell everybody the whole order, so those for a big
/// folder come together. On a worker thread.
class FileAddition
{
public:
    /// `asBatch` announces all new items at once.
    FileAddition(SessionController& controller, const std::vector<std::string>& groups, bool asBatch);

    AddMoviesResult Run(const std::vector<std::string>& paths);

private:
    bool IsStopped() const;
    bool EnterFolder(const std::string& folder);
    void PassFolder(const std::string& folder);
    void VisitFile(const std::string& path);
    void AddMedia(const std::string& path);
    void TakePresentMedia(const std::string& path);
    bool ReadNewMedia(const std::string& path, std::optional<NewItem>& read) const;
    void LeaveOutLaterFrames(const std::string& path);
    int GetSequenceLength(const std::string& path) const;
    void RequestNumbers();

    SessionController& controller;
    SessionOperations& operations;
    const std::vector<std::string> groups;
    const bool asBatch;
    std::set<std::string> named;       ///< what the user has selected
    std::set<std::string> laterFrames; ///< of image sequences that were added
    std::set<MovieIndex> wereMissing;  ///< items without a file here when the adding began
    AddMoviesResult result;
    size_t requested = 0;      ///< so many of the new items
    double lastRequest = -1e9; ///< milliseconds
};
