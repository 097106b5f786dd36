// The program's questions in ftrack's query language. No name, id or search text can change their meaning.
#pragma once

#include <string>
#include <vector>

enum class FtrackSort { ByStatus, ByName, ByDate };

/// Which part of a list the user wants to see.
struct FtrackListing {
    std::string searchText;
    bool all = false;            ///< also projects, lists and review sessions that are over
    bool searchByStatus = false; ///< versions: the text is looked for in their status, not in their name
    FtrackSort sort = FtrackSort::ByStatus;
    int offset = 0;
    /// -1: the server sends everything, unfiltered and unsorted.
    int pageSize = -1;
};

namespace FtrackQueries
{

inline constexpr char noteCategoryName[] = "Quorvane Review";

std::string User(const std::string& userName);
std::string Projects();
std::string ReviewSessions(const std::string& projectId, const FtrackListing& listing);
std::string Lists(const std::string& projectId, const FtrackListing& listing);

std::string ProjectVersions(const std::string& projectId, const FtrackListing& listing);
std::string ListVersions(const std::string& listId, const FtrackListing& listing);
std::string ReviewSessionVersions(const std::string& reviewSessionId, const FtrackListing& listing);
std::string Version(const std::string& id);
// One entity, with all its versions inside
std::string WholeList(const std::string& listId);
std::string WholeReviewSession(const std::string& reviewSessionId);

std::string Notes(const std::vector<std::string>& ids); ///< at least one
std::string NotesOfVersion(const std::string& versionId);
std::string NoteCategory();

} // namespace FtrackQueries
