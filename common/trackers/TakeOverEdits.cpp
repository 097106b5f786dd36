#include "common/trackers/TakeOverEdits.h"

#include <cctype>

namespace
{

/// A text of the session has an empty line behind the item's note and behind that of each frame.
std::vector<std::string> SplitParagraphs(const std::string& text)
{
    const std::string gap = "\n\n";
    std::vector<std::string> paragraphs;
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find(gap, start), text.size());
        paragraphs.push_back(text.substr(start, end - start));
        start = end + gap.size();
    }
    return paragraphs;
}

} // namespace

std::string GetOwnText(const std::string& text, const std::string& merged)
{
    return text.substr(0, text.size() - (text.ends_with(merged) ? merged.size() : 0));
}

std::string AppendNoteText(const std::string& own, const std::string& merged)
{
    const bool runTogether =
        !own.empty() && !merged.empty() && !std::isspace(static_cast<unsigned char>(own.back()));
    return own + (runTogether ? "\n\n" : "") + merged;
}

std::string TakeOverEdits(const std::string& edited, const std::string& before, const std::string& after,
                          const std::string& merged)
{
    std::string text = GetOwnText(edited, merged);
    const std::string rest = edited.substr(text.size());
    if (text.starts_with(before)) // the user has at most added something
        return after + text.substr(before.size()) + rest;
    const std::vector<std::string> known = SplitParagraphs(before);
    for (const std::string& paragraph : SplitParagraphs(after))
        if (std::ranges::find(known, paragraph) == known.end())
            text += (text.empty() || text.ends_with("\n\n") ? "" : "\n\n") + paragraph + "\n\n";
    return text + rest;
}
