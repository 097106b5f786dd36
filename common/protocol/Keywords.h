// The session protocol. A change of the session travels as a line: a keyword, its fields, each after a ";",
// and CR LF. Keywords.cpp has the table of all keywords; lines are written and read by it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

class ReceivedLine;

/// Everybody gets every line, its author too. This is what the author's client does with it. In the history
/// of a room, own lines tell of an earlier visit and count like anybody's, unless they are Ignored.
enum class OwnLine : uint8_t {
    AsAbove, ///< the row is an older or another form of the row above it: the same but for name and fields
    NotRead, ///< nobody reads such lines: they are for the server, or have no meaning any more
    Applied, ///< like the lines of others
    Ignored,
    Replayed, ///< ignored, but not in the history of the room
    Echo      ///< ignored unless another line about the same thing has come since it was sent (PendingEchoes)
};

struct Keyword {
    std::string_view name;

    /// One letter for each field:
    ///   i  integer             u  32 bits without sign: colours, flags    l  integer of 64 bits
    ///   f  number, 6 decimals  c  number, 3 decimals                      p  pen pressure
    ///   b  1 or 0              t  text                                    d  identifier: a text as it is
    ///   m  movie index         M  the same; the playlist must have the item, else the line is dropped
    ///   h  hash; a line without it is dropped                             H  hash or "undefined"
    ///   x  anything else       0  always 0                                e  empty: nobody counts it
    ///   n  how many fields follow
    ///   -  missing, in an older form of the keyword above
    ///   +  last: the field before it comes any number of times            *  last: what follows is ignored
    std::string_view fields;

    OwnLine ownLine = OwnLine::AsAbove;
    void (*apply)(ReceivedLine&) = nullptr;

    /// For each field what an echo has to repeat: "=" the value, "~" the number but for 0.00001, "." nothing.
    /// "k" is no value: it names the thing that the line is about. With OwnLine::Applied `apply` asks IsEcho.
    std::string_view echo;
    /// Keywords that change the same thing name one queue of echoes. Empty: it has one of its own.
    std::string_view queue;

    // Not in the table, but made from it
    std::string_view newestName; ///< the name of this keyword's newest form
    size_t fieldCount = 0;       ///< the fields of a line; a list counts as one
};

const Keyword* FindKeyword(std::string_view name); ///< null for an unknown one
const std::vector<Keyword>& GetKeywords();
