// Session files: opened into the session, saved from a snapshot of it.
#include "common/annotations/JoinNotes.h"
#include "common/documents/SessionFile.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/FileReader.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaFiles.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/NewItem.h"
#include "common/operations/RenderedAgain.h"
#include "common/operations/ScriptRunner.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/session/MovieAnnotations.h"
#include "common/session/SessionNotes.h"
#include "common/session/SessionState.h"
#include "common/transfer/S3Account.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <deque>
#include <future>
#include <iterator>
#include <limits>

#include <sys/stat.h>
#include <unistd.h>

namespace
{
void ApplyStereo(SessionState& state, const SessionFileContent::Stereo& stereo)
{
    Preferences& preferences = Preferences::GetInstance();
    state.view->stereoEnabled = stereo.enabled;
    if (stereo.outputLayout)
        preferences->StereoOutputType = *stereo.outputLayout;
    if (stereo.inputLayout)
        preferences->StereoInputType = *stereo.inputLayout;
    if (stereo.aspectRatio)
        preferences->StereoAspectRatio = *stereo.aspectRatio;
    if (stereo.eyes)
        state.view->stereo.eyes = *stereo.eyes;
    if (stereo.separation) {
        state.view->stereo.overlayConvergence = stereo.separation->annotation;
        state.view->stereo.imageConvergence = stereo.separation->image;
    }
}

/// A session file has neither secrets nor a tracker's addresses that have run out: the account gets what this
/// user has of them.
void CompleteAccount(AddMovieOptions& options, bool isOnline)
{
    Preferences& preferences = Preferences::GetInstance();
    if (options.shotgunSource.empty())
        options.shotgunSource = std::string(preferences->ShotgunUrl);
    if (!options.transferAccount)
        return;
    FileTransferAccount& account = *options.transferAccount;
    SettleVerification(account);
    if (auto* const s3 = dynamic_cast<S3Account*>(&account); s3 && s3->secretAccessKey.empty())
        s3->secretAccessKey = FindSavedS3Secret(*s3);
    const bool isShotgun = options.shotgunVersionId != -1;
    const std::string scheme = StringToLower(account.url.scheme);
    if ((!isShotgun && options.ftrackAssetVersionId.empty()) ||
        (scheme != "http" && scheme != "https" && scheme != "ss"))
        return;
    account.savedUrl = account.url;
    account.url = URL();
    if (isOnline)
        account.encryptFiles =
            isShotgun ? preferences->ShotgunEncryptAtRest : preferences->ftrackEncryptAtRest;
    options.hash.clear();
}

/// Replacing a file needs only the right to write to its folder, so the file's own has to be asked for.
bool IsWriteProtected(const std::string& path)
{
    struct stat status {
    };
    return stat(path.c_str(), &status) == 0 &&
           ((status.st_mode & 0222) == 0 || access(path.c_str(), W_OK) != 0);
}

/// A link can name any file, also a film or one without an end.
bool BeginsLikeXml(const std::string& path)
{
    FileReader reader(path);
    std::string_view head = reader.IsOpen() ? reader.Read(4096) : "";
    if (head.starts_with("\xEF\xBB\xBF"))
        head.remove_prefix(3);
    const size_t first = head.find_first_not_of(" \t\r\n");
    return first != std::string_view::npos && head[first] == '<';
}

void MoveAnnotations(MovieAnnotations& from, MovieAnnotations& to)
{
    for (auto& [frame, drawings] : from.drawings)
        std::move(drawings.begin(), drawings.end(), std::back_inserter(to.drawings[frame]));
    for (const auto& [frame, marker] : from.markers)
        if (const auto [known, isNew] = to.markers.try_emplace(frame, marker); !isNew)
            known->second.text = JoinNotes(known->second.text, marker.text);
    if (from.notes)
        to.notes = JoinNotes(to.notes.value_or(""), *from.notes);
    from = {};
}

/// The numbers in one session file mean nothing in the next.
void ForgetFileIndexes(OrderedMovieList& playList)
{
    using Pending = OrderedMovieList::PendingEntry;
    for (const MovieIndex movie : playList.GetPlayList())
        playList.ChangeEntry(
            movie, [](MovieListEntry& item) { item.fileMovieIndex = -1; }, EntryChange::Incidental);
    for (const Pending& pending : playList.CopyPendingEntries())
        playList.ChangePendingEntry(pending.entry.registrationSerial,
                                    [](Pending& waiting) { waiting.entry.fileMovieIndex = -1; });
    for (const PlaylistGroup& group : playList.GetGroups())
        playList.SetGroupFileIndexes(group.name, {});
}

/// For so many milliseconds items are added before the window has its turn again.
constexpr double stepTime = 20;
} // namespace

struct SessionOperations::OpenedFile {
    explicit OpenedFile(Invocation addMore) : next(std::move(addMore)) {}

    struct Item : SessionFileContent::Item {
        std::shared_future<NewItem> readAhead; ///< not valid when its file is read only as it is added
    };
    std::deque<Item> items;
    std::shared_ptr<const SavedMedia> media; ///< that the session does not know yet
    bool isWhole = false;                    ///< and so nothing has to be saved of what it brings
    JobQueue reading{1};
    PostedCall next;
};

// Here, since only this file knows what an OpenedFile is
SessionOperations::SessionOperations(SessionController& controller)
    : controller(controller), openedFile(std::make_unique<OpenedFile>([this] { AddOpenedItems(stepTime); }))
{
}

SessionOperations::~SessionOperations() = default;

SessionFileResult SessionOperations::OpenSessionFile(const std::string& path)
{
    const std::optional<std::string> document =
        WaitForDisk([&] { return BeginsLikeXml(path) ? ReadWholeFile(path) : std::nullopt; },
                    "Reading the session file...");
    if (!document)
        return SessionFileContent::NoSessionFile;
    FinishOpening();
    const std::string author = State().ownUserId.Copy();
    const SessionFileReader reader{
        author, [this](const std::string& id) { return State().FindDisplayEntry(id) != nullptr; },
        NewNoteThumbnailPath};
    SessionFileContent content = reader.Read(*document);
    if (content.result == SessionFileContent::NoSessionFile)
        return content.result;

    if (!HasItemsOrNote(State()))
        State().MarkSaved();
    openedFile->isWhole = IsReadWhole(content.result);
    const ChangeCount before = State().CountChanges();
    if (content.userData)
        SetSessionUserData(*content.userData);
    ForgetFileIndexes(State().playList);
    for (const std::string& group : content.groups)
        AddPlaylistGroup(group);
    for (const SessionFileContent::OrderedGroup& group : content.orderedGroups)
        SetOrderedGroup(group.name, group.fileMovieIndexes);
    if (content.notes)
        State().GetDisplayStore()->AppendSessionNote(FrameMarker(author, *content.notes, "LabelSession"));
    if (content.chat.starts_with(State().chatText)) // the file was saved later in the same conversation
        State().chatText = content.chat;
    else if (State().chatText.find(content.chat) == std::string::npos)
        State().chatText += content.chat;
    if (content.stereo) {
        ApplyStereo(State(), *content.stereo);
        if (content.stereo->separation)
            Sender().SendStereoDisplaySettingsV16(Room(), State().view.Copy().stereo);
    }
    for (SessionFileContent::Item& item : content.items) {
        CompleteAccount(item.options, !State().IsOffline());
        openedFile->items.push_back({std::move(item), {}});
    }
    SavedMedia media;
    for (const OpenedFile::Item& item : openedFile->items)
        if (!item.path.empty() && !item.options.hash.empty() && !item.options.transferAccount &&
            !State().playList.ContainsHash(item.options.hash))
            media.emplace(item.options.hash, item.path);
    openedFile->media = std::make_shared<const SavedMedia>(std::move(media));
    if (controller.GetServices().readsInBackground)
        ReadOpenedItemsAhead();
    if (openedFile->isWhole)
        State().ForgetWorkSince(before);
    AddOpenedItems(stepTime);
    return content.result;
}

/// Media that the session has already makes no new item, and so needs no reading.
void SessionOperations::ReadOpenedItemsAhead()
{
    const auto goOn = [this, session = controller.weak_from_this()] {
        if (const std::shared_ptr<SessionController> open = session.lock())
            openedFile->next.Request();
    };
    for (OpenedFile::Item& item : openedFile->items) {
        if (item.path.empty() || (!item.options.hash.empty() && State().playList.FindMovieIndexByHash(
                                                                    item.options.hash) != MovieIndex_Invalid))
            continue;
        const auto task = std::make_shared<std::packaged_task<NewItem()>>(
            [item = SessionFileContent::Item(item), media = openedFile->media,
             &probe = controller.GetServices().probe]() mutable {
                FollowRenderedMedia(item, *media);
                return ReadNewItem(ResolveMediaPath(item.path), item.options, probe);
            });
        item.readAhead = task->get_future();
        openedFile->reading.Add([task, goOn] {
            (*task)();
            RunLater(goOn);
        });
    }
}

/// False while a worker still reads its file, or tells it from another large one. The worker asks for the
/// next step.
bool SessionOperations::IsNextOpenedItemReady(const AddMoviesResult& result, double milliseconds)
{
    const OpenedFile::Item& item = openedFile->items.front();
    const auto goOn = [this] { openedFile->next.Request(); };
    MediaLocator& locator = controller.GetLocator();
    if (!item.readAhead.valid())
        return locator.PrepareComparing(item.path, item.options.hash, result.addedEntries, goOn);
    if (item.readAhead.wait_for(std::chrono::duration<double, std::milli>(milliseconds)) !=
        std::future_status::ready)
        return false;
    try {
        const NewItem& read = item.readAhead.get();
        return read.fingerprint.empty() ||
               locator.PrepareComparing(read.path, read.fingerprint, result.addedEntries, goOn);
    } catch (...) {
        return true; // adding it fails in the same way, and costs only this item
    }
}

void SessionOperations::AddOpenedItems(double milliseconds)
{
    OpenedFile& file = *openedFile;
    if (file.items.empty())
        return;
    const ChangeCount before = State().CountChanges();
    const LineBatch batch(Sender());
    const Stopwatch watch;
    bool isWaiting = false; // for a worker
    AddMoviesResult result;
    std::vector<std::shared_ptr<MovieAnnotations>> annotations;
    while (!file.items.empty() && watch.GetElapsedMs() < milliseconds) {
        isWaiting =
            !std::isinf(milliseconds) && !IsNextOpenedItemReady(result, milliseconds - watch.GetElapsedMs());
        if (isWaiting)
            break;
        try {
            AddOpenedItem(result, annotations);
        } catch (...) {
            LogException("Opening an item of a session file");
            annotations.resize(result.addedEntries.size(), std::make_shared<MovieAnnotations>());
        }
    }
    if (!result.addedEntries.empty())
        RegisterMovies(result.addedEntries, annotations);
    if (file.isWhole)
        State().ForgetWorkSince(before);
    if (!file.items.empty() && !isWaiting)
        file.next.Request();
}

/// The next one. What is new is put into the result, with its annotations beside it.
void SessionOperations::AddOpenedItem(AddMoviesResult& result,
                                      std::vector<std::shared_ptr<MovieAnnotations>>& annotations)
{
    OpenedFile::Item item = std::move(openedFile->items.front());
    openedFile->items.pop_front();
    if (!item.readAhead.valid())
        FollowRenderedMedia(item, *openedFile->media);
    const auto read = [&] { return &item.readAhead.get(); };
    const NewItem* readAhead = nullptr;
    if (item.readAhead.valid()) // mostly the worker has come so far
        readAhead = item.readAhead.wait_for(std::chrono::seconds(0)) == std::future_status::ready
                        ? read()
                        : WaitForDisk(read);
    for (const std::string& group : item.groups)
        AddPlaylistGroup(group);
    const size_t before = result.addedEntries.size();
    const int serial = AddMovieEntry(item.path, item.options, item.groups, false, result, readAhead);
    if (result.addedEntries.size() > before) {
        annotations.push_back(item.options.annotations);
        return;
    }
    for (const MovieIndex movie : result.knownMovies)
        State().playList.ChangeEntry(
            movie, [&](MovieListEntry& known) { known.fileMovieIndex = item.options.savedMovieIndex; },
            EntryChange::Incidental);
    AddKnownMovies(result, item.groups);
    for (const std::string& group : item.groups)
        if (!result.knownMovies.empty() && State().playList.ResolveGroupFileIndexes(group))
            Sender().SendSetPlaylistGroup(Room(), group, State().playList.GetGroupMovieIndexes(group, false));
    result.knownMovies.clear();

    // The session will have it as soon as it is numbered.
    const auto added = std::ranges::find(result.addedEntries, serial, &MovieListEntry::registrationSerial);
    if (added != result.addedEntries.end())
        MoveAnnotations(*item.options.annotations, *annotations[added - result.addedEntries.begin()]);
    else
        State().playList.ChangePendingEntry(serial, [&](OrderedMovieList::PendingEntry& waiting) {
            if (!waiting.annotations)
                waiting.annotations = std::make_shared<MovieAnnotations>();
            MoveAnnotations(*item.options.annotations, *waiting.annotations);
        });
}

bool SessionOperations::IsOpening() const
{
    return !openedFile->items.empty();
}

void SessionOperations::FinishOpening()
{
    AddOpenedItems(std::numeric_limits<double>::infinity());
}

void SessionOperations::ForgetAwaitedItems()
{
    trackerRecords.clear();
    openedFile->items.clear();
    openedFile->reading.ClearPending();
}

SessionSnapshot SessionOperations::TakeSnapshot()
{
    FinishOpening();
    return TakeSnapshotAsItIs();
}

SessionSnapshot SessionOperations::TakeSnapshotAsItIs()
{
    Preferences& preferences = Preferences::GetInstance();
    const ViewState view = State().view.Copy();
    SessionSnapshot::Stereo stereo;
    stereo.enabled = view.stereoEnabled;
    stereo.outputLayout = preferences->StereoOutputType;
    stereo.inputLayout = preferences->StereoInputType;
    stereo.aspectRatio = preferences->StereoAspectRatio;
    stereo.settings = view.stereo;
    return State().TakeSnapshot(stereo);
}

bool SessionOperations::SaveSession(const std::string& path)
{
    const SessionSnapshot snapshot = TakeSnapshot();
    if (!WaitForDisk([&] { return SaveSessionFromThread(path, snapshot); }, "Saving the session..."))
        return false;
    State().MarkSaved();
    State().MarkWritten(snapshot.changes);
    const bool hasScripts = !Preferences::GetInstance().userScripts.empty();
    const std::string document = hasScripts ? WriteSessionXml(snapshot, false) : "";
    ScriptRunner(controller).RunUserScriptsForTriggerEvent(SavedSessionEvent, &document);
    return true;
}

bool SessionOperations::SaveSessionFromThread(const std::string& path, const SessionSnapshot& snapshot)
{
    return !IsWriteProtected(path) && WriteWholeFile(path, WriteSessionXml(snapshot));
}
