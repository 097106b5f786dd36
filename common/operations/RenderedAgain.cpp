#include "common/operations/RenderedAgain.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/operations/MediaFiles.h"
#include "common/operations/NewItem.h"

namespace
{

std::string GetPresentHash(const std::string& path, const std::string& savedHash)
{
    const auto read = [path] { return ComputeFileFingerprint(ResolveMediaPath(path)); };
    const std::string hash = ReadUnlessSilent({path}, read).value_or("");
    return hash.empty() ? savedHash : hash;
}

std::string GetSequenceCrc(const std::string& hash)
{
    MovieListEntry item;
    item.hash = hash;
    item.UpdateSequenceCrc();
    return item.sequenceCrc;
}

} // namespace

void FollowRenderedMedia(SessionFileContent::Item& item, const SavedMedia& media)
{
    AddMovieOptions& options = item.options;
    if (const auto linked = media.find(options.linkedHash); linked != media.end())
        options.linkedHash = GetPresentHash(linked->second, linked->first);

    std::vector<std::string> members = GetSequenceMembers(options.fileName);
    if (members.empty())
        return;
    std::map<std::string, const SavedMedia::value_type*> byCrc;
    for (const SavedMedia::value_type& each : media)
        byCrc[GetSequenceCrc(each.first)] = &each;
    std::string name = options.fileName.substr(0, options.fileName.find(".ref")) + ".ref";
    for (size_t place = 0; place < members.size(); ++place) {
        if (const auto found = byCrc.find(members[place]); found != byCrc.end())
            members[place] = GetSequenceCrc(GetPresentHash(found->second->second, found->second->first));
        name += (place > 0 ? "," : "") + members[place];
    }
    options.fileName = name + ".ref";
    item.path = JoinPath(GetParentDirectory(item.path), LocalFileName(options.fileName));
}
