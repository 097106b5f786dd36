#pragma once

#include "common/foundations/Guarded.h"
#include "common/media/FilmsHere.h"
#include "common/media/FoldersHere.h"
#include "common/media/Namesakes.h"
#include "common/session/MovieListEntry.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

class IMediaProbe;
class SessionState;

/// Finds the files that belong to items on this computer. It changes no item: whoever has asked takes what
/// was found (MediaLocator).
///
/// Any thread. Files are read without a lock; the GUI thread does not wait for them unless a comment says so.
class MediaSearch
{
public:
    MediaSearch(const SessionState& state, IMediaProbe& probe) : state(state), probe(probe) {}

    /// Looks where the item's file was last, also for what has been rendered again there, and then in the
    /// folders, in those where others have it, and where this computer is known to have these. Gives the item
    /// with its file. Or, or with it, another one: its film was moved to this place ("mv v3.mov latest.mov").
    std::vector<MovieListEntry> Find(const MovieListEntry& item, const std::set<std::string>& folders);
    /// Only the item itself.
    std::optional<MovieListEntry> FindOwn(const MovieListEntry& item, const std::set<std::string>& folders);
    /// The item with what lies at its last place. Nothing when it cannot be played, or is new and not whole.
    std::optional<MovieListEntry> FindAtItsPlace(const MovieListEntry& item) const;
    /// What the others have told of lies there, as far as its fingerprint tells, and this user has not
    /// unlocated it. The disk may have another name here.
    bool LiesWhereTold(const MovieListEntry& item) const;
    std::set<std::string> GetUsualFolders() const; ///< where media was found or chosen before
    std::set<std::string> SelectFoldersFor(const MovieListEntry& item, std::set<std::string> folders);

    /// The other item that the file at that place belongs to. It has this content and nothing at its own
    /// place, or the place has its name and only the film of this item was moved there. Items of the session
    /// count, those that wait for their numbers, and those that are still to come. When all shots of a reel
    /// have moved on by one number, each place has a film, which is the new one there.
    std::optional<MovieListEntry> FindOtherOwner(const MovieListEntry& item, const std::string& path,
                                                 const MediaContent& content) const;
    /// Items of a session file, as they were saved, by their places in it.
    void SetComing(std::map<int, MovieListEntry> items) { *coming.Lock() = std::move(items); }
    void HasCome(int place) { coming->erase(place); }

    /// For users who let smaller copies be found by their names: which of these files are copies of the item,
    /// and which of others with its name.
    Namesakes CollectNamesakes(const MovieListEntry& item, std::vector<std::string> paths) const;
    /// The item with the last one of its copies.
    std::optional<MovieListEntry> FindSmallerCopy(const MovieListEntry& item,
                                                  const Namesakes& namesakes) const;
    /// The items that had that one's file only for its name, before it came.
    std::vector<MovieIndex> FindMistaken(const MovieListEntry& taken) const;

    /// Makes the item one with that file, if the file can be played.
    bool Probe(MovieListEntry& item, const std::string& path) const;
    /// For a missing item and a file with that fingerprint.
    bool HasContentOf(const MovieListEntry& item, const std::string& path,
                      const std::string& fingerprint) const;
    std::vector<MovieListEntry> CollectMissingItemsOf(const std::string& path,
                                                      const std::string& fingerprint) const;
    /// Of the media in a download of an encrypted session, which rests enciphered.
    std::string ReadDecipheredFingerprint(const std::string& path) const;
    /// How a film is compressed says what its fingerprint is worth. The others tell only that of its
    /// pictures, and the file that of its sound, too.
    void ReadCompression(MovieListEntry& file, const MovieListEntry& missing) const;

    FilmsHere filmsHere;
    FoldersHere foldersHere; ///< learnt in this session: what else is missing from them is then looked for

private:
    struct FileThere {
        MediaContent content;
        std::optional<MovieListEntry> item; ///< with that file
    };
    FileThere ReadAtItsPlace(const MovieListEntry& item) const;
    std::vector<std::string> FindPlacesHere(const std::string& there) const;
    std::optional<MovieListEntry> FindWhereOthersLook(const MovieListEntry& item);
    std::optional<MovieListEntry> FindFormerFile(const MovieListEntry& item) const;
    std::optional<MovieListEntry> FindFile(const MovieListEntry& item, const std::set<std::string>& folders,
                                           const std::set<std::string>& withSmallerCopies) const;
    /// Takes a file for the item's by its name and shape: as a proxy, unless it was that of a former film.
    void AcceptNamed(MovieListEntry& item, const std::string& path, const MediaContent& content) const;
    bool IsFileOf(MovieListEntry item, const std::string& path) const;
    bool IsFileOfAnother(const MovieListEntry& item, MovieListEntry& file) const;

    const SessionState& state;
    IMediaProbe& probe;
    mutable Guarded<std::map<int, MovieListEntry>> coming;
};
