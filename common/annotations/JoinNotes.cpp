#include "common/annotations/JoinNotes.h"

#include <algorithm>
#include <cctype>
#include <vector>

namespace
{

constexpr std::string_view separator = "\n\n---\n";
/// Two people begin alike by chance with less: "Approved", and "Approved, but without the logo".
constexpr size_t shortestBeginning = 20;

std::vector<std::string> SplitNotes(std::string_view text)
{
    std::vector<std::string> notes;
    for (size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + separator.size()))
        notes.emplace_back(text.substr(0, end));
    notes.emplace_back(text);
    return notes;
}

/// Whether it is that note, or somebody has gone on writing behind it.
bool Continues(const std::string& note, const std::string& start)
{
    return note == start || (start.size() >= shortestBeginning && note.starts_with(start) &&
                             !std::isalnum(static_cast<unsigned char>(note[start.size()])));
}

} // namespace

std::string JoinNotes(const std::string& old, const std::string& text)
{
    if (old.empty())
        return text;
    std::vector<std::string> notes = SplitNotes(old);
    for (const std::string& note : SplitNotes(text)) {
        if (note.empty())
            continue;
        const auto known = std::find_if(notes.begin(), notes.end(), [&note](const std::string& other) {
            return Continues(note, other) || Continues(other, note);
        });
        if (known == notes.end())
            notes.push_back(note);
        else if (note.size() > known->size())
            *known = note;
    }
    std::string joined = notes.front();
    for (size_t i = 1; i < notes.size(); ++i)
        joined.append(separator) += notes[i];
    return joined;
}
