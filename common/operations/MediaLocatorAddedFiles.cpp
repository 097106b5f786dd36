// What a file that is being added means for the session.
#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/MediaOnDisk.h"
#include "common/operations/NewItem.h"
#include "common/operations/SameMedia.h"
#include "common/operations/SessionController.h"
#include "common/protocol/SessionSender.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <iterator>
#include <utility>

std::vector<MovieListEntry> MediaLocator::CollectAlikeItems(const std::string& hash,
                                                            const std::string& path) const
{
    std::vector<MovieListEntry> items;
    for (auto& [movie, item] : controller.GetState()->playList.CollectEntriesWithHash(hash))
        items.push_back(std::move(item));
    std::ranges::stable_sort(items, std::greater(),
                             [&](const MovieListEntry& item) { return CountKnownNames(item, path); });
    return items;
}

/// Those with the fingerprint that the file has or had, and the one that lies at its place. Last come those
/// that wait for their numbers.
std::vector<MovieListEntry> MediaLocator::CollectCandidates(const AddedFile& file) const
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    std::vector<MovieListEntry> items, waiting;
    std::set<std::string> hashes = {file.savedHash, file.content.hash, file.decipheredHash};
    for (const MediaContent& former : file.formerContents)
        hashes.insert(former.hash);
    for (const std::string& hash : hashes) {
        if (hash.empty())
            continue;
        std::ranges::move(CollectAlikeItems(hash, file.path), std::back_inserter(items));
        std::ranges::move(playList.CollectPendingWithHash(hash), std::back_inserter(waiting));
    }
    for (const MovieIndex movie : playList.FindMovieIndexesByPath(file.path)) {
        const MovieListEntry item = playList.GetEntry(movie);
        if (item.HasSharedMedia() && std::ranges::count(items, movie, &MovieListEntry::movieIndex) == 0)
            items.push_back(item); // it was rendered again
    }
    if (file.fetchedFor == MovieIndex_Invalid)
        std::ranges::move(waiting, std::back_inserter(items));
    else
        std::erase_if(items, [&](const MovieListEntry& item) {
            return item.movieIndex == file.fetchedFor || item.fullPathFileName.empty();
        });
    return items;
}

static std::vector<FileMatch::Candidate> Describe(const std::vector<MovieListEntry>& items)
{
    std::vector<FileMatch::Candidate> candidates;
    for (const MovieListEntry& item : items)
        candidates.push_back({item.registrationSerial, item.fileMovieIndex, item.fullPathFileName});
    return candidates;
}

static void SetItem(FileMatch& match, FileMatch::Kind kind, const MovieListEntry& item)
{
    match.kind = kind;
    match.movieIndex = item.movieIndex;
    if (item.movieIndex == MovieIndex_Invalid)
        match.registrationSerial = item.registrationSerial;
}

std::vector<FileMatch::Candidate> MediaLocator::DescribeCandidates(const AddedFile& file) const
{
    return Describe(CollectCandidates(file));
}

static MovieListEntry MakeItem(const AddedFile& file)
{
    MovieListEntry item;
    item.fileMovieIndex = file.savedMovieIndex;
    item.SetFullPath(file.path);
    item.copy = {file.content};
    if (!file.savedName.empty())
        item.fileName = file.savedName;
    if (file.isStandIn) // its own content says nothing about the item
        item.missingFilePath = std::exchange(item.fullPathFileName, "");
    return item;
}

/// The item that has this file. Two have it when one's film was moved over the other's.
static std::vector<MovieListEntry>::iterator FindItemAt(const AddedFile& file,
                                                        std::vector<MovieListEntry>& items)
{
    MovieListEntry added = MakeItem(file);
    added.fullPathFileName = file.path;
    const auto isThere = [&](MovieListEntry& item) {
        return item.fullPathFileName == file.path && IsSameMedia(item, added);
    };
    const auto isNamed = [&](MovieListEntry& item) {
        return item.fileName == added.fileName && isThere(item);
    };
    const auto named = std::ranges::find_if(items, isNamed);
    return named == items.end() ? std::ranges::find_if(items, isThere) : named;
}

/// Unless it is known by its place.
void MediaLocator::ReadContentOf(AddedFile& file) const
{
    std::vector<MovieListEntry> items = CollectCandidates(file);
    if (!file.savedHash.empty() && FindItemAt(file, items) != items.end())
        return;
    if (file.content.hash.empty())
        file.content = ReadContent(file.path);
    file.decipheredHash = ReadDecipheredFingerprint(file.path);
}

FileMatch MediaLocator::ClassifyMovieToAdd(AddedFile file)
{
    ReadContentOf(file);
    std::vector<MovieListEntry> items = CollectCandidates(file);
    FileMatch match{.file = file, .candidates = Describe(items)};
    const auto same = FindItemAt(file, items);
    if (same == items.end()) {
        if (!items.empty())
            WaitForFilms([&] { Compare(match, std::move(items)); });
        return match;
    }
    SetItem(match, FileMatch::Present, *same);
    match.isRenderedAgain =
        !same->copy.hash.empty() && !file.content.hash.empty() && !file.content.IsSameAs(same->copy);
    std::optional<MovieListEntry> owner =
        match.isRenderedAgain ? FindOtherOwner(*same, file.path, file.content) : std::nullopt;
    if (owner && owner->fullPathFileName.empty() && Probe(*owner, file.path)) {
        owner->copy = {file.content};
        match.found = {*owner};
        match.isRenderedAgain = false;
        SetItem(match, FileMatch::Located, *owner);
    }
    return match;
}

FileMatch MediaLocator::ClassifyMovieToAdd(const NewItem& read, const AddMovieOptions& options)
{
    return ClassifyMovieToAdd(DescribeFile(read, options));
}

AddedFile MediaLocator::DescribeFile(const NewItem& read, const AddMovieOptions& options) const
{
    const bool isStandIn = !options.standInHash.empty();
    const bool isSaved = isStandIn || options.savedMovieIndex != -1;
    const bool isKnown = !isStandIn && !GetSavedCopy(options).hash.empty();
    const bool isHere = !read.entry.fullPathFileName.empty(); // else the item only tells what was saved
    AddedFile file{.path = read.path,
                   .content = isHere ? MediaContent(read.entry.copy) : MediaContent(),
                   .savedHash = options.hash,
                   .formerContents = isKnown ? read.entry.formerContents : std::vector<MediaContent>(),
                   .savedName = isSaved ? options.fileName : "",
                   .isStandIn = isStandIn,
                   .differsUnasked = options.differsUnasked,
                   .savedMovieIndex = options.savedMovieIndex};
    ReadContentOf(file);
    return file;
}

bool IsFormerOf(const MovieListEntry& item, const AddedFile& file)
{
    return std::ranges::any_of(
        file.formerContents,
        [present = item.GetContent()](const MediaContent& former) { return former.IsSameAs(present); });
}

/// Finds the first of the items that is the file.
void MediaLocator::Compare(FileMatch& match, std::vector<MovieListEntry> items)
{
    const AddedFile& file = match.file;
    int knownFrames = 0;
    for (const MovieListEntry& item : items)
        knownFrames = std::max(knownFrames, CountKnownFrames(item));
    const bool isSequence = BeginsImageSequence(file.path, knownFrames);
    MovieListEntry added = MakeItem(file);
    const bool isNew = std::ranges::none_of(
        items, [&](const MovieListEntry& item) { return file.content.IsSameAs(item.GetContent()); });
    // Somebody may have kept the former one to compare it: under another name, or beside the new one.
    const auto takesNewRendering = [&](const MovieListEntry& item) {
        return isNew && !isSequence && item.movieIndex != MovieIndex_Invalid &&
               !item.fullPathFileName.empty() && item.fileName == GetFileNameFromPath(file.path) &&
               !IsFingerprintVague(item) && IsFormerOf(item, file);
    };
    for (MovieListEntry& item : items) {
        if (takesNewRendering(item))
            return SetItem(match, FileMatch::Located, item);
        const bool isNumbered = item.movieIndex != MovieIndex_Invalid;
        std::string& path = item.fullPathFileName;
        if (!path.empty() && file.content.IsSameAs(item.GetContent()) && !item.copy.hash.empty() &&
            !item.HasSharedMedia()) {
            path.clear(); // it was a proxy, or the former rendering
            item.copy = {};
        }
        if (isNumbered && path.empty() && isSequence) {
            // Its own file may only not have been looked for yet, and this be the next version.
            item = SearchFile(item, GetUsualFolders()).value_or(item);
            if (path == file.path) {
                match.found.push_back(item);
                return SetItem(match, FileMatch::Located, item);
            }
        } else if (isNumbered && !path.empty() &&
                   HasGone(path, !isSequence && item.mediaKind == MediaKind_ImageSequence, true)) {
            if (isSequence || file.fetchedFor != MovieIndex_Invalid)
                continue;                                   // nothing tells the next version from a copy
            item.missingFilePath = std::exchange(path, ""); // the copy is to take its place
        }
        if (isNumbered && path.empty())
            ReadCompression(added, item);
        const bool isSame = IsSameMedia(item, added);
        if (isNumbered)
            match.found.push_back(item);
        if (!isSame)
            continue;
        if (!isNumbered || !path.empty())
            return SetItem(match, FileMatch::Present, item);
        item.copy = {file.content, file.differsUnasked};
        if (!Probe(item, file.path))
            return SetItem(match, FileMatch::Unreadable, item);
        match.found.back() = item;
        return SetItem(match, FileMatch::Located, item);
    }
}

bool MediaLocator::IsStillTrue(const FileMatch& match) const
{
    return DescribeCandidates(match.file) == match.candidates;
}

bool MediaLocator::TakeMatch(const FileMatch& match)
{
    bool isTrue = true; // also at the end of the program, when nothing runs any more
    RunAndWait([&] {
        isTrue = IsStillTrue(match);
        if (isTrue)
            for (const MovieListEntry& item : match.found)
                TakeFinding(item);
        if (isTrue && match.isRenderedAgain)
            LocateMovieSoon(match.movieIndex, [](bool) {});
    });
    return isTrue;
}

/// Its file has gone, or it has one now, or its hash is known.
void MediaLocator::TakeFinding(const MovieListEntry& found)
{
    const MovieIndex movie = found.movieIndex;
    const MovieListEntry known = controller.GetState()->playList.GetEntry(movie);
    const bool isLost = !known.fullPathFileName.empty() && known.fullPathFileName != found.fullPathFileName;
    const bool hasNewHash = known.fullHash.empty() && !found.fullHash.empty();
    const auto change = [&](MovieListEntry& item) {
        if (isLost)
            item.missingFilePath = std::exchange(item.fullPathFileName, "");
        if (hasNewHash)
            item.fullHash = found.fullHash;
    };
    if (isLost || hasNewHash)
        controller.GetState()->playList.ChangeEntry(movie, change, EntryChange::Look);
    if (isLost)
        WithdrawMissingFile(movie);
    if (hasNewHash)
        controller.GetSender().SendMovieHash(controller.GetSessionAddress(), movie, known.hash,
                                             found.fullHash);
    if (!found.fullPathFileName.empty())
        TakeFile(found);
}
