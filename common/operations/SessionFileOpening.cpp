#include "common/operations/SessionFileOpening.h"

#include "common/annotations/JoinNotes.h"
#include "common/annotations/MissingPart.h"
#include "common/documents/SessionFile.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/FileReader.h"
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/foundations/Worker.h"
#include "common/media/FoundFile.h"
#include "common/media/KnownMedia.h"
#include "common/media/MediaFiles.h"
#include "common/media/MediaOnDisk.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/operations/Transfers.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/session/ChatLog.h"
#include "common/session/MovieAnnotations.h"
#include "common/session/SessionNotes.h"
#include "common/session/SessionState.h"
#include "common/transfer/S3Account.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <iterator>
#include <limits>

namespace
{

void ApplyStereo(SessionController& controller, const SessionFileContent::Stereo& stereo)
{
    Preferences& preferences = Preferences::GetInstance();
    SessionState& state = *controller.GetState();
    const bool is360 = state.view.Copy().is360;
    state.view->stereoEnabled = stereo.enabled && !is360;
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
void CompleteAccount(AddMovieOptions& options, const SessionState& state, const KnownMedia& media)
{
    Preferences& preferences = Preferences::GetInstance();
    if (options.trackerIds.shotgunSource.empty())
        options.trackerIds.shotgunSource = std::string(preferences->ShotgunUrl);
    // A new session has other keys, and nobody could read what was enciphered with those of the former one.
    if (options.transferAccount && options.transferAccount->HoldsEncipheredMedia())
        options.transferAccount.reset();
    if (!options.transferAccount)
        return;
    FileTransferAccount& account = *options.transferAccount;
    if (auto* const s3 = dynamic_cast<S3Account*>(&account); s3 && s3->secretAccessKey.empty())
        s3->secretAccessKey = FindSavedS3Secret(*s3);
    const std::string scheme = StringToLower(account.url.scheme);
    if (!options.trackerIds.HasSignedLinks() || (scheme != "http" && scheme != "https" && scheme != "ss"))
        return;
    account.savedUrl = account.url;
    account.url = URL();
    if (!state.IsOffline())
        account.encryptFiles = options.trackerIds.shotgunVersionId != -1 ? preferences->ShotgunEncryptAtRest
                                                                         : preferences->ftrackEncryptAtRest;
    // The tracker may have another film for the version now. But a colleague's item may not tell its version
    // here: then nothing but the hash shows that it is the same.
    const KnownMedia::Media* const same = media.Find(options);
    const LockedEntry known =
        state.playList.GetLockedEntry(same && same->isPresent ? same->movieIndex : MovieIndex_Invalid);
    if (!known || known->trackerIds.HasSignedLinks()) {
        options.hash.clear();
        options.copy = {};
    }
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

/// Whoever has joined again opens what they saved before. It may be of the same conversation.
void AddChat(std::string& chat, const std::string& saved)
{
    const std::string known = WithoutTimes(chat), added = WithoutTimes(saved);
    if (known.find(added) != std::string::npos)
        return;
    if (added.starts_with(known)) // saved later
        chat.clear();
    chat += saved;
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

/// A sequence has no file to be known by: it is what its name and its films say, or have said before somebody
/// edited it. One that this session file has brought is another one. `films`: their serials.
MovieIndex FindSequence(const OrderedMovieList& playList, const std::string& name,
                        const std::vector<int>& films)
{
    if (films.empty())
        return MovieIndex_Invalid;
    const auto getLabel = [](const std::string& fileName) {
        return fileName.substr(0, fileName.find(".ref"));
    };
    const std::vector<std::string> names = GetSequenceMembers(name);
    const auto isSame = [&](const std::string& other) {
        const std::vector<std::string> members = GetSequenceMembers(other);
        bool areSame = getLabel(other) == getLabel(name) && members.size() == films.size();
        for (size_t place = 0; areSame && place < films.size(); ++place) {
            const LockedEntry film = playList.FindEntryBySequenceCrc(members[place]);
            const bool hasLeft = !film || films[place] == -1;
            areSame =
                hasLeft ? members[place].starts_with(names[place]) : film->registrationSerial == films[place];
        }
        return areSame;
    };
    for (const MovieIndex movie : playList.GetPlayList())
        if (const LockedEntry item = playList.GetLockedEntry(movie);
            item->IsRefFile() && item->fileMovieIndex == -1 &&
            (isSame(item->fileName) || std::ranges::any_of(item->formerNames, isSame)))
            return movie;
    return MovieIndex_Invalid;
}

/// The session's media was rendered again since the file was saved. This user may only have the former one,
/// or a proxy of it, and so has the server.
void BelongToRendering(AddMovieOptions& options, const MediaContent& rendering)
{
    options.hash = rendering.hash;
    options.fullHash = rendering.fullHash;
    options.age = {};
    options.transferAccount.reset();
    options.announcedPath.clear(); // the former media may still lie there
}

/// The item as it was saved, with its file away. What this user had not looked at may lie where somebody else
/// has it.
MovieListEntry DescribeSaved(const SessionFileContent::Item& item)
{
    const bool isElsewhere = item.path.empty() && !Preferences::GetInstance()->IgnoreFileOwnerLocation;
    return DescribeNewItem(isElsewhere ? item.options.announcedPath : item.path, item.options);
}

/// Where the file may lie that is not at its place: the path may be spelt otherwise, or have travelled with
/// the session file.
std::string FindOtherPlace(const MovieListEntry& saved, const std::string& sessionFile)
{
    const MediaContent known = saved.copy.hash.empty() ? saved.GetContent() : MediaContent(saved.copy);
    const auto find = [path = saved.missingFilePath, sessionFile, copy = known] {
        const std::string resolved = ResolveMediaPath(path);
        return IsReadable(resolved) ? resolved : FindBeside(sessionFile, path, copy);
    };
    return ReadUnlessSilent({saved.missingFilePath, sessionFile}, find).value_or("");
}

/// The item as this user had it, and as whoever saved it had it. What lies at somebody else's path on this
/// computer's own disk may be another film. So nothing is known of it, and it is no new rendering.
std::vector<MovieListEntry> DescribePlaces(const MovieListEntry& saved, MediaSearch& search)
{
    MovieListEntry own = saved, theirs = saved;
    const bool isKnown = search.filmsHere.Recall(own);
    if (isKnown && own.missingFilePath == saved.missingFilePath)
        return {own};
    if (saved.HasSharedMedia() && !IsOnSharedDisk(saved.missingFilePath))
        theirs.copy = {};
    return isKnown ? std::vector{own, theirs} : std::vector{theirs};
}

/// The very film is better than what may be a new rendering of it. `saved` becomes the item as it was in the
/// place where that was found.
std::optional<MovieListEntry> FindSavedFile(MovieListEntry& saved, const std::string& sessionFile,
                                            MediaSearch& search)
{
    const std::vector<MovieListEntry> places = DescribePlaces(saved, search);
    const std::string there = saved.missingFilePath;
    std::optional<MovieListEntry> found;
    for (const MovieListEntry& place : places) {
        MovieListEntry sought = place;
        sought.remoteInfo.fullPathFileName = there;
        std::optional<MovieListEntry> file = search.FindOwn(sought, {});
        const bool isVeryFilm = file && !file->HasDifferingMedia();
        if (!file || (found && !isVeryFilm))
            continue;
        found = std::move(file);
        saved = place;
        if (isVeryFilm)
            break;
    }
    if (found)
        return found;
    const std::string other = FindOtherPlace(saved, sessionFile);
    const bool isElsewhere = !other.empty() && other != saved.missingFilePath;
    saved = isElsewhere ? places.back() : places.front();
    if (!isElsewhere)
        return {};
    saved.missingFilePath = other;
    return search.FindOwn(saved, {});
}

/// Opening a session file is the return of a disk. `isNamedByWhole`: links of the session file name the item
/// by the hash of its whole file.
NewItem FindSavedItem(MovieListEntry saved, const AddMovieOptions& options, const std::string& sessionFile,
                      bool isNamedByWhole, MediaLocator& locator)
{
    const std::optional<MovieListEntry> found = FindSavedFile(saved, sessionFile, locator.GetSearch());
    if (found && BecomeFound(saved, *found, true))
        saved.uploaded = false;      // the server has the former one
    if (saved.HasDifferingMedia()) { // the range is that of the others' pictures, which may be more
        saved.inFrame = options.inFrame;
        saved.outFrame = options.outFrame;
    }
    saved.ocioColourSpace = options.ocioColourSpace;
    if (isNamedByWhole && found)
        saved.GetFullHash();
    NewItem item{saved.fullPathFileName, options.hash, saved, true, {}};
    item.match.file = {.path = saved.fullPathFileName, .content = saved.copy, .saved = saved};
    if (found)
        locator.GetMatching().ReadContentOf(item.match.file);
    return item;
}

NewItem ReadItem(const SessionFileContent::Item& item, SessionController& controller)
{
    NewItem found = ReadNewItemUnlessSilent(item.path, item.options, controller.GetServices().probe);
    found.match.file = {.path = found.path, .content = found.entry.copy, .saved = found.entry};
    if (!found.path.empty())
        controller.GetLocator().GetMatching().ReadContentOf(found.match.file);
    return found;
}

/// Last come those that have no place in the order yet.
std::vector<MovieIndex> GetMovies(const OrderedMovieList& playList)
{
    std::vector<MovieIndex> movies = playList.GetPlayList();
    std::ranges::copy(playList.GetUnorderedMovies(), std::back_inserter(movies));
    return movies;
}

/// For so many milliseconds items are added before the window has its turn again.
constexpr double stepTime = 20;
/// So many between two requests for numbers.
constexpr double requestPause = 1000;

} // namespace

SessionFileOpening::SessionFileOpening(SessionController& controller)
    : controller(controller), state(*controller.GetState()), next([this] { AddItems(stepTime); }),
      orderRequest([this] { SendOrder(); })
{
}

SessionFileResult SessionFileOpening::Open(const std::string& path)
{
    const auto read = [&] {
        controller.GetLocator().GetSearch().filmsHere.Refresh();
        return BeginsLikeXml(path) ? ReadWholeFile(path) : std::nullopt;
    };
    const std::optional<std::string> document = WaitForDisk(read, "Reading the session file...");
    if (!document)
        return SessionFileContent::NoSessionFile;
    AddAllButFilms();
    SessionOperations& operations = controller.GetOperations();
    const std::string author = state.ownUserId.Copy();
    const SessionFileReader reader{author,
                                   [this](std::unique_ptr<IDisplayEntry> drawing) {
                                       return TakeMissingPart(*state.GetDisplayStore(), std::move(drawing));
                                   },
                                   NewNoteThumbnailPath};
    // The drawings of a long series take seconds.
    SessionFileContent content =
        WaitForDisk([&] { return reader.Read(*document); }, "Reading the session file...");
    if (content.result == SessionFileContent::NoSessionFile)
        return content.result;

    const bool isAdded = !IsOver() || HasItemsOrNote(state);
    if (!isAdded)
        state.MarkSaved();
    const bool isOwnFile = // else what it brings is not in the session's own file yet
        path == state.sessionFilePath || (!isAdded && !Preferences::IsAutoSavePath(path));
    isSaved = IsReadWhole(content.result) && isOwnFile && (films.empty() || isSaved);
    const ChangeCount before = state.CountChanges();
    if (content.userData)
        operations.SetSessionUserData(*content.userData);
    ForgetFileIndexes(state.playList);
    for (Item& film : films)
        film.options.savedMovieIndex = -1;
    for (const std::string& group : content.groups)
        operations.AddPlaylistGroup(group);
    for (const SessionFileContent::OrderedGroup& group : content.orderedGroups)
        operations.SetOrderedGroup(group.name, group.fileMovieIndexes);
    state.playList.RememberRemovedShotgunVersions(content.removedShotgunVersions);
    if (content.notes)
        state.GetDisplayStore()->AppendSessionNote(FrameMarker(author, *content.notes, "LabelSession"));
    AddChat(state.chatText, content.chat);
    if (content.stereo && !isAdded) { // else what is being looked at stays: drawings would lie elsewhere
        ApplyStereo(controller, *content.stereo);
        if (content.stereo->separation)
            controller.GetSender().SendStereoDisplaySettingsV16(controller.GetSessionAddress(),
                                                                state.view.Copy().stereo);
    }
    const KnownMedia known(state.playList);
    TakeItems(std::move(content.items), known);
    for (Item& item : items)
        if (const KnownMedia::Media* const same = known.Find(item.options);
            same && !same->isPresent && !item.options.hash.empty())
            BelongToRendering(item.options, state.playList.GetLockedEntry(same->movieIndex)->GetContent());
    ReadAhead(known, path);
    if (isSaved)
        state.ForgetWorkSince(before);
    lastRequest = 0; // the first are there at once
    AddItems(stepTime);
    return content.result;
}

/// What begins alike can only be told apart by the numbers that the items have in the file.
void SessionFileOpening::FindFilms(std::vector<Item>& items)
{
    const auto getMembers = [](const Item& item) { return GetSequenceMembers(item.options.fileName); };
    if (std::ranges::all_of(items, &std::vector<std::string>::empty, getMembers))
        return;
    OrderedMovieList saved;
    std::vector<NewMovieRecord> records;
    std::map<MovieIndex, int> places = {{MovieIndex_Invalid, -1}};
    std::map<std::string, int> found; // a film may be in many sequences, and searching takes long
    for (const Item& item : items) {
        MovieListEntry film;
        film.fileName = item.options.fileName;
        film.SetContent(item.options.GetContent());
        film.formerContents = item.options.formerContents;
        const int number = item.options.savedMovieIndex; // former programs have not written any
        const MovieIndex movie = MovieIndex::FromNumber(number == -1 ? item.place : number);
        records.push_back({film.registrationSerial, film.fileName, film.hash, movie});
        places.emplace(movie, item.place);
        saved.AddPendingEntry(film);
    }
    saved.RegisterPendingMovies(records);
    for (Item& item : items) {
        std::vector<std::string> members = getMembers(item);
        for (std::string& crc : members) {
            if (!found.contains(crc))
                found[crc] = places[saved.FindEntryBySequenceCrc(crc)->movieIndex];
            item.films.push_back(found[crc]);
            if (const size_t end = crc.find('-'); end != std::string::npos)
                crc.resize(end + 1); // here the number may mean another one: it waits for its own
        }
        if (members.empty())
            continue;
        item.options.fileName = WithSequenceMembers(item.options.fileName, members);
        item.path = JoinPath(GetParentDirectory(item.path), LocalFileName(item.options.fileName));
    }
}

void SessionFileOpening::TakeItems(std::vector<SessionFileContent::Item> read, const KnownMedia& known)
{
    std::vector<Item> added;
    for (SessionFileContent::Item& item : read) {
        added.push_back({std::move(item), {}, static_cast<int>(serials.size()), {}});
        serials.push_back(-1);
    }
    FindFilms(added);
    // Only when its films have been added, it can be told whether the session has a sequence.
    const auto isSequence = [&](MovieIndex movie) {
        return state.playList.GetLockedEntry(movie)->IsRefFile();
    };
    if (std::ranges::any_of(state.playList.GetPlayList(), isSequence))
        std::ranges::stable_sort(added, {}, [](const Item& item) {
            const int last = item.films.empty() ? -1 : std::ranges::max(item.films);
            return std::pair(std::max(item.place, last), !item.films.empty());
        });
    for (Item& item : added) {
        CompleteAccount(item.options, state, known);
        items.push_back(std::move(item));
    }
}

/// Media that the session has from the same file needs no reading. Another file has to be compared with it,
/// and may lie on a silent drive.
void SessionFileOpening::ReadAhead(const KnownMedia& known, const std::string& sessionFile)
{
    std::set<std::string> links;
    std::map<int, MovieListEntry> saved;
    for (const Item& item : items) {
        links.insert(item.options.linkedHash);
        if (!item.options.hash.empty())
            saved.emplace(item.place, DescribeSaved(item));
    }
    links.erase("");
    MediaLocator& locator = controller.GetLocator();
    locator.GetSearch().SetComing(saved);
    for (Item& item : items) {
        const auto entry = saved.find(item.place);
        const bool isKnown = entry != saved.end();
        if (known.IsAt(item.options.hash, item.path) ||
            (isKnown ? entry->second.missingFilePath : item.path).empty())
            continue;
        if (isKnown)
            ReadSoon(reading, item,
                     [=, &locator, entry = entry->second, options = item.options,
                      isNamedByWhole = links.contains(item.options.fullHash)] {
                         return FindSavedItem(entry, options, sessionFile, isNamedByWhole, locator);
                     });
        else
            ReadSoon(reading, item,
                     [this, item = SessionFileContent::Item(item)] { return ReadItem(item, controller); });
    }
}

/// On a worker, which then asks for the next step.
void SessionFileOpening::ReadSoon(JobQueue& queue, Item& item, std::function<NewItem()> read)
{
    const auto task = std::make_shared<std::packaged_task<NewItem()>>(std::move(read));
    item.readAhead = task->get_future();
    queue.Add([this, task, session = controller.weak_from_this()] {
        (*task)();
        RunLater([this, session] {
            if (const std::shared_ptr<SessionController> open = session.lock())
                next.Request();
        });
    });
}

/// Waits so many milliseconds for the worker that reads the item's file.
static bool IsRead(const std::shared_future<NewItem>& file, double milliseconds, bool isFilm = false)
{
    const auto wait = [&](double limit) {
        return file.wait_for(std::chrono::duration<double, std::milli>(limit)) == std::future_status::ready;
    };
    if (!file.valid() || wait(std::isinf(milliseconds) ? 0 : milliseconds)) // mostly it has come so far
        return true;
    if (!std::isinf(milliseconds))
        return false;
    const auto read = [&] {
        while (!wait(20) && !Worker::IsCallerStopped()) {
        }
        return wait(0);
    };
    return isFilm ? WaitForFilms(read) : WaitForDisk(read);
}

/// Adds the queue's first item, or has it compared before with what begins like it in the session.
void SessionFileOpening::TakeFirst(std::deque<Item>& queue)
{
    Item& item = queue.front();
    const auto isPlayed = [&](const Item& film) { return std::ranges::count(item.films, film.place) > 0; };
    if (&queue != &films && std::ranges::any_of(films, isPlayed)) {
        films.push_back(std::move(item));
        queue.pop_front();
        return;
    }
    try {
        std::optional<NewItem> read;
        if (item.readAhead.valid()) {
            read = item.readAhead.get();
            read->entry.fileMovieIndex = read->match.file.saved.fileMovieIndex = item.options.savedMovieIndex;
            if (CompareFirst(queue, *read))
                return;
        }
        AddItem(item, read ? &*read : nullptr);
        if (isSaved && MayDraw(state)) // else it is not the session's own file
            state.savedItems.insert(serials[item.place]);
    } catch (...) {
        LogException("Opening an item of a session file");
    }
    controller.GetLocator().GetSearch().HasCome(item.place);
    queue.pop_front(); // not before: while its disk is silent the user may save a copy and quit
}

/// False when that is done, and nothing has changed since.
bool SessionFileOpening::CompareFirst(std::deque<Item>& queue, const NewItem& read)
{
    MediaLocator& locator = controller.GetLocator();
    const std::vector<FileMatch::Candidate> alike = locator.GetMatching().DescribeCandidates(read.match.file);
    if (alike == read.match.candidates)
        return false;
    // What the file itself has twice keeps its place in the order.
    const bool wasThere = std::ranges::count(alike, -1, &FileMatch::Candidate::savedMovieIndex) > 0;
    const bool isFilm = &queue == &films || (read.entry.IsMovie() && wasThere);
    ReadSoon(isFilm ? comparingFilms : comparing, queue.front(), [read = NewItem(read), &locator]() mutable {
        read.match = locator.GetMatching().ClassifyMovieToAdd(read.match.file);
        return read;
    });
    if (isFilm && &queue != &films) {
        films.push_back(std::move(queue.front()));
        queue.pop_front();
    }
    return true;
}

void SessionFileOpening::AddItems(double milliseconds, bool withFilms)
{
    if (IsOver() || !state.IsSessionActive()) // nobody would number them, or they would lose their drawings
        return;
    const ChangeCount before = state.CountChanges();
    const LineBatch batch(controller.GetSender());
    const Stopwatch watch;
    bool isWaiting = false; // for a worker
    while (!isWaiting && !(withFilms ? IsOver() : items.empty()) && watch.GetElapsedMs() < milliseconds) {
        const double left = milliseconds - watch.GetElapsedMs();
        if (!films.empty() && IsRead(films.front().readAhead, items.empty() ? left : 0, true))
            TakeFirst(films);
        else if (!items.empty() && IsRead(items.front().readAhead, left))
            TakeFirst(items);
        else
            isWaiting = true;
    }
    // Nobody else has to hear of it off line.
    if (items.empty() || !state.IsInRoom() || Stopwatch::NowMs() - lastRequest >= requestPause)
        RequestNumbers();
    if (IsOver())
        NameSequences(); // their last films may be ones that the session had
    if (isSaved)
        state.ForgetWorkSince(before);
    if (items.empty()) // the frame that is shown may have got drawings, notes and a look
        for (const SessionChange change : {SessionChange::Drawings, SessionChange::Colours})
            controller.GetView().OnSessionChange(change);
    TellOfAwaited();
    if (!IsOver() && !isWaiting)
        next.Request();
}

/// Until then they and their notes are missing. Of a large film on a slow disk that may take minutes.
void SessionFileOpening::TellOfAwaited()
{
    std::string text;
    if (!items.empty())
        text = "Reading " + items.front().options.fileName +
               ". Items of the session file still to come: " + std::to_string(items.size()) + ".";
    else if (!films.empty())
        text = "Comparing " + films.front().options.fileName +
               " with a film in the session that begins alike. Then its notes are added.";
    controller.GetStatusText().SetStatusText(text, {0, 128, 0}, true);
}

void SessionFileOpening::AddItem(Item& item, const NewItem* readAhead)
{
    SessionOperations& operations = controller.GetOperations();
    for (const std::string& group : item.groups)
        operations.AddPlaylistGroup(group);
    AddMoviesResult result;
    int serial = -1;
    const std::string& name = readAhead ? readAhead->entry.fileName : item.options.fileName;
    std::vector<int> played;
    for (const int place : item.films)
        played.push_back(place == -1 ? -1 : serials[place]);
    if (const MovieIndex sequence = FindSequence(state.playList, name, played);
        sequence != MovieIndex_Invalid)
        result.knownMovies = {sequence};
    else
        serial = operations.AddMovieEntry(item.path, item.options, item.groups, false, result, readAhead);
    if (!result.addedEntries.empty()) {
        const MovieListEntry& added = result.addedEntries.front();
        state.playList.AddPendingEntry(added, item.options.annotations);
        unnumbered.insert(added.registrationSerial);
        if (added.fullPathFileName.empty())
            missing.insert(added.registrationSerial);
        if (!item.films.empty())
            newSequences.emplace(added.registrationSerial, item.films);
        if (!newItems.empty() && item.place < newItems.rbegin()->first)
            lateItems.insert(added.registrationSerial);
        newItems[item.place] = serials[item.place] = added.registrationSerial;
        return;
    }
    serials[item.place] = serial;
    for (const MovieIndex movie : result.knownMovies) {
        serials[item.place] = state.playList.GetLockedEntry(movie)->registrationSerial;
        state.playList.ChangeEntry(
            movie, [&](MovieListEntry& known) { known.fileMovieIndex = item.options.savedMovieIndex; },
            EntryChange::Incidental);
    }
    operations.AddKnownMovies(result, item.groups);
    for (const std::string& group : item.groups)
        if (!result.knownMovies.empty() && state.playList.ResolveGroupFileIndexes(group))
            controller.GetSender().SendSetPlaylistGroup(controller.GetSessionAddress(), group,
                                                        state.playList.GetGroupMovieIndexes(group, false));

    // The session will have it as soon as it is numbered.
    state.playList.ChangePendingEntry(serial, [&](OrderedMovieList::PendingEntry& waiting) {
        if (!waiting.annotations)
            waiting.annotations = std::make_shared<MovieAnnotations>();
        MoveAnnotations(*item.options.annotations, *waiting.annotations);
    });
}

void SessionFileOpening::RequestNumbers()
{
    const std::set<int> serials = std::exchange(unnumbered, {});
    std::vector<MovieListEntry> entries;
    for (const OrderedMovieList::PendingEntry& waiting : state.playList.CopyPendingEntries())
        if (serials.contains(waiting.entry.registrationSerial)) // else its room was closed meanwhile
            entries.push_back(waiting.entry);
    if (entries.empty())
        return;
    lastRequest = Stopwatch::NowMs();
    if (state.IsInRoom())
        controller.GetSender().SendRegisterMoviesV13(controller.GetSessionAddress(), entries);
    else
        controller.GetOperations().SetupWaitingItems();
}

bool SessionFileOpening::PlaceLateItems(std::vector<MovieIndex>& order)
{
    if (lateItems.empty())
        return false;
    const std::vector<MovieIndex> before = order;
    std::map<int, int> places;
    for (const auto& [place, serial] : newItems)
        places[serial] = place;
    for (const int serial : std::exchange(lateItems, {})) {
        const auto late = std::ranges::find(order, state.playList.FindMovieIndexBySerial(serial));
        if (late == order.end()) { // it has no number yet
            lateItems.insert(serial);
            continue;
        }
        const auto next = std::find_if(order.begin(), late, [&](MovieIndex movie) {
            const auto place = places.find(state.playList.GetLockedEntry(movie)->registrationSerial);
            return place != places.end() && place->second > places[serial];
        });
        std::rotate(next, late, late + 1);
    }
    return order != before;
}

/// A film may have been moved to the place of an item that came before its own. And what an item is compared
/// with may have been rendered again since the file was saved.
void SessionFileOpening::SettleItems()
{
    if (!IsOver() || state.playList.HasPendingEntries())
        return;
    std::vector<MovieIndex> movies;
    for (const int serial : std::exchange(missing, {}))
        movies.push_back(state.playList.FindMovieIndexBySerial(serial));
    controller.GetLocator().GetReturnedFiles().Take(movies);
    for (const MovieIndex movie : GetMovies(state.playList)) {
        const std::string name = state.playList.GetLockedEntry(movie)->linkedHash;
        const MediaContent linked = state.playList.GetLinkedEntry(movie)->GetContent();
        if (!linked.hash.empty() && name != linked.hash && name != linked.fullHash)
            controller.GetOperations().LinkMovies(movie, state.playList.GetLinkedEntry(movie)->movieIndex);
    }
}

void SessionFileOpening::NameSequences()
{
    if (newSequences.empty())
        return;
    std::map<int, MovieIndex> numbers;
    for (const MovieIndex movie : GetMovies(state.playList))
        numbers[state.playList.GetLockedEntry(movie)->registrationSerial] = movie;
    const auto find = [&](int serial) {
        const auto found = numbers.find(serial);
        return found == numbers.end() ? MovieIndex_Invalid : found->second;
    };
    std::erase_if(newSequences, [&](const auto& each) {
        const MovieIndex sequence = find(each.first);
        std::vector<MovieIndex> played;
        for (const int place : each.second) {
            const int serial = place == -1 ? -1 : serials[place];
            played.push_back(find(serial));
            const bool isComing = serial != -1 || (place != -1 && !IsOver());
            if (played.back() == MovieIndex_Invalid && isComing)
                return false;
        }
        if (sequence == MovieIndex_Invalid)
            return false;
        NameSequenceMembers(controller, sequence, played);
        return true;
    });
}

void SessionFileOpening::SendOrder()
{
    if (lateItems.empty())
        return;
    std::vector<MovieIndex> order = GetMovies(state.playList);
    if (PlaceLateItems(order) && MayChangePlaylist(state))
        controller.GetSender().SendSetPlaylist(controller.GetSessionAddress(), order);
}

bool SessionFileOpening::Finish()
{
    AddItems(std::numeric_limits<double>::infinity());
    return IsOver();
}

void SessionFileOpening::AddAllButFilms()
{
    AddItems(std::numeric_limits<double>::infinity(), false);
}

void SessionFileOpening::Forget()
{
    if (!IsOver()) {
        films.clear();
        items.clear();
        TellOfAwaited();
    }
    controller.GetLocator().GetSearch().SetComing({});
    missing.clear();
    unnumbered.clear();
    lateItems.clear();
    newSequences.clear();
    reading.ClearPending();
    comparingFilms.ClearPending();
}

std::vector<OrderedMovieList::PendingEntry> SessionFileOpening::DescribeAwaited() const
{
    std::vector<OrderedMovieList::PendingEntry> awaited;
    const auto describe = [&](const Item& item) {
        MovieListEntry entry = DescribeNewItem(item.path, item.options);
        entry.transferAccount = entry.transferAccount->Clone();
        entry.pendingGroupNames = item.groups;
        awaited.push_back({std::move(entry), item.options.annotations});
    };
    std::ranges::for_each(films, describe);
    std::ranges::for_each(items, describe);
    return awaited;
}
