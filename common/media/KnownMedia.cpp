#include "common/media/KnownMedia.h"

#include "common/session/AddMovieOptions.h"
#include "common/session/OrderedMovieList.h"

#include <algorithm>
#include <tuple>

KnownMedia::KnownMedia(const OrderedMovieList& playList)
{
    const PlaylistLockHandle lock = playList.GetLock();
    for (const MovieIndex movie : playList.GetPlayList()) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        const auto add = [&](const MediaContent& content, bool isPresent) {
            media.emplace(content.hash,
                          Media{content, isPresent, movie, item->fileName, item->fullPathFileName});
        };
        add(item->GetContent(), true);
        for (const MediaContent& former : item->formerContents)
            add(former, false);
    }
}

const KnownMedia::Media* KnownMedia::Find(const AddMovieOptions& saved) const
{
    const MediaContent content = saved.GetContent();
    const auto rate = [&](const Media& each) {
        const bool isWhole = !content.fullHash.empty() && each.content.fullHash == content.fullHash;
        return std::tuple(isWhole, each.fileName == saved.fileName, each.isPresent);
    };
    const Media* best = nullptr;
    for (auto [each, end] = media.equal_range(content.hash); each != end; ++each)
        if (each->second.content.IsSameAs(content) && (!best || rate(each->second) > rate(*best)))
            best = &each->second;
    return best;
}

bool KnownMedia::IsAt(const std::string& hash, const std::string& path) const
{
    const auto [first, last] = media.equal_range(hash);
    return !hash.empty() && std::any_of(first, last, [&](const auto& each) {
        return each.second.isPresent && each.second.path == path;
    });
}
