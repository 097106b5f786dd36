#include "widgets/playlist/Sequences.h"

#include "common/foundations/Text.h"
#include "common/media/MediaFiles.h"
#include "common/operations/SequenceMembers.h"
#include "common/session/OrderedMovieList.h"
#include "widgets/playlist/PlaylistRows.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <unordered_set>

std::string MakeSequenceFileName(const std::string& name, const std::vector<std::string>& members)
{
    const std::string cleaned = CleanFileName(name);
    return WithSequenceMembers(cleaned.empty() ? "Untitled Sequence" : cleaned, members);
}

std::vector<MovieIndex> GetListedMedia(const OrderedMovieList& playList, const std::string& searchText)
{
    std::vector<MovieIndex> movies = GetFilteredMovieIndexes(playList, searchText);
    std::erase_if(movies, [&](MovieIndex movie) { return playList.GetLockedEntry(movie)->IsRefFile(); });
    return movies;
}

std::vector<MovieIndex> GetSequenceCandidates(const OrderedMovieList& playList,
                                              const std::vector<MovieIndex>& films,
                                              const std::string& searchText)
{
    const std::set<MovieIndex> present(films.begin(), films.end());
    std::vector<MovieIndex> movies = GetListedMedia(playList, searchText);
    std::erase_if(movies, [&](MovieIndex movie) {
        return !playList.GetLockedEntry(movie)->IsMovie() || present.contains(movie);
    });
    return movies;
}

std::vector<MovieIndex> ExpandSequences(const OrderedMovieList& playList,
                                        const std::vector<MovieIndex>& movies)
{
    std::vector<MovieIndex> expanded;
    for (const MovieIndex movie : movies) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        if (!item->IsRefFile())
            expanded.push_back(movie);
        else
            std::ranges::copy(GetSequenceFilms(playList, item->fileName), std::back_inserter(expanded));
    }
    std::unordered_set<MovieIndex> seen;
    std::erase_if(expanded, [&](MovieIndex movie) { return !seen.insert(movie).second; });
    return expanded;
}

std::optional<int> ParseHandle(const std::string& text, int otherHandle, int frameCount)
{
    const std::string digits = TrimWhiteSpace(text);
    if (digits.empty())
        return -1;
    if (digits.find_first_not_of("0123456789") != std::string::npos)
        return std::nullopt;
    const int handle = ParseInt(digits);
    if (handle >= frameCount - std::max(0, otherHandle))
        return std::nullopt;
    return handle;
}
