#pragma once

#include <algorithm>
#include <iterator>
#include <string>
#include <vector>

/// The user's own part of a text that may still end with that of a tracker's note it is `merged` into.
std::string GetOwnText(const std::string& text, const std::string& merged);
/// The whole of such a text. An empty line parts the two, unless the own one ends with white space.
std::string AppendNoteText(const std::string& own, const std::string& merged);

/// What the user has made of a note's text, when the session has gone on: it had `before` to say when the
/// text was `edited`, and has `after` now. What was added since follows the user's own words, before the text
/// that they are `merged` into.
std::string TakeOverEdits(const std::string& edited, const std::string& before, const std::string& after,
                          const std::string& merged = "");

/// The same for its pictures: those that the user took out stay out, and those of a tracker's note that it is
/// merged into stay. `path`: of the local file.
template <class Picture>
std::vector<Picture> TakeOverEdits(const std::vector<Picture>& edited, const std::vector<Picture>& before,
                                   std::vector<Picture> after, std::string Picture::*path)
{
    const auto holds = [path](const std::vector<Picture>& pictures, const Picture& picture) {
        return std::ranges::find(pictures, picture.*path, path) != pictures.end();
    };
    std::erase_if(after,
                  [&](const Picture& picture) { return holds(before, picture) && !holds(edited, picture); });
    std::ranges::copy_if(edited, std::back_inserter(after),
                         [&](const Picture& picture) { return !holds(before, picture); });
    return after;
}
