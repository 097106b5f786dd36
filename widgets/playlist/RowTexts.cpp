#include "widgets/playlist/RowTexts.h"

#include "common/operations/MediaAvailability.h"
#include "common/session/ItemName.h"
#include "common/session/SessionState.h"
#include "common/transfer/FileTransferAccount.h"
#include "common/transfer/IDataStream.h"
#include "widgets/playlist/TransferPlans.h"

std::string GetViewingStatusText(const SessionState& state, const MovieListEntry& item)
{
    const int status = item.GetListStatus(state.currentMovieIndex);
    return status == 1 ? "Viewing" : status == 2 ? "Viewed" : "Unviewed";
}

std::string GetCompactStatusText(const SessionState& state, const MovieListEntry& item)
{
    // A sequence has no file of its own until it is played.
    const bool isMissing = item.fullPathFileName.empty() && !item.IsDemoMedia() && !item.IsRefFile();
    return isMissing ? "Missing" : GetViewingStatusText(state, item);
}

static void OfferWaysToTheFile(const MovieListEntry& item, RowTexts& texts)
{
    using enum RowTexts::Bottom;
    const bool hasAddress = !item.transferAccount->url.IsEmpty();
    if (item.hash.empty() && !hasAddress && item.adoptFileHash) // this is the person who added it
        texts.bottom = Locate;
    else if (item.hash.empty() && !hasAddress)
        texts.text = "This file must be located by the person who added it.";
    else if (item.hash.empty())
        texts.bottom = Download;
    else
        texts.bottom = !hasAddress ? Locate : item.uploaded ? LocateOrDownload : LocateOrAwaitUpload;
}

RowTexts GetRowTexts(const SessionState& state, const MovieListEntry& item, int rowHeight)
{
    RowTexts texts;
    texts.name = item.GetDisplayName();
    if (item.fullPathFileName.empty() || !item.linkedHash.empty()) // else the row shows the path
        texts.name += GetFolderToTellApart(state.playList, item);
    if (const LockedEntry linked = state.playList.GetLinkedEntry(item.movieIndex); !item.linkedHash.empty())
        texts.comparedWith = linked->GetDisplayName() + GetFolderToTellApart(state.playList, *linked);
    if (item.IsRefFile())
        texts.text = "Sequence File";
    if (item.IsRefFile() || item.IsDemoMedia())
        return texts;

    const bool isLocated = !item.fullPathFileName.empty();
    const IDataStream* stream = item.transferStream.get();
    const bool hasBrought = stream && !stream->IsSend() && item.transferHandled &&
                            stream->GetStatus(item.transferFileIndex) == DataStreamStatus::Finished;
    if (item.LacksMedia() && stream && (stream->IsSend() || hasBrought))
        stream = nullptr; // the file has been unlocated or rendered again since, and the user wants it
    if (isLocated ? rowHeight >= 64 : !stream && rowHeight >= 72)
        texts.whoLacksIt = GetMissingMediaText(state, item.movieIndex);

    if (stream && rowHeight >= 48) {
        texts.text = stream->IsWatermarking() ? "Watermarking: "
                     : stream->IsSend()       ? "Uploading: "
                                              : "Downloading: ";
        texts.bottom = RowTexts::Bottom::Transfer;
    } else if (isLocated && CanDownload(item)) {
        texts.bottom = RowTexts::Bottom::Download;
    } else if (isLocated || stream) {
        texts.text = item.fullPathFileName;
        texts.bottom = RowTexts::Bottom::Path;
    } else {
        OfferWaysToTheFile(item, texts);
    }
    return texts;
}
