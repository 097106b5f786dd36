#include "common/transfer/DataStream.h"

#include "common/foundations/Deadline.h"
#include "common/foundations/FileReader.h"
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/MediaCipher.h"
#include "common/foundations/Text.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/HTTPAccount.h"
#include "common/transfer/S3Account.h"
#include "common/transfer/TransferQueue.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <utility>

namespace
{

using Status = DataStreamStatus;

/// How soon a waiting worker notices that the program is ending.
constexpr std::chrono::milliseconds lookAgain(100);
constexpr double progressIntervalMs = 100;

TransferQueue& GetQueue(DataStream::Direction direction)
{
    static TransferQueue& uploads = *new TransferQueue(4);
    static TransferQueue& downloads = *new TransferQueue(4);
    return direction == DataStream::Direction::Send ? uploads : downloads;
}

bool UsesCipher(const ServerAccess& access)
{
    return access.account->encryptFiles && !access.settings.offline &&
           !access.settings.keys.cipherKey.empty();
}

/// One may take a whole film before it, or the application behind it, looks at the log-in.
bool IsWebServer(const ServerAccess& access)
{
    return dynamic_cast<const HTTPAccount*>(access.account.get()) != nullptr;
}

TransferResult WriteEncipheredCopy(const std::string& source, const std::string& copy,
                                   const ServerAccess& access)
{
    FileReader reader(source);
    std::ofstream output(copy, std::ios::binary);
    MediaCipher cipher(access.settings.keys);
    std::string enciphered;
    for (std::string_view piece; output && !(piece = reader.Read()).empty();) {
        if (access.IsCancelled())
            return TransferResult::Cancelled;
        enciphered.resize(piece.size());
        cipher.EncryptBuffer(piece.data(), piece.size(), enciphered.data());
        output << enciphered;
    }
    if (!reader.IsOpen() || reader.HasFailed())
        return TransferResult::Failure(fileNotReadText);
    output.close();
    return output ? TransferResult::Done
                  : TransferResult::Failure("The encrypted copy could not be written to " +
                                            GetParentDirectory(copy));
}

Status ToStatus(TransferResult::Kind kind)
{
    switch (kind) {
    case TransferResult::Done:
        return Status::Finished;
    case TransferResult::Cancelled:
        return Status::Cancelled;
    case TransferResult::LoginRefused:
    case TransferResult::UnAuthorised:
        return Status::UnAuthorised;
    case TransferResult::ServerBusy:
    case TransferResult::NotCalledBack:
    case TransferResult::Failed:
        break;
    }
    return Status::Error;
}

} // namespace

DataStream::DataStream(std::shared_ptr<FileTransferAccount> account, Direction direction,
                       TransferBackEnd backEnd)
    : sharedAccount(std::move(account)), direction(direction), backEnd(backEnd)
{
}

// -- Commands -----------------------------------------------------------------------------------------------

unsigned DataStream::AddFile(const std::string& localPath, bool enciphered)
{
    Entry entry;
    entry.localPath = localPath;
    entry.isEnciphered = enciphered;
    const std::lock_guard lock(mutex);
    entries.push_back(std::move(entry));
    return static_cast<unsigned>(entries.size() - 1);
}

void DataStream::SetRemotePath(unsigned file, const std::string& path)
{
    const std::lock_guard lock(mutex);
    if (file < entries.size())
        entries[file].remotePath = path;
}

void DataStream::SetTotalBytes(uint64_t bytes)
{
    const std::lock_guard lock(mutex);
    batchBytes = bytes;
}

void DataStream::Start()
{
    if (!CHECK_THAT(!access))
        return;
    // The address of a download may be a peer's choice, and an S3 signature would be good on other hosts too.
    const bool isLinkOnly = !IsSend() && dynamic_cast<const S3Account*>(sharedAccount.get());
    access.emplace(
        *sharedAccount, [this] { return cancelled.load(); },
        isLinkOnly ? ServerAccess::SavedLogin::Skip : ServerAccess::SavedLogin::Use);
    progressReport.emplace([stream = weak_from_this()] {
        if (ITransferHost* const host = GetTransferHost())
            host->DataTransferred(stream);
    });
    isPackageAwaited = IsSend() && dynamic_cast<const FASPEXAccount*>(sharedAccount.get());

    std::unique_lock lock(mutex);
    const bool hasWork = SetOpenFiles(Status::Waiting);
    lock.unlock();
    if (!hasWork) {
        TellPackageReady();
        return;
    }
    ReportStatus();
    const std::shared_ptr<DataStream> self = shared_from_this();
    GetQueue(direction).Add({[self] { return self->access->HasPlace(); }, [self] { return self->Run(); }});
}

void DataStream::Cancel()
{
    std::unique_lock lock(mutex);
    cancelled = true;
    changed.notify_all();
    const bool hasEnded = !sinceBegin && SetOpenFiles(Status::Cancelled); // else the job ends it
    lock.unlock();
    if (hasEnded) {
        RemoveEncipheredCopies();
        TellPackageReady();
        ReportStatus();
    }
}

void DataStream::Pause()
{
    std::unique_lock lock(mutex);
    if (WholeStatus() != Status::Transferring)
        return;
    wasPaused = true;
    SetOpenFiles(Status::Paused);
    lock.unlock();
    ReportStatus();
}

void DataStream::Resume()
{
    std::unique_lock lock(mutex);
    if (WholeStatus() != Status::Paused)
        return;
    SetOpenFiles(Status::Transferring);
    lock.unlock();
    ReportStatus();
}

void DataStream::SetStatus(unsigned file, Status status)
{
    std::unique_lock lock(mutex);
    if (file >= entries.size())
        return;
    entries[file].status = status;
    lock.unlock();
    ReportStatus();
}

void DataStream::SetErrorText(const std::string& text)
{
    const std::lock_guard lock(mutex);
    errorText = text;
}

// -- The job ------------------------------------------------------------------------------------------------

bool DataStream::Run()
{
    {
        const std::lock_guard lock(mutex);
        if (cancelled)
            return true;
        sinceBegin.emplace();
    }
    TransferResult result = TransferResult::Failure("The transfer could not be carried out");
    try {
        result = Transfer();
    } catch (...) {
        LogException("A file transfer");
    }
    if (result.kind == TransferResult::ServerBusy && WaitForPlace())
        return false;
    End(result.kind == TransferResult::ServerBusy ? TransferResult::Cancelled : result);
    return true;
}

/// Back into the queue. False when the transfer has been cancelled.
bool DataStream::WaitForPlace()
{
    std::unique_lock lock(mutex);
    if (cancelled)
        return false;
    sinceBegin.reset();
    SetOpenFiles(Status::Waiting);
    lock.unlock();
    ReportStatus();
    return true;
}

TransferResult DataStream::Transfer()
{
    if (GetFileCount() > 1 && !dynamic_cast<const FASPAccount*>(access->account.get()))
        return TransferResult::Failure("This kind of transfer carries only one file");
    NoteSources();
    if (IsSend() && UsesCipher(*access) && !access->account->HoldsPlainMedia())
        if (TransferResult result = EncipherUploads(); !result.IsDone())
            return result;
    TransferResult result =
        access->TryWithLogin([this] { return backEnd(*this); },
                             [this](ServerAccess::LoginStage stage) {
                                 const bool isAsking = stage == ServerAccess::LoginStage::Asking;
                                 SetStage(isAsking ? Status::Authorizing : Status::Connecting);
                             });
    for (const File& file : GetOpenFiles())
        result = CheckSource(file.index, result);
    return result;
}

/// A transfer that has waited for its server may find another version of the film than the time before.
void DataStream::NoteSources()
{
    sources.resize(IsSend() ? GetFileCount() : 0);
    for (unsigned file = 0; file < sources.size(); ++file) {
        const FileVersion now(GetEntry(file).localPath);
        if (std::exchange(sources[file], now) != now)
            RemoveEncipheredCopy(file);
    }
}

TransferResult DataStream::EncipherUploads()
{
    for (const File& file : GetOpenFiles()) {
        if (const Entry entry = GetEntry(file.index); entry.isEnciphered || !entry.encipheredCopy.empty())
            continue;
        SetStage(Status::Encrypting);
        const std::string copy = JoinPath(access->settings.tempFolder, RandomAlphanumericString(24));
        {
            const std::lock_guard lock(mutex);
            entries[file.index].encipheredCopy = copy;
        }
        if (TransferResult result = WriteEncipheredCopy(file.path, copy, *access); !result.IsDone())
            return result;
    }
    return TransferResult::Done;
}

void DataStream::RemoveEncipheredCopy(unsigned file)
{
    std::unique_lock lock(mutex);
    const std::string copy = std::exchange(entries.at(file).encipheredCopy, {});
    lock.unlock();
    if (!copy.empty())
        std::remove(copy.c_str());
}

void DataStream::RemoveEncipheredCopies()
{
    for (unsigned file = 0; file < GetFileCount(); ++file)
        RemoveEncipheredCopy(file);
}

void DataStream::End(const TransferResult& result)
{
    RemoveEncipheredCopies();
    TellPackageReady();
    {
        const std::lock_guard lock(mutex);
        sinceBegin->Stop();
        for (Entry& entry : entries)
            EndEntry(entry, result);
    }
    ReportStatus();
    if (!result.invalidUsers.empty())
        TellTransferHost(
            [users = result.invalidUsers](ITransferHost& host) { host.FaspexInvalidUsers(users); });
}

void DataStream::EndEntry(Entry& entry, const TransferResult& result)
{
    if (HasEnded(entry.status))
        return;
    entry.status = ToStatus(result.kind);
    if (result.IsDone())
        entry.done = entry.total = std::max(entry.done, entry.total);
    if (result.kind == TransferResult::Failed)
        errorText = result.text;
}

bool DataStream::SetOpenFiles(Status status)
{
    bool hasChanged = false;
    for (Entry& entry : entries)
        if (!HasEnded(entry.status) && std::exchange(entry.status, status) != status)
            hasChanged = true;
    changed.notify_all();
    return hasChanged;
}

/// The report keeps the stream alive until it has arrived.
void DataStream::ReportStatus()
{
    TellTransferHost([self = shared_from_this()](ITransferHost& host) { host.StreamStatusChanged(self); });
}

// -- For the back-end ---------------------------------------------------------------------------------------

std::vector<TransferControl::File> DataStream::GetOpenFiles() const
{
    std::vector<File> files;
    for (unsigned index = 0; index < GetFileCount(); ++index) {
        const Entry entry = GetEntry(index);
        if (!HasEnded(entry.status))
            files.push_back({index, GetFileNameFromPath(entry.localPath),
                             entry.encipheredCopy.empty() ? entry.localPath : entry.encipheredCopy,
                             entry.localPath, entry.remotePath});
    }
    return files;
}

std::optional<EncryptionKeys> DataStream::GetDownloadKeys() const
{
    if (UsesCipher(*access) && access->account->HoldsPlainMedia())
        return access->settings.keys;
    return std::nullopt;
}

bool DataStream::IsPaused() const
{
    return GetWholeStatus() == Status::Paused;
}

bool DataStream::WaitWhilePaused()
{
    std::unique_lock lock(mutex);
    while (!cancelled && !AreAllTransfersCancelled()) {
        if (WholeStatus() != Status::Paused)
            return true;
        changed.wait_for(lock, lookAgain);
    }
    return false;
}

bool DataStream::Wait(std::chrono::milliseconds time)
{
    const Deadline deadline(time);
    std::unique_lock lock(mutex);
    while (!cancelled && !AreAllTransfersCancelled()) {
        if (deadline.IsOver())
            return true;
        changed.wait_for(lock, std::min<std::chrono::microseconds>(deadline.Left(), lookAgain));
    }
    return false;
}

TransferResult DataStream::CheckSource(unsigned file, const TransferResult& result) const
{
    const bool hasChanged =
        IsSend() && result.IsDone() && FileVersion(GetEntry(file).localPath) != sources.at(file);
    return hasChanged ? TransferResult::Failure(fileChangedText) : result;
}

void DataStream::SetStage(Status status)
{
    WaitWhilePaused();
    std::unique_lock lock(mutex);
    const bool hasChanged = SetOpenFiles(status);
    lock.unlock();
    if (status == Status::Transferring || status >= Status::SafeStreamPreparing)
        access->TellAccepted();
    if (hasChanged)
        ReportStatus();
}

void DataStream::SetProgress(unsigned file, uint64_t done, uint64_t total)
{
    std::unique_lock lock(mutex);
    Entry& entry = entries.at(file);
    entry.done = done;
    entry.total = total;
    const bool hasBegun = done > 0 && entry.status == Status::Connecting;
    if (hasBegun)
        entry.status = Status::Transferring;
    lock.unlock();

    if (hasBegun) {
        IsSend() && IsWebServer(*access) ? access->LetOthersIn() : access->TellAccepted();
        ReportStatus();
    }
    if (const double now = Stopwatch::NowMs(); now - lastProgressReport >= progressIntervalMs) {
        lastProgressReport = now;
        progressReport->Request();
    }
}

void DataStream::EndFile(unsigned file, const TransferResult& result)
{
    RemoveEncipheredCopy(file);
    const TransferResult checked = CheckSource(file, result);
    std::unique_lock lock(mutex);
    EndEntry(entries.at(file), checked);
    lock.unlock();
    ReportStatus();
}

void DataStream::SetLocalPath(unsigned file, const std::string& path)
{
    const std::lock_guard lock(mutex);
    entries.at(file).localPath = path;
}

void DataStream::SetReceivedSha1(const std::string& hash)
{
    const std::lock_guard lock(mutex);
    receivedSha1 = hash;
}

void DataStream::ChangeAccount(const std::function<void(FileTransferAccount&)>& change, Announce announce)
{
    change(*access->account);
    RunAndWait([&] {
        // Items share the one before, and another thread may be looking at it.
        const std::shared_ptr<FileTransferAccount> before =
            std::exchange(sharedAccount, sharedAccount->Clone());
        change(*sharedAccount);
        if (ITransferHost* const host = GetTransferHost(); host && announce == Announce::ToPeers)
            host->AccountChanged(before, sharedAccount);
    });
}

void DataStream::TellPackageReady()
{
    if (isPackageAwaited.exchange(false))
        TellTransferHost([](ITransferHost& host) { host.FaspexPackageReady(); });
}

// -- Questions ----------------------------------------------------------------------------------------------

DataStream::Entry DataStream::GetEntry(unsigned file) const
{
    const std::lock_guard lock(mutex);
    return file < entries.size() ? entries[file] : Entry();
}

/// Of a list, the status that tells most: work under way, then waiting, then the worst end.
Status DataStream::WholeStatus() const
{
    using enum DataStreamStatus;
    for (const Status status : {Transferring, Encrypting, Authorizing, Connecting, Waiting, Paused,
                                NotStartedYet, SafeStreamAuthorizing, SafeStreamPreparing,
                                SafeStreamTransferring, SafeStreamInProgress, Error, UnAuthorised, Cancelled})
        if (std::ranges::find(entries, status, &Entry::status) != entries.end())
            return status;
    return Finished;
}

Status DataStream::GetWholeStatus() const
{
    const std::lock_guard lock(mutex);
    return WholeStatus();
}

Status DataStream::GetStatus(unsigned file) const
{
    const std::lock_guard lock(mutex);
    return file < entries.size() ? entries[file].status : Status::NotStartedYet;
}

std::string DataStream::GetStatusText() const
{
    static constexpr const char* names[] = {"Encrypting", "Connecting",    "Authorizing",  "Transferring",
                                            "Finished",   "Cancelled",     "UnAuthorised", "Error",
                                            "Waiting",    "NotStartedYet", "Paused"};
    const auto status = static_cast<size_t>(GetWholeStatus());
    return status < std::size(names) ? names[status] : "";
}

bool DataStream::IsFinished() const
{
    return HasEnded(GetWholeStatus());
}

bool DataStream::IsWatermarking() const
{
    return GetWholeStatus() >= Status::SafeStreamAuthorizing;
}

unsigned DataStream::GetFileCount() const
{
    const std::lock_guard lock(mutex);
    return static_cast<unsigned>(entries.size());
}

std::string DataStream::GetFileName(unsigned file) const
{
    return GetFileNameFromPath(GetEntry(file).localPath);
}

std::string DataStream::GetLocalPath(unsigned file) const
{
    return GetEntry(file).localPath;
}

std::string DataStream::GetRemotePath(unsigned file) const
{
    return GetEntry(file).remotePath;
}

uint64_t DataStream::GetTransferredBytes() const
{
    const std::lock_guard lock(mutex);
    uint64_t sum = 0;
    for (const Entry& entry : entries)
        sum += entry.done;
    return sum;
}

/// The caller's figure counts as long as the size of some file is not known.
uint64_t DataStream::GetTotalBytes() const
{
    const std::lock_guard lock(mutex);
    uint64_t sum = 0;
    for (const Entry& entry : entries)
        sum += entry.total;
    const bool areAllKnown = std::ranges::find(entries, uint64_t(0), &Entry::total) == entries.end();
    return areAllKnown && sum > 0 ? sum : std::max(sum, batchBytes);
}

uint64_t DataStream::GetTransferredBytes(unsigned file) const
{
    return GetEntry(file).done;
}

uint64_t DataStream::GetTotalBytes(unsigned file) const
{
    return GetEntry(file).total;
}

int DataStream::GetElapsedSeconds() const
{
    const std::lock_guard lock(mutex);
    return sinceBegin ? static_cast<int>(sinceBegin->ElapsedSeconds()) : 0;
}

std::string DataStream::GetErrorText() const
{
    const std::lock_guard lock(mutex);
    return errorText;
}

std::string DataStream::GetReceivedSha1() const
{
    const std::lock_guard lock(mutex);
    return receivedSha1;
}
