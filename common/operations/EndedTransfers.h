#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class IDataStream;
class SessionController;
class SessionState;
struct AddMoviesResult;
struct MovieListEntry;

/// What follows when media has come from a server or is there for the others. GUI thread.
class EndedTransfers
{
public:
    explicit EndedTransfers(SessionController& controller);

    /// A stream has reported: a finished upload is announced, a finished download becomes the item's file.
    void OnDataStreamStatusChanged(const std::shared_ptr<IDataStream>& stream);

private:
    void FinishUpload(const MovieListEntry& item, const std::shared_ptr<IDataStream>& stream);
    void FinishNewDownload(const MovieListEntry& item);
    void FinishDownload(MovieListEntry item, const std::shared_ptr<IDataStream>& stream);
    void TakeDownload(const MovieListEntry& item, bool isNewContent);
    bool RemoveIfDuplicate(MovieListEntry& item);
    void ShowInTurn(std::function<void()> box);
    void TellNotAdded(const AddMoviesResult& result);
    void TellDuplicates();

    SessionController& controller;
    SessionState& state;
    std::deque<std::function<void()>> boxes;                         ///< the first one is open
    std::vector<std::string> presentFiles, refusedFiles, duplicates; ///< of downloads, not told yet
};
