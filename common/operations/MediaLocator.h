#pragma once

#include <set>
#include <string>
#include <vector>

class SessionController;
struct MovieListEntry;

/// Finds the files that belong to the session's items on this computer, and notes and announces them.
///
/// Any thread, where a comment does not name the GUI thread. Files are read on the thread of the caller and
/// without a lock; the session is changed on the GUI thread.
class MediaLocator
{
public:
    explicit MediaLocator(SessionController& controller) : controller(controller) {}

    struct Match {
        enum Kind {
            New = 0,        ///< no item is this file
            Present = 1,    ///< one is, or is waiting for its number (-1)
            Located = 2,    ///< an item had no file and has taken this one
            Unreadable = 3, ///< an item has no file, and this one cannot be played
        };
        Kind kind = New;
        int movieIndex = -1;
    };
    /// What a file that is being added means for the session. An empty hash is computed.
    Match ClassifyMovieToAdd(const std::string& path, const std::string& hash);

    /// The item's file from now on, unless it has one.
    void SetMovieFile(int movie, const std::string& path);
    /// Looks for the file in the folders; if that fails and he may be asked, the user chooses it (GUI
    /// thread). True when the item has a file afterwards.
    bool LocateMovie(int movie, const std::set<std::string>& folders, bool mayAsk);
    bool LocateMovie(int movie, bool mayAsk); ///< in GetMediaSearchFolders
    /// One after another, until one stays missing. GUI thread when the user may be asked.
    bool LocateAllMovies(bool mayAsk);
    /// The files of items without one, by their content; folders with everything below them.
    void LocateMoviesByHash(const std::vector<std::string>& paths);
    void
    UnlocateMovie(int movie); ///< the item has no file any more, and is not looked for by itself. GUI thread

    /// Where media was found before, in the order in which they are searched. GUI thread.
    std::set<std::string> GetMediaSearchFolders() const;

    /// Tells the others the item's hash over the whole file once it is known.
    void EnsureFullHashAnnounced(int movie);

private:
    struct Found;

    std::string FindFile(const MovieListEntry& entry, const std::set<std::string>& folders);
    std::vector<std::string> FindFileCandidatesByHash(const MovieListEntry& entry,
                                                      const std::set<std::string>& folders);
    std::vector<std::string> FindFileCandidatesByName(const MovieListEntry& entry,
                                                      const std::set<std::string>& folders);
    std::string FindMatchingFileInFolder(const MovieListEntry& entry, const std::string& folder);
    std::string AskForFile(const MovieListEntry& entry);
    bool TakeFile(int movie, const std::string& path);
    void RequestReloadForLinkedMovie(int movie);

    SessionController& controller;
};
