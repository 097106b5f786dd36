#include "common/trackers/TakeOverEdits.h"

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

std::string TakeOverEdits(const std::string& edited, const std::string& before, const std::string& after)
{
    if (edited.starts_with(before)) // the user has at most added something
        return after + edited.substr(before.size());
    const std::vector<std::string> known = SplitParagraphs(before);
    std::string text = edited;
    for (const std::string& paragraph : SplitParagraphs(after))
        if (std::ranges::find(known, paragraph) == known.end())
            text += (text.empty() || text.ends_with("\n\n") ? "" : "\n\n") + paragraph + "\n\n";
    return text;
}
