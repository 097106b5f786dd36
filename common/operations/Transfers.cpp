#include "common/operations/Transfers.h"

#include "common/operations/SessionController.h"
#include "common/session/SessionState.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/IDataStream.h"

#include <algorithm>
#include <set>

std::vector<std::shared_ptr<IDataStream>> Transfers::GetDataStreams(bool unfinishedOnly) const
{
    std::vector<std::shared_ptr<IDataStream>> streams;
    std::set<const FileTransferAccount*> known;
    const auto add = [&](const MovieListEntry& item) {
        const std::shared_ptr<IDataStream>& stream = item.transferStream;
        if (!stream || !known.insert(item.transferAccount.get()).second)
            return;
        if (!unfinishedOnly || !stream->IsFinished())
            streams.push_back(stream);
    };
    SessionState& state = *controller.GetState();
    std::for_each(state.downloads.begin(), state.downloads.end(), add);
    const PlaylistLockHandle lock = state.playList.GetLock();
    for (const MovieIndex movie : state.playList.GetPlayList())
        if (const LockedEntry item = state.playList.GetLockedEntry(movie))
            add(*item);
    return streams;
}

namespace
{

bool IsRunning(DataStreamStatus status)
{
    return status <= DataStreamStatus::Transferring || status == DataStreamStatus::Waiting ||
           status >= DataStreamStatus::SafeStreamAuthorizing;
}

} // namespace

int Transfers::CountActiveTransfers() const
{
    int count = 0;
    for (const std::shared_ptr<IDataStream>& stream : GetDataStreams(true))
        for (unsigned file = 0; file < stream->GetFileCount(); ++file)
            count += IsRunning(stream->GetStatus(file));
    return count;
}

int Transfers::GetTransferProgress()
{
    if (CountActiveTransfers() == 0) {
        seen.clear();
        return 0;
    }
    for (const std::shared_ptr<IDataStream>& stream : GetDataStreams(true))
        if (std::none_of(seen.begin(), seen.end(), [&](const auto& known) { return known == stream; }))
            seen.push_back(stream);
    uint64_t done = 0, total = 0;
    for (const std::shared_ptr<IDataStream>& stream : seen) {
        done += stream->GetTransferredBytes();
        total += stream->GetTotalBytes();
    }
    return total == 0 ? 0 : static_cast<int>(std::min(done, total) * 100 / total);
}

bool Transfers::IsAsperaTransferInProgress() const
{
    SessionState& state = *controller.GetState();
    const PlaylistLockHandle lock = state.playList.GetLock();
    const std::vector<MovieIndex> movies = state.playList.GetPlayList();
    return std::any_of(movies.begin(), movies.end(), [&](MovieIndex movie) {
        const LockedEntry item = state.playList.GetLockedEntry(movie);
        return item && item->transferStream && !item->transferStream->IsFinished() &&
               dynamic_cast<const FASPAccount*>(item->transferAccount.get());
    });
}

bool Transfers::IsDownloadStream(const IDataStream* stream) const
{
    const std::vector<MovieListEntry>& downloads = controller.GetState()->downloads;
    return std::any_of(downloads.begin(), downloads.end(),
                       [&](const MovieListEntry& item) { return item.transferStream.get() == stream; });
}

void Transfers::PurgeEndedDownloads()
{
    std::erase_if(controller.GetState()->downloads, [](const MovieListEntry& item) {
        if (!item.transferStream)
            return false;
        const DataStreamStatus status = item.transferStream->GetStatus(item.transferFileIndex);
        return status >= DataStreamStatus::Finished && status <= DataStreamStatus::Error;
    });
}
