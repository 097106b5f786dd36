#pragma once

#include "common/foundations/FileVersion.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Timing.h"
#include "common/transfer/TransferControl.h"

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>

/// The one implementation of IDataStream: a job that runs a back-end. Four downloads and four uploads run at
/// once; a paused one keeps its connection and its place. Made by the functions of TransferKinds.h.
class DataStream final : public IDataStream,
                         private TransferControl,
                         public std::enable_shared_from_this<DataStream>
{
public:
    enum class Direction { Send, Receive };

    DataStream(std::shared_ptr<FileTransferAccount> account, Direction direction, TransferBackEnd backEnd);

    unsigned AddFile(const std::string& localPath, bool enciphered = false) override;
    void SetRemotePath(unsigned file, const std::string& path) override;
    void SetTotalBytes(uint64_t bytes) override;

    void Start() override;
    void Cancel() override;
    void Pause() override;
    void Resume() override;

    const std::shared_ptr<FileTransferAccount>& GetAccount() const override { return sharedAccount; }
    DataStreamStatus GetStatus(unsigned file = 0) const override;
    std::string GetStatusText() const override;
    void SetStatus(unsigned file, DataStreamStatus status) override;
    bool IsSend() const override { return direction == Direction::Send; }
    bool IsFinished() const override;
    bool IsWatermarking() const override;
    bool IsOverwriting() const override { return IsSend() && !isFormerKept; }

    unsigned GetFileCount() const override;
    std::string GetFileName(unsigned file) const override;
    std::string GetLocalPath(unsigned file) const override;
    std::string GetRemotePath(unsigned file) const override;

    uint64_t GetTransferredBytes() const override;
    uint64_t GetTotalBytes() const override;
    uint64_t GetTransferredBytes(unsigned file) const override;
    uint64_t GetTotalBytes(unsigned file) const override;
    int GetElapsedSeconds() const override;

    std::string GetErrorText() const override;
    void SetErrorText(const std::string& text) override;
    std::string GetReceivedSha1() const override;

private:
    struct Entry {
        std::string localPath;
        std::string remotePath;
        std::string encipheredCopy;
        bool isEnciphered = false;
        DataStreamStatus status = DataStreamStatus::NotStartedYet;
        uint64_t done = 0;
        uint64_t total = 0;
    };

    // For the back-end
    const ServerAccess& Access() const override { return *access; }
    std::vector<File> GetOpenFiles() const override;
    std::optional<EncryptionKeys> GetDownloadKeys() const override;
    bool IsPaused() const override;
    bool TakePause() override { return wasPaused.exchange(false); }
    bool WaitWhilePaused() override;
    bool Wait(std::chrono::milliseconds time) override;
    TransferResult CheckSource(unsigned file, const TransferResult& result) const override;
    void SetStage(DataStreamStatus status) override;
    void SetProgress(unsigned file, uint64_t done, uint64_t total) override;
    void EndFile(unsigned file, const TransferResult& result) override;
    void SetLocalPath(unsigned file, const std::string& path) override;
    void SetReceivedSha1(const std::string& hash) override;
    void TellFormerKept() override { isFormerKept = true; }
    void ChangeAccount(const std::function<void(FileTransferAccount&)>& change, Announce announce) override;
    void TellPackageReady() override;

    // The job
    bool Run(); ///< false: the server has no place for it yet
    TransferResult Transfer();
    void NoteSources();
    TransferResult EncipherUploads();
    bool WaitForPlace();
    void End(const TransferResult& result);
    void RemoveEncipheredCopy(unsigned file);
    void RemoveEncipheredCopies();

    Entry GetEntry(unsigned file) const; ///< an empty one for an unknown index
    DataStreamStatus GetWholeStatus() const;
    void ReportStatus();

    // With the lock held
    DataStreamStatus WholeStatus() const;
    bool SetOpenFiles(DataStreamStatus status); ///< true when that has changed something
    void EndEntry(Entry& entry, const TransferResult& result);

    std::shared_ptr<FileTransferAccount> sharedAccount; ///< GUI thread
    const Direction direction;
    const TransferBackEnd backEnd;
    std::optional<ServerAccess> access; ///< from the start on
    std::vector<FileVersion> sources;   ///< the files of an upload, as it found them
    std::optional<PostedCall> progressReport;
    double lastProgressReport = 0;
    std::atomic<bool> cancelled = false;
    std::atomic<bool> wasPaused = false;
    std::atomic<bool> isPackageAwaited = false;
    std::atomic<bool> isFormerKept = false;

    mutable std::mutex mutex; ///< over all below; nothing is called under it
    std::condition_variable changed;
    std::vector<Entry> entries;
    uint64_t batchBytes = 0;
    std::optional<Stopwatch> sinceBegin; ///< none until the job has begun
    std::string errorText;
    std::string receivedSha1;
};
