#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Timing.h"
#include "common/operations/FileMatch.h"
#include "common/operations/FoldersHere.h"
#include "common/operations/WholeFileComparison.h"

#include <deque>
#include <functional>
#include <future>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

class SessionController;
struct AddMovieOptions;
struct NewItem;

/// The item is what the file was before it was rendered again.
bool IsFormerOf(const MovieListEntry& item, const AddedFile& file);

/// Finds the files that belong to the session's items on this computer, notes them and tells the others.
///
/// Any thread, where a comment does not name the GUI thread. Files are read without a lock and never on the
/// GUI thread, which waits for them (WaitForDisk) unless a comment says otherwise. The session is changed on
/// the GUI thread.
class MediaLocator
{
public:
    explicit MediaLocator(SessionController& controller) : controller(controller) {}

    /// The items with that fingerprint, which versions of a shot may share. First comes the one whose file
    /// lies, here or where the others have it, in folders named most like those of the path.
    std::vector<MovieListEntry> CollectAlikeItems(const std::string& hash, const std::string& path) const;
    /// What a file that is being added means for the session, which stays as it is. Reads the file and those
    /// of the items that it could be, whole ones too; the GUI thread waits for that. A missing fingerprint is
    /// computed.
    FileMatch ClassifyMovieToAdd(AddedFile file);
    FileMatch ClassifyMovieToAdd(const NewItem& read, const AddMovieOptions& options);
    AddedFile DescribeFile(const NewItem& read, const AddMovieOptions& options) const; ///< for the above
    std::vector<FileMatch::Candidate> DescribeCandidates(const AddedFile& file) const; ///< reads nothing
    bool IsStillTrue(const FileMatch& match) const; ///< the items that the file could be are as they were
    /// The session takes over what was found out: an item the file, for one. The others are told. False, and
    /// nothing happens, when it is not true any more.
    bool TakeMatch(const FileMatch& match);

    /// The item's file from now on, unless it has one; false when it cannot be played.
    bool GiveFile(MovieIndex movie, const std::string& path);
    /// Looks for the item's file, if need be and allowed, with the user (GUI thread). True when the
    /// item has a file afterwards. One that has gone with its disk is looked for, too.
    bool LocateMovie(MovieIndex movie, bool mayAsk); ///< in GetMediaSearchFolders
    bool LocateMovie(MovieIndex movie, const std::set<std::string>& folders, bool mayAsk);
    /// Looks for these items' files at once, without the user; after so many milliseconds in vain only where
    /// downloads go.
    void LocateMovies(const std::vector<MovieIndex>& movies, double patience = 10'000);
    /// Lets the user choose the item's file, without a search, also in place of a former version (GUI
    /// thread). True when it has one afterwards.
    bool AskUserForFile(MovieIndex movie);
    enum class Search { Found, Missing, Running };
    /// For the GUI thread, which a slow disk must not hold: looks on a worker, and waits only a moment for
    /// it. When the search is still running then, `ended` is called later, if the item is still in the
    /// session.
    Search LocateMovieSoon(MovieIndex movie, std::function<void(bool isFound)> ended);
    /// For the films of a sequence, which plays once it has all: true when they are here. Otherwise a worker
    /// looks for those that are missing, and they get their files at once. GUI thread.
    bool LocateTogether(const std::vector<MovieIndex>& movies);
    /// One after another, until one stays missing. What has no file to look for is left out.
    bool LocateAllMovies(bool mayAsk);
    /// Before a search: files may have gone with their disk, or been moved, and nobody has opened them since.
    void NoticeLostFiles(const std::function<bool()>& isStopped);
    /// The files of items without one, known by their content; folders with everything below them. How many
    /// items have got a file.
    int LocateMoviesByHash(
        const std::vector<std::string>& paths, const std::function<bool()>& isStopped = [] { return false; });
    int LocateByHash(const std::string& path, const std::string& fingerprint); ///< the same for one file
    /// The missing items that this file belongs to take it: a film is known by its content, a picture by its
    /// name and content. For users who prefer that, both are known by name and shape. Their names.
    std::vector<std::string> OfferFile(const std::string& path, const std::string& fingerprint);
    /// False: no missing item would take the picture, so it need not be read.
    bool IsNamedLikeMissing(const std::string& path) const;
    /// The item, with the file that was found for it. It takes the file unless it has one, the others are
    /// told, and what is shown opens if it has waited for it. False when the item has left the session.
    bool TakeFile(const MovieListEntry& found);
    /// The same for many. The sequences that play them are named, and opened, only once.
    bool TakeFiles(const std::vector<MovieListEntry>& found);
    /// The item has no file any more and is not looked for by itself. GUI thread.
    void UnlocateMovie(MovieIndex movie);
    /// The others count on a file that this client does not have, or no longer: they are told. GUI thread.
    void WithdrawMissingFile(MovieIndex movie);
    /// Disks that were away may be back, films that were deleted be rendered again, and what others have
    /// added lie on a disk that everybody shares: they count on it as missing here until they are told. Looks
    /// on a worker, only where the files of those items that are missing are known to be or to have been, and
    /// the items take what is there. Others' boards and scans wait until they are shown. GUI thread.
    void TakeReturnedFiles(const std::vector<MovieIndex>& movies, bool areShown = false);
    /// Files may have been rendered again since anybody has looked at them. Looks on a worker. GUI thread.
    void NoticeNewRenderings();
    /// The same at once, before the files are sent to the others. What is still being written stays as it is.
    void TakeNewRenderings(const std::vector<MovieIndex>& movies);
    /// Looks for those of the current item, of a sequence for its films, on a worker. GUI thread.
    void TakeShownRenderings();
    /// Everybody's media was rendered again to that place: once the item takes what lies there, everybody has
    /// it.
    void ExpectRendering(MovieIndex movie, const std::string& path);
    /// A colleague has told that the item's media is another now. The file here may be it, or lie elsewhere.
    /// If there is none, the former one stays, and everybody can see that. GUI thread.
    void FollowRendering(MovieIndex movie);
    WholeFileComparison& GetComparison() { return comparison; }

    std::optional<MovieListEntry> FindItem(MovieIndex movie) const; ///< nothing when it has left the session
    /// Where media was found before, in the order in which they are searched.
    std::set<std::string> GetMediaSearchFolders() const;

    /// What was found out about a file: its path, kind, size and thumbnail.
    static void TakeProbedFile(MovieListEntry& item, const MovieListEntry& probed);

private:
    void LookAtKnownPlace();
    void TakeReturned();
    bool Take(const MovieListEntry& found, std::vector<MovieListEntry>& replaced);
    void ForgetLostFiles(const std::vector<MovieIndex>& movies);
    bool Probe(MovieListEntry& item, const std::string& path) const;
    std::optional<MovieListEntry> FindFile(const MovieListEntry& item, const std::set<std::string>& folders);
    std::optional<MovieListEntry> FindOtherOwner(const MovieListEntry& item, const std::string& path,
                                                 const MediaContent& content) const;
    bool IsPlaceOfAnother(const MovieListEntry& item, const std::string& path) const;
    std::optional<MovieListEntry> FindFormerFile(const MovieListEntry& item);
    std::optional<MovieListEntry> ProbeAtItsPlace(const MovieListEntry& item,
                                                  const MediaContent& content) const;
    bool HasAnnouncedShape(const MovieListEntry& item) const;
    void ReadCompression(MovieListEntry& file, const MovieListEntry& missing) const;
    bool IsFileOf(MovieListEntry item, const std::string& path) const;
    std::string ReadDecipheredFingerprint(const std::string& path) const;
    bool HasContentOf(const MovieListEntry& item, const std::string& path,
                      const std::string& fingerprint) const;
    std::vector<MovieListEntry> CollectMissingItemsOf(const std::string& path,
                                                      const std::string& fingerprint) const;
    bool IsFileOfAnother(const MovieListEntry& item, MovieListEntry& file) const;
    std::vector<MovieListEntry> CollectCandidates(const AddedFile& file) const;
    void ReadContentOf(AddedFile& file) const;
    void Compare(FileMatch& match, std::vector<MovieListEntry> items);
    void TakeFinding(const MovieListEntry& found);
    std::optional<MovieListEntry> AskForFile(const MovieListEntry& item);
    std::optional<MovieListEntry> AskAboutContent(const MovieListEntry& item, const MovieListEntry& chosen);
    bool TakeIfPlayable(MovieListEntry item, const std::string& path, bool byShape);
    std::optional<MovieListEntry> SearchFile(const MovieListEntry& item,
                                             const std::set<std::string>& folders);
    std::set<std::string> GetUsualFolders() const;
    std::set<std::string> SelectFoldersFor(const MovieListEntry& item, std::set<std::string> folders);
    void LookBeside(const std::string& knownPlace, const std::string& path);

    SessionController& controller;
    FoldersHere foldersHere;
    struct SearchWork {
        bool isForSeveral = false;
        std::map<int, MovieListEntry> found; ///< by the item's serial, when it has ended
        std::promise<void> ended;
    };
    struct RunningSearch {
        std::shared_ptr<SearchWork> work; ///< an earlier one for the item may have ended a moment ago
        MovieListEntry item;              ///< as it was then
        bool isAskedAgain = false;
        std::vector<std::function<void(bool)>> waiting;
    };
    bool IsLookingFor(const MovieListEntry& item) const;
    bool LookFor(const std::vector<MovieListEntry>& items);
    void EndSearch(const std::shared_ptr<SearchWork>& work);

    std::map<int, RunningSearch> searches; ///< by the item's serial
    WholeFileComparison comparison{controller, *this};
    Guarded<std::deque<MovieIndex>> awaited;       ///< their known places are still to be looked at
    Guarded<std::vector<MovieListEntry>> returned; ///< with what was found there
    Stopwatch sinceReturn;                         ///< the worker's
    PostedCall takeReturned{[this] { TakeReturned(); }};
    JobQueue searching{2}, searchingForMany{2}, returning{1}; ///< they end first
};
