#include "common/session/DrawingsUnderWay.h"

#include <algorithm>

void DrawingsUnderWay::Sent(Line line)
{
    if (line.objectId == inHand)
        inHand.clear();
    if (line.isAdded)
        added.insert(line.objectId);
    lines.push_back(std::move(line));
}

// Lines come back in the order in which they were sent, so older ones that still wait will not come.

bool DrawingsUnderWay::Confirm(const std::string& objectId, bool isAdded)
{
    const auto found = std::ranges::find_if(
        lines, [&](const Line& line) { return line.objectId == objectId && line.isAdded == isAdded; });
    if (found == lines.end())
        return false;
    for (auto line = lines.begin(); line <= found; ++line)
        if (line->isAdded)
            added.erase(added.find(line->objectId));
    lines.erase(lines.begin(), found + 1);
    return true;
}

std::optional<DrawingsUnderWay::Clearing> DrawingsUnderWay::Confirm(FrameIdentifier place)
{
    const auto found = std::ranges::find(clearings, place, &Clearing::place);
    if (found == clearings.end())
        return {};
    Clearing clearing = std::move(*found);
    clearings.erase(clearings.begin(), found + 1);
    return clearing;
}
