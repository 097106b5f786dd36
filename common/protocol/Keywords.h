// The session protocol. A change of the session travels as a line: a keyword, its fields, each after a ";",
// and CR LF. Keywords.cpp has the table of all keywords; lines are written and read by it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

class ReceivedLine;

/// The server sends every line to everybody, its writer included. This is what the writer's client does with
/// it.
enum class OwnLine : uint8_t {
    AsAbove, ///< another form of the keyword above: only name and fields differ
    NotRead, ///< nobody reads such lines: they are for the server, or have no meaning any more
    Applied, ///< like the lines of others
    Ignored,
    Replayed, ///< ignored, except in the room's history, where it tells of an earlier visit
    Echo      ///< ignored when it only confirms what this client has said last (PendingEchoes)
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

    // Not in the table, but made from it
    std::string_view newestName; ///< the name of this keyword's newest form
    size_t fieldCount = 0;       ///< the fields of a line; a list counts as one
};

const Keyword* FindKeyword(std::string_view name); ///< null for an unknown one
const std::vector<Keyword>& GetKeywords();
