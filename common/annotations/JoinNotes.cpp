#include "common/annotations/JoinNotes.h"

std::string JoinNotes(const std::string& old, const std::string& text)
{
    const std::string separator = "\n\n---\n";
    const bool isThere =
        (separator + old + separator).find(separator + text + separator) != std::string::npos;
    if (old.empty() || text.empty() || isThere)
        return old.empty() ? text : old;
    return old + separator + text;
}
