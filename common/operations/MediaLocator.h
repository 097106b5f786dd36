#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/media/FileMatching.h"
#include "common/media/MediaSearch.h"
#include "common/operations/Renderings.h"
#include "common/operations/ReturnedFiles.h"
#include "common/operations/RunningSearches.h"
#include "common/operations/WholeFileComparison.h"

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

class SessionController;

/// Gives the session's items their files on this computer, and tells the others who has what.
///
/// Any thread, where a comment does not name the GUI thread. Files are read without a lock and never on the
/// GUI thread, which waits for them (WaitForDisk) unless a comment says otherwise. The session is changed on
/// the GUI thread.
class MediaLocator
{
public:
    explicit MediaLocator(SessionController& controller);

    MediaSearch& GetSearch() { return search; }
    FileMatching& GetMatching() { return matching; }
    RunningSearches& GetSearches() { return searches; }
    ReturnedFiles& GetReturnedFiles() { return returned; }
    Renderings& GetRenderings() { return renderings; }
    WholeFileComparison& GetComparison() { return comparison; }

    std::optional<MovieListEntry> FindItem(MovieIndex movie) const; ///< nothing when it has left the session
    bool HasFile(MovieIndex movie) const;

    // -- Looking for files

    /// Looks for the item's file, if need be and allowed, with the user (GUI thread). True when the
    /// item has a file afterwards. One that has gone with its disk is looked for, too.
    bool LocateMovie(MovieIndex movie, bool mayAsk); ///< in GetUsualFolders
    bool LocateMovie(MovieIndex movie, const std::set<std::string>& folders, bool mayAsk);
    /// Looks for these items' files at once, without the user; after so many milliseconds in vain only where
    /// downloads go.
    void LocateMovies(const std::vector<MovieIndex>& movies, double patience = 10'000);
    /// Lets the user choose the item's file, without a search, also in place of a former version (GUI
    /// thread). True when it has one afterwards.
    bool AskUserForFile(MovieIndex movie);
    /// One after another, until one stays missing. What has no file to look for is left out.
    bool LocateAllMovies(bool mayAsk);
    /// Items without a file get the place where this user had that film (GUI thread).
    void RecallPlaces(const std::vector<MovieIndex>& movies);
    /// Before a search: files may have gone with their disk, or been moved, and nobody has opened them since.
    void NoticeLostFiles(const std::function<bool()>& isStopped);
    /// The files may have gone with their disk since they were found, or been rendered again: then the items
    /// are missing, for the others too, until the new ones are found.
    void ForgetLostFiles(const std::vector<MovieIndex>& movies);

    // -- Files that are given

    /// The item's file from now on, unless it has one; false when it cannot be played.
    bool GiveFile(MovieIndex movie, const std::string& path);
    /// The files of items without one, known by their content; folders with everything below them. How many
    /// items have got a file.
    int LocateMoviesByHash(
        const std::vector<std::string>& paths, const std::function<bool()>& isStopped = [] { return false; });
    int LocateByHash(const std::string& path, const std::string& fingerprint); ///< the same for one file
    /// The missing items that this file belongs to take it: a film is known by its content, a picture by its
    /// name and content. Their names.
    std::vector<std::string> OfferFile(const std::string& path, const std::string& fingerprint);
    /// The items that are still missing then take what lies in a folder under their names, if the user wants
    /// that. Their names.
    std::vector<std::string> OfferSmallerCopies(
        const std::vector<std::string>& paths, const std::function<bool()>& isStopped = [] { return false; });
    /// False: no missing item would take the picture, so it need not be read.
    bool IsNamedLikeMissing(const std::string& path) const;

    // -- Taking what was found

    /// Each is an item as it was looked for, with the file that was found for it. It takes that if it has had
    /// no other since, and means the same media. The others are told, and what is shown opens if it has
    /// waited for it. The sequences that play them are named, and opened, only once. False when one has left
    /// the session.
    bool TakeFiles(const std::vector<MovieListEntry>& found);
    bool TakeFile(const MovieListEntry& found) { return TakeFiles({found}); }
    /// The session takes over what was found out about a file that is being added: an item the file, for one.
    /// False, and nothing happens, when it is not true any more.
    bool TakeMatch(const FileMatch& match);
    /// The item has no file any more and is not looked for by itself. GUI thread.
    void UnlocateMovie(MovieIndex movie);

private:
    bool Take(const MovieListEntry& found, std::vector<MovieListEntry>& replaced);
    void ForgetMistaken(const MovieListEntry& taken);
    void TakeCompared(const MovieListEntry& found);
    std::optional<MovieListEntry> AskForFile(const MovieListEntry& item);
    std::optional<MovieListEntry> AskAboutContent(const MovieListEntry& item, const MovieListEntry& chosen);
    bool TakeIfPlayable(MovieListEntry item, const std::string& path);

    SessionController& controller;
    MediaSearch search;
    FileMatching matching;
    WholeFileComparison comparison; ///< the workers of these end first
    Renderings renderings;
    ReturnedFiles returned;
    RunningSearches searches;
};
