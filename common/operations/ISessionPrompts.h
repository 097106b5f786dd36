#pragma once

#include <string>
#include <vector>

struct MovieListEntry;

/// How the user wants missing files to be looked for.
enum class LocateBehaviour { Cancelled, SearchFolder, AskForEachFile };
/// What becomes of a file that is not what the others have.
enum class DifferentContent { Refused, OnlyForThisUser, NewForEverybody };

/// What the session has to ask or tell the user. GUI thread; nobody holds a lock while asking.
class ISessionPrompts
{
public:
    virtual ~ISessionPrompts() = default;

    virtual void ShowMessage(const std::string& message, const std::string& header) = 0;
    virtual LocateBehaviour AskLocateBehaviour() = 0;
    /// `folder`: where to begin, then what was chosen. False when nothing was.
    virtual bool ChooseSearchFolder(std::string& folder) = 0;
    /// The file of a missing item. `folder`: where to begin, then the file's. The path; empty when the user
    /// chose none.
    virtual std::string AskForMovieFile(const MovieListEntry& entry, std::string& folder) = 0;
    /// `mayBeNew`: the item's media may have been rendered again, and everybody may get that from this user.
    virtual DifferentContent ConfirmDifferentContent(const MovieListEntry& entry, bool downloaded,
                                                     bool mayBeNew) = 0;
    virtual void ShowAddMediaFeedback(const std::vector<std::string>& present,
                                      const std::vector<std::string>& notAdded) = 0;
    virtual void ReportMissingScript(const std::string& name) = 0;
};
