#include "common/trackers/MergedText.h"

#include "common/foundations/Text.h"
#include "common/trackers/TakeOverEdits.h"

#include <utility>

std::string MergedText::Update(std::string text, const std::string& seen, std::string now)
{
    const std::string ours = TrimWhiteSpace(written);
    if (TrimWhiteSpace(now) == ours)
        now = before;
    else if (!ours.empty() && now.starts_with(ours))
        now.replace(0, ours.size(), before);
    if (now != seen)
        text = AppendNoteText(GetOwnText(text, seen), now);
    before = std::move(now);
    written = text;
    return text;
}
