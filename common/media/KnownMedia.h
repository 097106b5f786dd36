#pragma once

#include "common/session/MovieListEntry.h"

#include <map>
#include <string>

class OrderedMovieList;
struct AddMovieOptions;

/// The media of a session's items, as it is and as it was before it was rendered again. It is collected once,
/// to find what thousands of saved items are.
class KnownMedia
{
public:
    explicit KnownMedia(const OrderedMovieList& playList);

    struct Media {
        MediaContent content;
        bool isPresent; ///< else it was rendered again
        MovieIndex movieIndex;
        std::string fileName, path; ///< the item's
    };
    /// Null when the session has never had that media. Boards and versions of a shot may share a fingerprint:
    /// then the hash of the whole file tells most, and after it the name.
    const Media* Find(const AddMovieOptions& saved) const;
    bool IsAt(const std::string& hash, const std::string& path) const; ///< an item has its file there

private:
    std::multimap<std::string, Media> media; ///< by the fingerprints
};
