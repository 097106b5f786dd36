#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/media/MediaFiles.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/IDataStream.h"
#include "common/transfer/SafeStreamAccount.h"
#include "widgets/boxes/QuorvaneEditBox.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/playlist/PlaylistCommands.h"
#include "widgets/playlist/TransferPlans.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/transfers/FaspexPackageDetails.h"

#include <algorithm>

namespace
{

QuorvaneQuestionBox::Answer AskYesOrNo(const CommandTarget& target, const std::string& message,
                                       const std::string& header)
{
    return QuorvaneQuestionBox(message, header, target.window, "Yes", "No").answer;
}

enum class Names { Folder, File };

/// Whoever names a folder often leaves out the "/" at its end, and it looks like a file.
void CompleteFolder(URL& url)
{
    const std::string& name = url.fileName;
    if (name.empty() || (!GetFileExtension(name).empty() && HasMediaExtension(name)))
        return;
    url.directory = url.GetPath() + "/";
    url.fileName.clear();
}

/// Null when the user cancels, and when the address is of no use, which they are told.
std::shared_ptr<FileTransferAccount> AskForURL(const CommandTarget& target, const std::string& message,
                                               const std::string& header, Names names)
{
    QuorvaneEditBox box(message, header, target.window);
    box.ShowModal();
    const std::string text = TrimWhiteSpace(box.GetText());
    if (box.answer != QuorvaneEditBox::Ok || text.empty())
        return nullptr;

    URL url(text);
    if (names == Names::Folder)
        CompleteFolder(url);
    const bool isUsable = url.IsSupportedScheme() && !url.host.empty() &&
                          (names == Names::Folder || !LocalFileName(url.fileName).empty());
    const std::shared_ptr<FileTransferAccount> account = isUsable ? CreateAccountForURL(url) : nullptr;
    if (!account)
        QuorvaneMessageBox("The URL is invalid and the files could not be transferred.", "Invalid URL!",
                           target.window);
    return account;
}

/// The chosen items without the sequences, of which the user is told. Of an image sequence only the first
/// picture would go up, and the others would take that for the whole item.
std::vector<MovieIndex> LeaveOutSequences(const CommandTarget& target, std::vector<MovieIndex> movies)
{
    const auto isSequence = [&](MovieIndex movie) {
        const LockedEntry item = target.Controller().GetState()->playList.GetLockedEntry(movie);
        return item && (item->IsRefFile() || item->mediaKind == MediaKind_ImageSequence);
    };
    if (std::erase_if(movies, isSequence) > 0)
        QuorvaneMessageBox("It is not possible to upload or download a sequence.",
                           "Unable to upload sequence.", target.window);
    return movies;
}

/// The chosen items without those of which the others would then get only a proxy. The user is told.
std::vector<MovieIndex> LeaveOutProxies(const CommandTarget& target, std::vector<MovieIndex> movies)
{
    const auto wouldReplaceOriginal = [&](MovieIndex movie) {
        const LockedEntry item = target.State().playList.GetLockedEntry(movie);
        return item && WouldReplaceOriginal(*item);
    };
    if (std::erase_if(movies, wouldReplaceOriginal) > 0)
        QuorvaneMessageBox(
            "The originals of one or more files are on the server already. Your copies differ from "
            "them and were left out.",
            "Originals are not replaced.", target.window);
    return movies;
}

/// Without the session's keys the files would go up as they are. False when the user does not want that.
bool MayUploadTo(const CommandTarget& target, const FileTransferAccount& account)
{
    const SessionState& state = target.State();
    const bool hasKeys = !state.IsOffline() && !state.encryptionKeys.Copy().cipherKey.empty();
    if (!account.IsEncrypting() || hasKeys)
        return true;
    const QuorvaneQuestionBox box("This session has no encryption keys. The files would not be encrypted.",
                                  "No Encryption.", target.window, "Cancel", "Upload unencrypted");
    return box.answer == QuorvaneQuestionBox::Second;
}

} // namespace

// -- Downloads ----------------------------------------------------------------------------------------------

/// What was downloaded in yesterday's session is still on this computer, but looked for only when it is
/// shown.
static void LocateBeforeDownload(const CommandTarget& target, std::vector<MovieIndex> movies)
{
    if (Preferences::GetInstance()->UseFileNameForSearching)
        return; // it would take the older version that the download is to replace
    OrderedMovieList& playList = target.State().playList;
    std::erase_if(movies, [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return !CanDownload(*item);
    });
    target.Controller().GetLocator().LocateMovies(movies);
    const auto forgetFailure = [](MovieListEntry& item) { // the row would go on telling of it
        if (!item.fullPathFileName.empty())
            ForgetTransfer(item);
    };
    for (const MovieIndex movie : movies)
        playList.ChangeEntry(movie, forgetFailure, EntryChange::Incidental);
}

bool DownloadMovie(const CommandTarget& target, MovieIndex movie)
{
    const OrderedMovieList& playList = target.State().playList;
    LocateBeforeDownload(target, {movie});
    std::vector<DownloadBatch> batches = FormDownloadBatches(playList, {movie});
    if (batches.empty())
        return false;
    DownloadBatch& batch = batches.front();
    CompletePackage(playList, batch);
    if (batch.movies.empty())
        return false;
    if (batch.movies.size() > 1 &&
        AskYesOrNo(target,
                   "This file is part of a faspex package, to download this file you will need to download "
                   "the whole package.\n\nDo you want to continue?",
                   "Faspex Package") != QuorvaneQuestionBox::First)
        return false;
    StartDownload(target.Controller(), batch);
    return true;
}

void DownloadChosen(const CommandTarget& target)
{
    const OrderedMovieList& playList = target.State().playList;
    std::vector<MovieIndex> movies = target.rows.GetChosen();
    LocateBeforeDownload(target, movies);
    const auto hasFailed = [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return CanDownload(*item) && HasFailedTransfer(*item);
    };
    if (target.rows.selected.empty() && std::ranges::any_of(movies, hasFailed)) {
        const auto answer = AskYesOrNo(target, "Do you wish to also download these files?",
                                       "The playlist contains errored or cancelled files.");
        if (answer == QuorvaneQuestionBox::None)
            return;
        if (answer != QuorvaneQuestionBox::First)
            std::erase_if(movies, hasFailed);
    }

    std::vector<DownloadBatch> batches = FormDownloadBatches(playList, movies);
    if (std::ranges::any_of(batches, IsPartOfPackage) &&
        AskYesOrNo(target,
                   "Some files are part of a faspex package, to download these files you will need to "
                   "download the whole package.\n\nDo you want to continue?",
                   "Faspex Package") != QuorvaneQuestionBox::First)
        return;
    for (DownloadBatch& batch : batches) {
        if (IsPartOfPackage(batch))
            CompletePackage(playList, batch);
        StartDownload(target.Controller(), batch);
    }
}

void AddFromURL(const CommandTarget& target)
{
    const std::shared_ptr<FileTransferAccount> account =
        AskForURL(target, "Enter the URL of the file you want to download.", "Add from URL.", Names::File);
    // Without a group it joins the one that is current when it arrives.
    if (!account || !MayChangePlaylist(target.State()))
        return;
    const std::string name = LocalFileName(account->url.fileName);
    if (!target.Operations().AddRemoteMovie(name, account, {}))
        target.Controller().GetView().Prompts().ShowAddMediaFeedback({name}, {});
}

// -- Uploads ------------------------------------------------------------------------------------------------

/// With "Upload all" those that the others do not get from a tracker anyway.
static std::vector<MovieIndex> GetMediaToUpload(const CommandTarget& target)
{
    const std::vector<MovieIndex>& movies = target.rows.GetChosen();
    if (!target.rows.selected.empty())
        return movies;
    std::vector<MovieIndex> own = movies;
    std::erase_if(own, [&](MovieIndex movie) {
        const LockedEntry item = target.State().playList.GetLockedEntry(movie);
        return item && IsHostedForAll(*item);
    });
    return own.empty() ? movies : own;
}

void UploadToAccount(const CommandTarget& target, const FileTransferAccount& account)
{
    if (!MayUploadTo(target, account))
        return;
    SessionController& controller = target.Controller();
    std::vector<MovieIndex> movies = GetMediaToUpload(target);
    const auto isRefused = [&](MovieIndex movie) { return !controller.GetMedia().CanWatermarkMovie(movie); };
    if (dynamic_cast<const SafeStreamAccount*>(&account) && std::erase_if(movies, isRefused) > 0)
        QuorvaneMessageBox("One or more files could not be watermarked. It is not possible to watermark "
                           "single frames, PDFs or files previously watermarked.",
                           "Unable to watermark file.", target.window);
    movies = LeaveOutProxies(target, LeaveOutSequences(target, std::move(movies)));
    if (movies.empty())
        return;

    const auto package = std::dynamic_pointer_cast<FASPEXAccount>(account.Clone());
    if (!package)
        StartUploads(controller, movies, account);
    else if (controller.GetTransfers().IsAsperaTransferInProgress())
        QuorvaneMessageBox("An Aspera transfer is in progress, please wait until this completes before "
                           "initiating another transfer.",
                           "Aspera Transfer In Progress", target.window);
    else
        FaspexPackageDetails::Send(
            target.window, controller.shared_from_this(), package,
            [&controller, movies, package] { StartUploads(controller, movies, *package); });
}

void AskAndUploadToURL(const CommandTarget& target)
{
    if (const std::shared_ptr<FileTransferAccount> account = AskForURL(
            target, "Enter the URL where you want to upload the files to.", "Upload to URL.", Names::Folder))
        StartUploads(target.Controller(),
                     LeaveOutProxies(target, LeaveOutSequences(target, GetMediaToUpload(target))), *account);
}

// -- Both ---------------------------------------------------------------------------------------------------

void CancelOrClearTransfer(const CommandTarget& target, MovieIndex movie)
{
    OrderedMovieList& playList = target.State().playList;
    if (!playList.GetLockedEntry(movie)->transferStream)
        return;
    const MovieListEntry item = playList.GetEntry(movie);
    if (!IsTransferIdle(item)) {
        item.transferStream->Cancel();
        return;
    }
    playList.ChangeEntry(movie, &ClearTransfer, EntryChange::Incidental);
    if (item.hash.empty() && item.fullPathFileName.empty() && MayChangePlaylist(target.State()))
        target.frame.GetMediaWork().RemoveMovies({movie}); // asks when there are notes or drawings on it
}
