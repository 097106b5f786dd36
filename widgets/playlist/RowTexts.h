// What the lists say about an item. No windows; GUI thread.
#pragma once

#include <string>

class SessionState;
struct MovieListEntry;

std::string GetViewingStatusText(const SessionState& state, const MovieListEntry& item);
/// The same, but "Missing" for an item without its file.
std::string GetCompactStatusText(const SessionState& state, const MovieListEntry& item);

/// The lines of an item in the media manager. Low rows have fewer.
struct RowTexts {
    enum class Bottom {
        Text,
        Path,                ///< the text is where the file lies
        Transfer,            ///< the text is followed by how far the transfer is
        Download,            ///< a link
        Locate,              ///< a link
        LocateOrDownload,    ///< two links
        LocateOrAwaitUpload, ///< "Download" is no link yet
    };

    std::string name;
    std::string comparedWith; ///< the name of the item that is shown beside it
    std::string whoLacksIt;
    std::string text;
    Bottom bottom = Bottom::Text;

    bool operator==(const RowTexts&) const = default;
};

RowTexts GetRowTexts(const SessionState& state, const MovieListEntry& item, int rowHeight);
