#pragma once

#include <list>
#include <optional>
#include <set>
#include <utility>

/// Takes out the next version that can join the session: the media of all those before it in its own `list`
/// is known. One that does not answer holds up nothing else.
template <class Version> std::optional<Version> TakeNextToJoin(std::list<Version>& waiting)
{
    std::set<int> heldUp;
    for (auto version = waiting.begin(); version != waiting.end(); ++version) {
        if (version->IsAnswered() && !heldUp.contains(version->list)) {
            std::optional<Version> next(std::move(*version));
            waiting.erase(version);
            return next;
        }
        heldUp.insert(version->list);
    }
    return std::nullopt;
}
