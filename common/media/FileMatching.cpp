#include "common/media/FileMatching.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "common/media/MediaOnDisk.h"
#include "common/media/MediaSearch.h"
#include "common/media/SameMedia.h"
#include "common/session/OrderedMovieList.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <utility>

std::vector<MovieListEntry> FileMatching::CollectAlikeItems(const std::string& hash,
                                                            const std::string& path) const
{
    std::vector<MovieListEntry> items;
    for (auto& [movie, item] : playList.CollectEntriesWithHash(hash))
        items.push_back(std::move(item));
    std::ranges::stable_sort(items, std::greater(),
                             [&](const MovieListEntry& item) { return CountKnownNames(item, path); });
    return items;
}

/// Those with the fingerprint that the file has or had, and the one that lies at its place. Last come those
/// that wait for their numbers.
std::vector<MovieListEntry> FileMatching::CollectCandidates(const AddedFile& file) const
{
    std::vector<MovieListEntry> items, waiting;
    std::set<std::string> hashes = {file.saved.hash, file.content.hash, file.decipheredHash};
    for (const MediaContent& former : file.saved.formerContents)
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

std::vector<FileMatch::Candidate> FileMatching::DescribeCandidates(const AddedFile& file) const
{
    return Describe(CollectCandidates(file));
}

static MovieListEntry MakeItem(const AddedFile& file)
{
    MovieListEntry item;
    item.fileMovieIndex = file.saved.fileMovieIndex;
    item.SetFullPath(file.path);
    item.copy = {file.content};
    if (!file.saved.fileName.empty())
        item.fileName = file.saved.fileName;
    const bool isStandIn = !file.saved.hash.empty() && !file.saved.HasSharedMedia();
    if (isStandIn) // its own content says nothing about the item
        item.LoseFile();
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

void FileMatching::ReadContentOf(AddedFile& file) const
{
    std::vector<MovieListEntry> items = CollectCandidates(file);
    if (!file.saved.hash.empty() && FindItemAt(file, items) != items.end())
        return;
    if (file.content.hash.empty())
        file.content = ReadContent(file.path);
    file.decipheredHash = search.ReadDecipheredFingerprint(file.path);
}

FileMatch FileMatching::ClassifyMovieToAdd(AddedFile file)
{
    if (file.path.empty()) // its disk is away
        return {.file = file, .candidates = DescribeCandidates(file)};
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
    return match;
}

/// Finds the first of the items that is the file.
void FileMatching::Compare(FileMatch& match, std::vector<MovieListEntry> items)
{
    const AddedFile& file = match.file;
    int knownFrames = 0;
    for (const MovieListEntry& item : items)
        knownFrames = std::max(knownFrames, CountKnownFrames(item));
    const bool isSequence = BeginsImageSequence(file.path, knownFrames);
    MovieListEntry added = MakeItem(file);
    const bool isNew = std::ranges::none_of(
        items, [&](const MovieListEntry& item) { return file.content.IsSameAs(item.GetContent()); });
    // Somebody may have kept the former one to compare it: under another name, or beside the new one. What
    // the same session file has brought is another item.
    const auto takesNewRendering = [&](const MovieListEntry& item) {
        return isNew && !isSequence && item.movieIndex != MovieIndex_Invalid && item.fileMovieIndex == -1 &&
               !item.fullPathFileName.empty() && item.fileName == GetFileNameFromPath(file.path) &&
               !IsFingerprintVague(item) && file.saved.HasSharedMedia() &&
               file.saved.HadContent(item.GetContent());
    };
    for (MovieListEntry& item : items) {
        if (takesNewRendering(item))
            return SetItem(match, FileMatch::Located, item);
        const bool isNumbered = item.movieIndex != MovieIndex_Invalid;
        std::string& path = item.fullPathFileName;
        if (!path.empty() && file.content.IsSameAs(item.GetContent()) && !item.copy.hash.empty() &&
            !item.HasSharedMedia()) {
            item.LoseFile(); // it was a proxy, or the former rendering
            item.copy = {};
        }
        if (isNumbered && path.empty() && isSequence) {
            // Its own file may only not have been looked for yet, and this be the next version.
            item = search.FindOwn(item, search.GetUsualFolders()).value_or(item);
            if (path == file.path) {
                match.found.push_back(item);
                return SetItem(match, FileMatch::Located, item);
            }
        } else if (isNumbered && !path.empty() &&
                   HasGone(path, !isSequence && item.mediaKind == MediaKind_ImageSequence, true)) {
            if (isSequence || file.fetchedFor != MovieIndex_Invalid)
                continue;    // nothing tells the next version from a copy
            item.LoseFile(); // the copy is to take its place
        }
        if (isNumbered && path.empty())
            search.ReadCompression(added, item);
        const bool isSame = IsSameMedia(item, added);
        if (isNumbered)
            match.found.push_back(item);
        if (!isSame)
            continue;
        if (!isNumbered || !path.empty())
            return SetItem(match, FileMatch::Present, item);
        item.copy = {file.content, file.saved.copy.acceptedFor};
        if (!file.decipheredHash.empty() && file.decipheredHash == item.hash)
            item.AcceptCopy(file.content);
        if (!search.Probe(item, file.path))
            return SetItem(match, FileMatch::Unreadable, item);
        match.found.back() = item;
        return SetItem(match, FileMatch::Located, item);
    }
}

bool FileMatching::IsStillTrue(const FileMatch& match) const
{
    return DescribeCandidates(match.file) == match.candidates;
}
