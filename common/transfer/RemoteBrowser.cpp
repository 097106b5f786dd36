#include "common/transfer/RemoteBrowser.h"

#include "common/foundations/JobQueue.h"
#include "common/foundations/Text.h"
#include "common/transfer/CurlConnection.h"
#include "common/transfer/FileTransferAccount.h"
#include "common/transfer/RemoteFolder.h"
#include "common/transfer/RemoteListing.h"

#include <algorithm>
#include <utility>

namespace
{

using Status = RemoteBrowserStatus;

/// With a "/" at both ends.
URL GetFolderUrl(const ServerAccess& access)
{
    URL url = access.account->url;
    url.fileName.clear();
    url.directory = url.GetPath();
    if (!url.directory.starts_with('/'))
        url.directory.insert(0, 1, '/');
    return url;
}

/// Some SFTP servers give no reason when the folder is a file.
bool IsNoFolder(const CurlConnection& connection, const CurlHandle::Result& result)
{
    return connection.IsSftp() && result.code == CURLE_SSH &&
           result.errorText == "Could not open directory for reading: Operation failed";
}

TransferResult ListFolder(const ServerAccess& access, std::vector<RemoteFileEntry>& entries)
{
    constexpr size_t longestListing = size_t(64) << 20;
    CurlConnection connection(access);
    connection.OpenAccountUrl(GetFolderUrl(access));
    std::string text;
    if (!connection.IsSftp()) {
        connection.Set(CURLOPT_CUSTOMREQUEST, "MLSD");
        const CurlHandle::Result result = connection.Fetch(text, longestListing);
        if (result.code != CURLE_FTP_COULDNT_RETR_FILE) {
            entries = ParseMachineListing(text);
            return connection.Judge(result);
        }
        connection.Set(CURLOPT_CUSTOMREQUEST, "LIST");
    }
    const CurlHandle::Result result = connection.Fetch(text, longestListing);
    entries = ParseLongListing(text, std::time(nullptr));
    return IsNoFolder(connection, result) ? TransferResult::Failure(fileNotOnServerText)
                                          : connection.Judge(result);
}

TransferResult DeleteFromFolder(const ServerAccess& access, const std::vector<std::string>& names)
{
    CurlConnection connection(access);
    const RemoteFolder folder(connection, GetFolderUrl(access));
    std::string staying;
    for (const std::string& name : names) {
        if (IsPlainRemoteName(name)) {
            const CurlHandle::Result result = folder.Delete(name);
            if (result.code == CURLE_OK)
                continue;
            if (result.code != CURLE_QUOTE_ERROR)
                return connection.Judge(result);
        }
        staying += (staying.empty() ? "" : ", ") + name;
    }
    return staying.empty() ? TransferResult::Done
                           : TransferResult::Failure("These files could not be deleted: " + staying);
}

bool IsLess(const RemoteFileEntry& first, const RemoteFileEntry& second, int column)
{
    switch (column) {
    case 0:
        return first.name < second.name;
    case 1:
        return first.size < second.size;
    case 2:
        return first.kind < second.kind;
    default:
        return first.time < second.time;
    }
}

} // namespace

RemoteBrowser::RemoteBrowser(const std::shared_ptr<FileTransferAccount>& account)
{
    if (account) {
        access.emplace(*account, [this] { return IsJobCancelled(); });
    } else {
        status = Status::Error;
        errorText = "No remote browser handler for the URL protocol";
    }
}

void RemoteBrowser::Refresh()
{
    Queue([this] { return List(); });
}

void RemoteBrowser::DeleteFiles(std::vector<std::string> names)
{
    Queue([this, names = std::move(names)] { return DeleteFromFolder(*access, names); });
}

void RemoteBrowser::Cancel()
{
    {
        const std::lock_guard lock(mutex);
        cancelledUpTo = lastJob.load();
        status = Status::Finished;
    }
    Report();
}

void RemoteBrowser::Queue(std::function<TransferResult()> work)
{
    static JobQueue& queue = *new JobQueue(1);
    if (access) {
        std::unique_lock lock(mutex);
        if (status != Status::Connecting && status != Status::Authorizing) // else a deletion's error stays
            errorText.clear();
        entries.clear();
        status = Status::Connecting;
        const int job = ++lastJob;
        lock.unlock();
        queue.Add([self = shared_from_this(), job, work = std::move(work)] { self->Run(job, work); });
    }
    Report();
}

void RemoteBrowser::Run(int job, const std::function<TransferResult()>& work)
{
    runningJob = job;
    access->ForgetAnswers();
    const TransferResult result = access->RunWithLogin(
        [&] {
            SetStatus(Status::Connecting);
            return work();
        },
        [this](ServerAccess::LoginStage stage) {
            SetStatus(stage == ServerAccess::LoginStage::Asking ? Status::Authorizing : Status::Connecting);
        });

    std::unique_lock lock(mutex);
    if (IsJobCancelled())
        return;
    const bool isMissing = result.text == fileNotOnServerText;
    if (result.kind == TransferResult::Failed)
        errorText = isMissing ? "The folder is not on the server" : result.text;
    if (!result.IsDone() && result.kind != TransferResult::Failed) {
        cancelledUpTo = lastJob.load(); // what waits behind would ask for the log-in again
        status = Status::Finished;
    } else if (job == lastJob) {
        status = result.IsDone() ? Status::Listed : isMissing ? Status::NoSuchFolder : Status::Error;
    }
    lock.unlock();
    Report();
}

TransferResult RemoteBrowser::List()
{
    std::vector<RemoteFileEntry> listed;
    TransferResult result = ListFolder(*access, listed);
    const std::lock_guard lock(mutex);
    if (result.IsDone() && !IsJobCancelled() && runningJob == lastJob) {
        entries = std::move(listed);
        SortEntries();
    }
    return result;
}

void RemoteBrowser::SetStatus(Status changed)
{
    std::unique_lock lock(mutex);
    if (IsJobCancelled() || std::exchange(status, changed) == changed)
        return;
    lock.unlock();
    Report();
}

void RemoteBrowser::Report()
{
    TellTransferHost([self = shared_from_this()](ITransferHost& host) { host.BrowserStatusChanged(self); });
}

void RemoteBrowser::Sort(int column)
{
    const std::lock_guard lock(mutex);
    if (status != Status::Listed || column < 0 || column > 3)
        return;
    if (std::exchange(sortColumn, column) == column)
        isDescending = !isDescending;
    SortEntries();
}

/// By name at first: many servers list files in no order that a person could use.
void RemoteBrowser::SortEntries()
{
    const int column = sortColumn.value_or(0);
    std::ranges::stable_sort(entries, [&](const RemoteFileEntry& first, const RemoteFileEntry& second) {
        return isDescending ? IsLess(second, first, column) : IsLess(first, second, column);
    });
}

Status RemoteBrowser::GetStatus() const
{
    const std::lock_guard lock(mutex);
    return status;
}

std::vector<RemoteFileEntry> RemoteBrowser::GetEntries() const
{
    const std::lock_guard lock(mutex);
    return entries;
}

std::string RemoteBrowser::GetErrorText() const
{
    const std::lock_guard lock(mutex);
    return errorText;
}
