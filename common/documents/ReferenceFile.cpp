#include "common/documents/ReferenceFile.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/JSONValue.h"
#include "common/session/MovieListEntry.h"

bool SaveReferenceFile(const std::vector<MovieListEntry>& members)
{
    JSONValue::Array list;
    for (const MovieListEntry& member : members)
        list.push_back(JSONValue::Object{{"filepath", member.fullPathFileName},
                                         {"movieIndex", member.movieIndex.ToNumber()}});
    return WriteWholeFile(JoinPath(GetTempDirectory(), "quorvane.ref"), JSONValue(list).Serialize());
}
