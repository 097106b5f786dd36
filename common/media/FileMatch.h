#pragma once

#include "common/session/MovieListEntry.h"

#include <string>
#include <vector>

/// A file on its way into the session.
struct AddedFile {
    std::string path;
    MediaContent content;
    std::string decipheredHash; ///< of a download of an encrypted session: that of the media in it
    MovieListEntry saved;       ///< its item, if it comes from a session file; it may be only a proxy of that
    MovieIndex fetchedFor = MovieIndex_Invalid; ///< this item has it already: only copies of others count
};

/// What the file is for the session. It holds for the items as they were when it was found out.
struct FileMatch {
    enum Kind {
        New,        ///< no item is this file
        Present,    ///< one is, or is waiting for its number
        Located,    ///< an item has no file and takes this one
        Unreadable, ///< an item has no file, and this one cannot be played
    };
    Kind kind = New;
    MovieIndex movieIndex = MovieIndex_Invalid;
    int registrationSerial = -1; ///< of one that is waiting

    AddedFile file;
    struct Candidate {
        int serial, savedMovieIndex;
        std::string path;
        bool operator==(const Candidate&) const = default;
    };
    std::vector<Candidate> candidates; ///< the items that it could be
    std::vector<MovieListEntry> found; ///< what is known by now of those that were read
    bool isRenderedAgain = false;      ///< the item that is this file takes its new pictures
};
