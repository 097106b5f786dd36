#pragma once

#include "common/foundations/FileVersion.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/JobQueue.h"
#include "common/media/FoldersHere.h"
#include "common/session/MediaContent.h"

#include <compare>
#include <map>
#include <string>
#include <vector>

struct MovieListEntry;

/// Where this user has which films, from one start of the program to the next. Session files and the others
/// only tell where somebody else has them. A film is known by its content, so this holds in every session,
/// whatever path its disk has here. Of many thousands the oldest are forgotten.
///
/// Any thread. Several copies of the program may run: what each has learnt joins one file.
class FilmsHere
{
public:
    FilmsHere() = default;
    ~FilmsHere(); ///< writes what is still waiting
    FilmsHere(const FilmsHere&) = delete;
    FilmsHere& operator=(const FilmsHere&) = delete;

    /// Reads what earlier starts and other copies of the program have written meanwhile. Waits for the disk.
    void Refresh();
    /// The items' files. It is written on a thread of its own.
    void Remember(const std::vector<MovieListEntry>& items);
    /// The file that the item has is not its film, or its user does not want it.
    void Forget(const MovieListEntry& item);
    /// No search gives the item that file again, also after the next start. Another one may come to its
    /// place, and the film may lie elsewhere. Waits for the disk.
    bool IsForgotten(const std::string& path, const MovieListEntry& item) const;
    void Flush(); ///< returns when everything is written; at shut-down
    /// An item without a file gets the place where this user had its film last, and what was in it there. If
    /// the film was rendered again since, this is the former one. False when there was none.
    bool Recall(MovieListEntry& item) const;
    /// This user had the file as the copy of another film than the item's, which its folders fit as well.
    bool WasCopyOfAnother(const std::string& path, const MediaContent& content,
                          const MovieListEntry& item) const;
    /// This user had the file as a film that lies more like it than the item does, or has another number of a
    /// shot or version in its path.
    bool IsOfAnother(const std::string& path, const MovieListEntry& item) const;
    static void DeleteFile(); ///< the next start knows of none

    FoldersHere folders; ///< of others who had the same films; known from Refresh

private:
    struct Place {
        std::string hash; ///< the fingerprint of everybody's film
        std::string path; ///< here
        auto operator<=>(const Place&) const = default;
    };
    struct Film {
        std::string there;          ///< where somebody else had it, or only the item's name
        std::string hash, fullHash; ///< of the copy that was here; empty when the user does not want it
        std::string acceptedFor;    ///< see MediaCopy
        FileAge age;                ///< of the copy
        int day = 0;                ///< when it was here last
        FramesSize frames;          ///< of the copy, if it is an image sequence that was measured
        bool operator==(const Film&) const = default;
        bool IsForgotten() const { return hash.empty(); }
    };
    using Films = std::map<Place, Film>;

    static Films Read();
    static std::string Write(const Films& films);
    static void ForgetOldest(Films& films);
    Films::const_iterator Find(const Films& films, const MediaContent& content,
                               const MovieListEntry& item) const;

    mutable Guarded<Films> known;
    Guarded<Films> unwritten;
    Guarded<FileVersion> read; ///< of the file
    JobQueue writing{1};
};
