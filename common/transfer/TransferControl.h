#pragma once

#include "common/transfer/IDataStream.h"
#include "common/transfer/ServerAccess.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

/// A stream as its back-end sees it, on the worker. A back-end only moves bytes; statuses, locks, the cipher
/// of uploads and the log-in are the stream's business.
class TransferControl
{
public:
    struct File {
        unsigned index = 0;
        std::string name;
        std::string path; ///< what is read, perhaps an enciphered copy, or where the download has to end up
        std::string film; ///< of an upload, the user's own file
        std::string remotePath;
    };

    virtual const ServerAccess& Access() const = 0;
    virtual std::vector<File> GetOpenFiles() const = 0; ///< those that have not ended
    /// The keys with which a download is to be enciphered as it arrives, if it is.
    virtual std::optional<EncryptionKeys> GetDownloadKeys() const = 0;

    virtual bool IsPaused() const = 0;
    virtual bool TakePause() = 0; ///< it was paused since this was asked last
    /// Both return false as soon as the transfer is cancelled.
    virtual bool WaitWhilePaused() = 0;
    virtual bool Wait(std::chrono::milliseconds time) = 0;

    /// `result`, or a failure: a film that was rendered again while it went up has arrived half old, half
    /// new.
    virtual TransferResult CheckSource(unsigned file, const TransferResult& result) const = 0;

    virtual void SetStage(DataStreamStatus status) = 0; ///< of all open files
    /// Turns Connecting into Transferring. `total` is 0 while it is not known.
    virtual void SetProgress(unsigned file, uint64_t done, uint64_t total) = 0;
    /// For lists. The files still open when the back-end returns end with its result.
    virtual void EndFile(unsigned file, const TransferResult& result) = 0;
    virtual void SetLocalPath(unsigned file, const std::string& path) = 0; ///< where a download has ended up
    virtual void SetRemotePath(unsigned file, const std::string& path) = 0;
    virtual void SetReceivedSha1(const std::string& hash) = 0;
    /// Before an upload's first byte: what lies at its place stays there until the new file is whole.
    virtual void TellFormerKept() = 0;

    enum class Announce { No, ToPeers };
    /// Makes the change to the worker's account, and on the GUI thread to the shared one.
    virtual void ChangeAccount(const std::function<void(FileTransferAccount&)>& change,
                               Announce announce) = 0;
    virtual void TellPackageReady() = 0;

protected:
    ~TransferControl() = default;
};

/// One attempt. It is called again, with another log-in, after LoginRefused.
using TransferBackEnd = TransferResult (*)(TransferControl&);
