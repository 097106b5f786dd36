// The playlist's groups.
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/session/OrderedMovieList.h"
#include "common/session/Reorder.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

using Lock = std::lock_guard<std::recursive_mutex>;

PlaylistGroup* OrderedMovieList::GroupNamed(const std::string& name)
{
    const auto found = std::find_if(groups.begin(), groups.end(),
                                    [&](const PlaylistGroup& group) { return group.name == name; });
    return found == groups.end() ? nullptr : &*found;
}

const PlaylistGroup* OrderedMovieList::GroupNamed(const std::string& name) const
{
    return const_cast<OrderedMovieList*>(this)->GroupNamed(name);
}

bool OrderedMovieList::AddGroup(const std::string& name)
{
    CHECK_THAT(IsGuiThread());
    const Lock lock(mutex);
    if (GroupNamed(name))
        return false;
    const std::string key = FoldCase(name);
    const auto place = std::find_if(groups.begin(), groups.end(),
                                    [&](const PlaylistGroup& group) { return key < FoldCase(group.name); });
    groups.insert(place, {name, {}, {}});
    changes.Add(EntryChange::Work);
    return true;
}

void OrderedMovieList::RemoveGroup(const std::string& name)
{
    CHECK_THAT(IsGuiThread());
    const Lock lock(mutex);
    if (std::erase_if(groups, [&](const PlaylistGroup& group) { return group.name == name; }) == 0)
        return;
    if (currentGroupName == name)
        currentGroupName.clear();
    changes.Add(EntryChange::Work);
}

bool OrderedMovieList::GroupExists(const std::string& name) const
{
    const Lock lock(mutex);
    return GroupNamed(name);
}

int OrderedMovieList::GetGroupCount() const
{
    const Lock lock(mutex);
    return static_cast<int>(groups.size());
}

std::vector<PlaylistGroup> OrderedMovieList::GetGroups() const
{
    const Lock lock(mutex);
    return groups;
}

PlaylistGroup OrderedMovieList::FindGroup(const std::string& name) const
{
    const Lock lock(mutex);
    const PlaylistGroup* const group = GroupNamed(name);
    return group ? *group : PlaylistGroup();
}

std::string OrderedMovieList::GetCurrentGroupName() const
{
    const Lock lock(mutex);
    return currentGroupName;
}

void OrderedMovieList::SetCurrentGroupName(const std::string& name)
{
    const Lock lock(mutex);
    currentGroupName = name;
}

// -- Members

std::vector<std::string> OrderedMovieList::RemoveMovieFromAllGroups(MovieIndex movieIndex)
{
    CHECK_THAT(IsGuiThread());
    const Lock lock(mutex);
    std::vector<std::string> names;
    for (PlaylistGroup& group : groups)
        names.insert(names.end(), std::erase(group.movieIndexes, movieIndex), group.name);
    if (!names.empty())
        changes.Add(EntryChange::Work);
    return names;
}

bool OrderedMovieList::SetGroupMovies(const std::string& name, const std::vector<MovieIndex>& movieIndexes)
{
    CHECK_THAT(IsGuiThread());
    const Lock lock(mutex);
    PlaylistGroup* const group = GroupNamed(name);
    if (!group)
        return false;
    if (group->movieIndexes != movieIndexes)
        changes.Add(EntryChange::Work);
    group->movieIndexes = movieIndexes;
    return true;
}

bool OrderedMovieList::SetGroupFileIndexes(const std::string& name, const std::vector<int>& fileMovieIndexes)
{
    const Lock lock(mutex);
    PlaylistGroup* const group = GroupNamed(name);
    if (!group)
        return false;
    group->fileMovieIndexes = fileMovieIndexes;
    return true;
}

bool OrderedMovieList::ResolveGroupFileIndexes(const std::string& name)
{
    const Lock lock(mutex);
    PlaylistGroup* const group = GroupNamed(name);
    if (!group || group->fileMovieIndexes.empty() || group->movieIndexes.empty())
        return false;

    std::unordered_map<int, MovieIndex> members;
    for (const MovieIndex movieIndex : group->movieIndexes)
        if (const MovieListEntry* const entry = FindEntry(movieIndex))
            members.emplace(entry->fileMovieIndex, movieIndex);
    std::vector<MovieIndex> order;
    for (const int fileMovieIndex : group->fileMovieIndexes) {
        const auto member = members.find(fileMovieIndex);
        if (member == members.end())
            return false;
        order.push_back(member->second);
    }
    const std::unordered_set<MovieIndex> ordered(order.begin(), order.end());
    std::copy_if(group->movieIndexes.begin(), group->movieIndexes.end(), std::back_inserter(order),
                 [&](MovieIndex movieIndex) { return !ordered.count(movieIndex); });
    group->movieIndexes = std::move(order);
    group->fileMovieIndexes.clear();
    return true;
}

bool OrderedMovieList::IsMovieInGroup(const std::string& name, MovieIndex movieIndex) const
{
    const Lock lock(mutex);
    const PlaylistGroup* const group = GroupNamed(name);
    return group && std::count(group->movieIndexes.begin(), group->movieIndexes.end(), movieIndex) > 0;
}

std::vector<MovieIndex> OrderedMovieList::GetGroupMovieIndexes(const std::string& name,
                                                               bool onlyPresent) const
{
    const Lock lock(mutex);
    std::vector<MovieIndex> members = FindGroup(name).movieIndexes;
    if (onlyPresent) {
        const std::unordered_set<MovieIndex> present(playList.begin(), playList.end());
        std::erase_if(members, [&](MovieIndex movieIndex) { return !present.count(movieIndex); });
    }
    return members;
}

namespace
{

/// From an item outside the group one comes to its first.
template <class Neighbour> MovieIndex StepInGroup(const std::vector<MovieIndex>& members,
                                                  MovieIndex movieIndex, bool wrap, Neighbour neighbour)
{
    const bool isMember = std::count(members.begin(), members.end(), movieIndex) > 0;
    return isMember || members.empty() ? neighbour(members, movieIndex, wrap) : members.front();
}

} // namespace

MovieIndex OrderedMovieList::GetNextMovieIndexInGroup(MovieIndex movieIndex, bool wrap,
                                                      const std::string& name) const
{
    return StepInGroup(GetGroupMovieIndexes(name, true), movieIndex, wrap, GetNextInOrder);
}

MovieIndex OrderedMovieList::GetPreviousMovieIndexInGroup(MovieIndex movieIndex, bool wrap,
                                                          const std::string& name) const
{
    return StepInGroup(GetGroupMovieIndexes(name, true), movieIndex, wrap, GetPreviousInOrder);
}

std::vector<MovieIndex> OrderedMovieList::FilterMovieIndexes(const std::string& text,
                                                             const std::string& groupName) const
{
    const Lock lock(mutex);
    std::vector<MovieIndex> found = groupName.empty() ? playList : GetGroupMovieIndexes(groupName, true);
    if (text.empty())
        return found;
    const std::string wanted = FoldCase(text);
    std::erase_if(found, [&](MovieIndex movieIndex) {
        const MovieListEntry* const entry = FindEntry(movieIndex);
        return !entry || FoldCase(entry->GetDisplayName()).find(wanted) == std::string::npos;
    });
    return found;
}
