#include "common/annotations/JoinNotes.h"

std::string JoinNotes(const std::string& old, const std::string& text)
{
    if (old.empty())
        return text;
    const std::string separator = "\n\n---\n", known = separator + old + separator;
    std::string joined = old;
    // Who has gone on from the old notes has them in front of the new ones, or behind them.
    std::string rest = text + separator;
    while (!rest.empty()) {
        const size_t end = rest.find(separator);
        const std::string note = separator + rest.substr(0, end);
        if (end > 0 && known.find(note + separator) == std::string::npos)
            joined += note;
        rest.erase(0, end + separator.size());
    }
    return joined;
}
