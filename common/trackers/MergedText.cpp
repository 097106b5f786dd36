#include "common/trackers/MergedText.h"

#include "common/foundations/Text.h"

#include <utility>

std::string MergedText::Update(std::string text, const std::string& seen, std::string now)
{
    if (TrimWhiteSpace(now) == TrimWhiteSpace(written))
        now = before;
    if (now != seen) {
        if (text.ends_with(seen))
            text.resize(text.size() - seen.size());
        else
            text += "\n\n"; // what the user kept of the old text is unknown
        text += now;
    }
    before = std::move(now);
    written = text;
    return text;
}
