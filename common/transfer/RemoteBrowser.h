#pragma once

#include "common/transfer/IRemoteBrowser.h"
#include "common/transfer/ServerAccess.h"

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

/// The browser of FTP, SFTP and Aspera servers. The jobs of all browsers run one after the other.
class RemoteBrowser final : public IRemoteBrowser, public std::enable_shared_from_this<RemoteBrowser>
{
public:
    /// Null stands for an account that can't be browsed.
    explicit RemoteBrowser(const std::shared_ptr<FileTransferAccount>& account);

    void Refresh() override;
    void DeleteFiles(std::vector<std::string> names) override;
    void Cancel() override;
    void Sort(int column) override;

    RemoteBrowserStatus GetStatus() const override;
    std::vector<RemoteFileEntry> GetEntries() const override;
    std::string GetErrorText() const override;

private:
    /// Queues work that is repeated while the server refuses the log-in.
    void Queue(std::function<TransferResult()> work);
    void Run(int job, const std::function<TransferResult()>& work);
    TransferResult List();
    void SetStatus(RemoteBrowserStatus changed); ///< unless the running job is cancelled
    void Report();
    bool IsJobCancelled() const { return runningJob <= cancelledUpTo; }
    void SortEntries(); ///< with the lock held

    std::optional<ServerAccess> access;
    std::atomic<int> lastJob = 0; ///< jobs are numbered from 1
    std::atomic<int> runningJob = 0;
    std::atomic<int> cancelledUpTo = 0;

    mutable std::mutex mutex; ///< over all below
    RemoteBrowserStatus status = RemoteBrowserStatus::NotStartedYet;
    std::vector<RemoteFileEntry> entries;
    std::string errorText;
    std::optional<int> sortColumn;
    bool isDescending = false;
};
