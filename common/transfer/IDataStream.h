#pragma once

#include <cstdint>
#include <memory>
#include <string>

class FileTransferAccount;

enum class DataStreamStatus {
    Encrypting = 0, ///< an upload is enciphered into a temporary copy
    Connecting = 1,
    Authorizing = 2, ///< the user is asked for a log-in
    Transferring = 3,
    Finished = 4, ///< the file has its final name, and what the account learned is written
    Cancelled = 5,
    UnAuthorised = 6,
    Error = 7,
    Waiting = 8, ///< in the queue
    NotStartedYet = 9,
    Paused = 10,
    SafeStreamAuthorizing = 11,
    SafeStreamPreparing = 12,
    SafeStreamTransferring = 13,
    SafeStreamInProgress = 14
};

/// Finished, or given up in whatever way.
constexpr bool HasEnded(DataStreamStatus status)
{
    return status >= DataStreamStatus::Finished && status <= DataStreamStatus::Error;
}

/// Under way or in the queue, here or at the watermarking service: neither ended, paused nor unstarted.
constexpr bool IsRunning(DataStreamStatus status)
{
    return !HasEnded(status) && status != DataStreamStatus::NotStartedYet &&
           status != DataStreamStatus::Paused;
}

/// One upload or download under way: one file, with Aspera and Faspex a list. Made, given its files, started
/// once. Reports of its progress reach the GUI thread. Getters may be called on any thread.
class IDataStream
{
public:
    virtual ~IDataStream() = default;

    /// Before the start; the file's index. `enciphered`: the local file is enciphered already and is sent as
    /// it is.
    virtual unsigned AddFile(const std::string& localPath, bool enciphered = false) = 0;
    /// Before the start of an Aspera or Faspex download: where the file lies below the account's folder.
    /// Other streams go by the account's URL alone.
    virtual void SetRemotePath(unsigned /*file*/, const std::string& /*path*/) {}
    virtual void SetTotalBytes(uint64_t bytes) = 0; ///< the size of all files, as the caller knows it

    virtual void Start() = 0; ///< GUI thread
    virtual void Cancel() = 0;
    virtual void Pause() = 0;
    virtual void Resume() = 0;

    /// Where the files come from or go to. GUI thread.
    virtual const std::shared_ptr<FileTransferAccount>& GetAccount() const = 0;
    virtual DataStreamStatus GetStatus(unsigned file = 0) const = 0;
    virtual std::string GetStatusText() const = 0; ///< of the whole stream
    virtual void SetStatus(unsigned file, DataStreamStatus status) = 0;
    virtual bool IsSend() const = 0;
    virtual bool IsFinished() const = 0; ///< every file has ended, in whatever way
    virtual bool IsWatermarking() const = 0;
    /// An upload under way writes over what lies at its place, so that nobody can fetch that any more.
    virtual bool IsOverwriting() const = 0;

    virtual unsigned GetFileCount() const = 0;
    virtual std::string GetFileName(unsigned file) const = 0;
    virtual std::string GetLocalPath(unsigned file) const = 0;
    virtual std::string GetRemotePath(unsigned file) const = 0;

    virtual uint64_t GetTransferredBytes() const = 0; ///< of all files; 0 until known, as the next ones
    virtual uint64_t GetTotalBytes() const = 0;
    virtual uint64_t GetTransferredBytes(unsigned file) const = 0;
    virtual uint64_t GetTotalBytes(unsigned file) const = 0;
    virtual int GetElapsedSeconds() const = 0;

    virtual std::string GetErrorText() const = 0; ///< without a final dot
    virtual void SetErrorText(const std::string& text) = 0;
    /// The SHA-1 of the file as it lies on the disk, made while it arrived; empty when it is not known.
    virtual std::string GetReceivedSha1() const = 0;
};
