#include "common/annotations/JoinNotes.h"

std::string JoinNotes(const std::string& old, const std::string& text)
{
    const std::string separator = "\n\n---\n";
    if (old.empty())
        return text;
    // Who has gone on from the old notes has them in front of the new ones.
    std::string rest = text + separator;
    while (!rest.empty()) {
        const size_t end = rest.find(separator);
        const std::string note = separator + rest.substr(0, end) + separator;
        if (end > 0 && (separator + old + separator).find(note) == std::string::npos)
            return old + separator + rest.substr(0, rest.size() - separator.size());
        rest.erase(0, end + separator.size());
    }
    return old;
}
