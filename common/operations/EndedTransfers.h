#pragma once

#include "common/foundations/JobQueue.h"

#include <deque>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

class IDataStream;
class SessionController;
class SessionState;
struct AddMovieOptions;
struct AddMoviesResult;
struct MovieListEntry;
struct NewItem;

/// What follows when media has come from a server or is there for the others. GUI thread.
class EndedTransfers
{
public:
    explicit EndedTransfers(SessionController& controller);

    /// A stream has reported: a finished upload is announced, a finished download becomes the item's file.
    void OnDataStreamStatusChanged(const std::shared_ptr<IDataStream>& stream);

private:
    void FinishUpload(const MovieListEntry& item, const std::shared_ptr<IDataStream>& stream);
    void ReadSoon(const MovieListEntry& item, const std::function<NewItem()>& read,
                  const std::function<void(const NewItem&)>& take);
    void DeleteRefused(const std::string& path);
    void ReadNewDownload(const MovieListEntry& item);
    void FinishNewDownload(const NewItem& film, const AddMovieOptions& options,
                           std::vector<std::string> groups);
    void ReadDownload(const MovieListEntry& item);
    void FinishDownload(MovieListEntry item, const NewItem& film);
    void TakeDifferentContent(MovieListEntry item);
    void TakeDownload(const MovieListEntry& item, bool isNewContent);
    void TakeReplacement(MovieListEntry item);
    void TellWhereItIs(const MovieListEntry& item);
    bool RemoveIfDuplicate(const MovieListEntry& item);
    void ShowInTurn(std::function<void()> box);
    void TellNotAdded(const AddMoviesResult& result);
    void TellDuplicates();

    SessionController& controller;
    SessionState& state;
    std::deque<std::function<void()>> boxes;                         ///< the first one is open
    std::vector<std::string> presentFiles, refusedFiles, duplicates; ///< of downloads, not told yet
    std::set<std::string> arriving; ///< the paths of those that are being read or compared
    JobQueue reading{1};            ///< ends first
};
