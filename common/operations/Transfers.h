#pragma once

#include <memory>
#include <vector>

class IDataStream;
class SessionController;

/// The uploads and downloads of the session's items, all together. GUI thread.
class Transfers
{
public:
    explicit Transfers(SessionController& controller) : controller(controller) {}

    /// Each stream once: downloads by themselves first, then those of the items in play order.
    std::vector<std::shared_ptr<IDataStream>> GetDataStreams(bool unfinishedOnly = false) const;
    int CountActiveTransfers() const; ///< files, not streams
    /// Per cent of the bytes of all transfers since none was running.
    int GetTransferProgress();
    bool IsAsperaTransferInProgress() const;

    // Downloads by themselves: their items join the playlist when they have arrived
    bool IsDownloadStream(const IDataStream* stream) const;
    void PurgeEndedDownloads();

private:
    SessionController& controller;
    std::vector<std::shared_ptr<IDataStream>> seen; ///< since none was running
};
