#include "common/operations/FileAddition.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/FrameNumber.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Timing.h"
#include "common/foundations/Worker.h"
#include "common/media/FolderWalk.h"
#include "common/media/FoundFile.h"
#include "common/media/MediaFiles.h"
#include "common/media/SameMedia.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace
{

constexpr double requestPause = 1000;

bool IsIgnored(const std::string& path)
{
    static const std::set<std::string> names = {".svn",   "CVS", ".git",      ".cdv",      ".bzr",
                                                "_darcs", ".hg", "Thumbs.db", ".DS_Store", ".localized"};
    const std::string name = GetFileNameFromPath(path);
    return names.contains(name) || name.starts_with("._"); // what Macs put beside each file on foreign disks
}

/// The sequence becomes longer for everybody, and is played to its end. False when it has so many frames.
bool ShareLength(SessionController& controller, MovieIndex movie, int frameCount)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    const int before = playList.GetEntry(movie).totalFrames;
    if (!LengthenSequence(controller, movie, frameCount))
        return false;
    SessionSender& sender = controller.GetSender();
    const std::string& room = controller.GetSessionAddress();
    MovieListEntry item = playList.GetEntry(movie);
    // Only the length is new to the others. This user may have another rate and another path.
    if (const RemoteMovieInfo& shared = item.remoteInfo; shared.framesPerSecond > 0) {
        item.framesPerSecond = shared.framesPerSecond;
        item.fullPathFileName = shared.fullPathFileName;
    }
    sender.SendMovieInfoV21(room, movie, item);
    if (item.outFrame == before - 1) { // else somebody has chosen what is played
        ChangePlayRange(controller, movie, item.inFrame, frameCount - 1, item.playOnlyRange);
        sender.SendSetMoviePlayRange(room, movie, item.inFrame, frameCount - 1, item.playOnlyRange);
    }
    return true;
}

/// Makes the still what it would be if it were added now: of a render only the first picture may have been
/// there. False when it stays one. With a single picture more they are two boards, or two versions, that were
/// made one after the other. Others are items of their own, and some stills have drawings on further layers.
bool ProbeAsSequence(SessionController& controller, MovieListEntry& still, const std::string& path)
{
    SessionState& state = *controller.GetState();
    const SequenceFiles files(path, Preferences::GetInstance()->FramePlaybackRegEX, 0);
    const bool isItsFile = still.fullPathFileName == path && still.HasSharedMedia();
    if (!isItsFile || !BeginsImageSequence(files.GetPath(1), 0))
        return false;
    // Also by their names: a colleague's boards may be missing here, or lie elsewhere.
    const auto isItem = [&](int frame) {
        const std::string file = files.GetPath(frame), name = GetFileNameFromPath(file);
        const auto isThat = [&](const MovieListEntry& item) {
            return item.fullPathFileName == file || item.fileName == name;
        };
        return !state.playList.CollectItems(isThat).empty();
    };
    if (isItem(-1))
        return false;
    const std::vector<int> annotated = state.GetDisplayStore()->GetAnnotatedFrames(still.movieIndex);
    still.remoteInfo = {};
    return (annotated.empty() || annotated.back() == 0) &&
           controller.GetLocator().GetSearch().Probe(still, path) &&
           still.mediaKind == MediaKind_ImageSequence &&
           std::ranges::none_of(std::views::iota(1, still.totalFrames), isItem);
}

/// One of a single frame, which is lengthened next.
void BecomeSequence(MovieListEntry& still, const MovieListEntry& sequence)
{
    TakeProbedFile(still, sequence);
    still.totalFrames = 1;
    still.inFrame = still.outFrame = 0;
    if (RemoteMovieInfo& told = still.remoteInfo; told.framesPerSecond > 0) {
        told.framesPerSecond = sequence.framesPerSecond;
        told.durationScale = sequence.durationScale;
    }
}

/// A render that was still going on when it was added may have more frames now. False when it has not.
bool FollowRender(SessionController& controller, MovieIndex movie, const std::string& path)
{
    OrderedMovieList& playList = controller.GetState()->playList;
    MovieListEntry item = playList.GetEntry(movie);
    const bool wasStill = item.mediaKind != MediaKind_ImageSequence;
    if (wasStill && !ProbeAsSequence(controller, item, path))
        return false;
    const int frameCount = CountSequenceFrames(path, item.totalFrames);
    bool isLonger = false;
    RunAndWait([&] {
        if (wasStill)
            playList.ChangeEntry(movie, [&](MovieListEntry& still) { BecomeSequence(still, item); });
        isLonger = ShareLength(controller, movie, frameCount);
        if (!isLonger) // a colleague may have had the new frames before they came here
            ReadShownFilesAgain(controller, movie);
    });
    if (isLonger)
        controller.GetLocator().GetComparison().CompareBroughtFrames(movie);
    return isLonger;
}

} // namespace

FileAddition::FileAddition(SessionController& controller, const std::vector<std::string>& groups,
                           bool asBatch)
    : controller(controller), operations(controller.GetOperations()), groups(groups), asBatch(asBatch)
{
}

AddMoviesResult FileAddition::Run(const std::vector<std::string>& paths)
{
    named.insert(paths.begin(), paths.end());
    const auto isMissing = [](const MovieListEntry& item) { return item.fullPathFileName.empty(); };
    for (const MovieListEntry& item : controller.GetState()->playList.CollectItems(isMissing))
        wereMissing.insert(item.movieIndex);
    FolderWalk walk;
    walk.isStopped = [this] { return IsStopped(); };
    walk.enterFolder = [this](const std::string& folder) { return EnterFolder(folder); };
    walk.passFolder = [this](const std::string& folder) { PassFolder(folder); };
    walk.visitFile = [this](const std::string& path) { VisitFile(path); };
    walk.Run(paths);
    std::erase_if(result.locatedFiles, [this](const std::string& path) { // of folders only the rest is told
        return !named.contains(path);
    });
    RequestNumbers();
    RunAndWait([this] { operations.AddKnownMovies(result, groups); });
    return std::move(result);
}

bool FileAddition::IsStopped() const
{
    return operations.stopAdding || Worker::IsCallerStopped();
}

// -- The walk -----------------------------------------------------------------------------------------------

bool FileAddition::EnterFolder(const std::string& folder)
{
    if (IsIgnored(folder))
        return false;
    controller.GetStatusText().SetStatusText("Looking for media in " + folder + "...", {0, 128, 0}, true);
    return true;
}

void FileAddition::PassFolder(const std::string& folder)
{
    // Whole disks have folders that only the system may read, and no media in them.
    const std::string name = GetFileNameFromPath(folder);
    if (!name.starts_with('.') && name != "lost+found")
        result.notAddedFiles.push_back(folder);
}

void FileAddition::VisitFile(const std::string& path)
{
    if (IsIgnored(path) || laterFrames.contains(path))
        return;
    try {
        if (HasMediaExtension(path))
            return AddMedia(path);
    } catch (...) {
        LogException("Adding a file");
    }
    result.notAddedFiles.push_back(path);
}

// -- One file -----------------------------------------------------------------------------------------------

void FileAddition::AddMedia(const std::string& path)
{
    std::optional<NewItem> read;
    if (!ReadNewMedia(path, read)) {
        if (!IsStopped())
            result.notAddedFiles.push_back(path);
        return;
    }
    const size_t known = result.knownMovies.size();
    const size_t present = result.alreadyPresentFiles.size(); // not what was located just now
    operations.AddMovieEntry(path, {}, groups, false, result, read ? &*read : nullptr);
    if (!asBatch && Stopwatch::NowMs() - lastRequest >= requestPause)
        RequestNumbers();
    if (result.knownMovies.size() > known && result.alreadyPresentFiles.size() > present)
        TakePresentMedia(path);
    LeaveOutLaterFrames(path);
}

/// Not all is a duplicate: the rest of a render is new, and with one missing file those beside it are found.
void FileAddition::TakePresentMedia(const std::string& path)
{
    const MovieIndex movie = result.knownMovies.back();
    const std::string file = result.alreadyPresentFiles.back();
    const bool isLocated = wereMissing.contains(movie) &&
                           controller.GetState()->playList.GetEntry(movie).fullPathFileName == file;
    if (isLocated)
        result.locatedFiles.push_back(file);
    if (FollowRender(controller, movie, path) || isLocated)
        result.alreadyPresentFiles.pop_back();
}

/// Media that the session does not know yet, read ahead. False when the adding is stopped meanwhile, or the
/// disk does not answer.
bool FileAddition::ReadNewMedia(const std::string& path, std::optional<NewItem>& read) const
{
    const auto isStopped = [this] { return IsStopped(); };
    const std::optional<std::string> hash = ReadUnlessSilent(
        {path}, [path] { return ComputeFileFingerprint(ResolveMediaPath(path)); }, isStopped);
    if (!hash || controller.GetState()->playList.ContainsHash(*hash))
        return hash.has_value();
    const auto readItem = [path, &probe = controller.GetServices().probe] {
        return ReadNewItem(ResolveMediaPath(path), {}, probe);
    };
    read = ReadUnlessSilent({path}, readItem, isStopped);
    if (read)
        read->match = controller.GetLocator().GetMatching().ClassifyMovieToAdd(
            {.path = read->path, .content = read->entry.copy});
    return read.has_value();
}

/// The other files of the image sequence that begins with this one. Of those that the user has selected, the
/// first after a gap begins an item of its own.
void FileAddition::LeaveOutLaterFrames(const std::string& path)
{
    const std::string pattern = Preferences::GetInstance()->FramePlaybackRegEX;
    const std::optional<NumberedName> name = FindFrameNumber(GetFileNameFromPath(path), pattern);
    const int count = name ? GetSequenceLength(path) : 0;
    bool isInRow = true;
    for (int frame = 1; frame < count; ++frame) {
        std::string later = JoinPath(GetParentDirectory(path), name->MakeName(name->number + frame));
        const bool isNamed = named.contains(later);
        isInRow = isInRow && isNamed;
        if (!isNamed || isInRow)
            laterFrames.insert(std::move(later));
    }
}

/// Of the item that the file has just become, or was already. 0 when that is no image sequence.
int FileAddition::GetSequenceLength(const std::string& path) const
{
    const auto count = [](const MovieListEntry& item) {
        return item.mediaKind == MediaKind_ImageSequence ? item.totalFrames : 0;
    };
    if (!result.addedEntries.empty() && result.addedEntries.back().fullPathFileName == path)
        return count(result.addedEntries.back());
    const OrderedMovieList& playList = controller.GetState()->playList;
    const std::string fingerprint =
        ReadUnlessSilent({path}, [path] { return ComputeFileFingerprint(path); }).value_or("");
    MovieListEntry file;
    file.SetFullPath(path);
    int frames = 0;
    for (auto& [movie, item] : playList.CollectEntriesWithHash(fingerprint))
        if (IsSameMedia(item, file))
            frames = std::max(frames, count(item));
    for (MovieListEntry& item : playList.CollectPendingWithHash(fingerprint))
        if (IsSameMedia(item, file))
            frames = std::max(frames, count(item));
    // One that was rendered again has yet to get its new content, and may have become longer.
    for (const MovieIndex movie : playList.FindMovieIndexesByPath(path))
        if (const int known = count(playList.GetEntry(movie)); known > 0)
            frames = std::max(frames, CountSequenceFrames(path, known));
    return frames;
}

void FileAddition::RequestNumbers()
{
    const auto first = result.addedEntries.begin() + static_cast<ptrdiff_t>(requested);
    const std::vector<MovieListEntry> waiting(first, result.addedEntries.end());
    if (waiting.empty())
        return;
    requested = result.addedEntries.size();
    RunAndWait([&] { operations.RegisterMovies(waiting); });
    lastRequest = Stopwatch::NowMs();
}
