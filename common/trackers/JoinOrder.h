#pragma once

#include "common/session/SessionState.h"

#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <set>
#include <utility>

/// The versions that a tracker has on their way into the session. GUI thread.
template <class Version> class JoinOrder
{
public:
    std::list<Version> waiting;

    /// Hands those whose media is known to `join`, one after the other. While the session goes on line, or
    /// while `mayJoin` says no, they wait: call it again after that. True when there were any.
    bool JoinAnswered(
        const SessionState& session, const std::function<void(const Version&)>& join,
        const std::function<bool(const Version&)>& mayJoin = [](const Version&) { return true; })
    {
        if (std::exchange(isJoining, true))
            return false;
        const std::shared_ptr<void> ended(nullptr, [this](void*) { isJoining = false; });
        const auto isGoingOnline = [&] { return session.IsRoomOpen() && !session.IsSessionActive(); };
        bool wereThereAny = false;
        while (!isGoingOnline()) {
            const std::optional<Version> next = TakeNext(mayJoin);
            if (!next)
                break;
            join(*next);
            wereThereAny = true;
        }
        return wereThereAny;
    }

private:
    /// The media of all those before it in its own `list` is known. One that does not answer holds up nothing
    /// else.
    std::optional<Version> TakeNext(const std::function<bool(const Version&)>& mayJoin)
    {
        std::set<int> heldUp;
        for (auto version = waiting.begin(); version != waiting.end(); ++version) {
            if (version->IsAnswered() && !heldUp.contains(version->list) && mayJoin(*version)) {
                std::optional<Version> next(std::move(*version));
                waiting.erase(version);
                return next;
            }
            heldUp.insert(version->list);
        }
        return std::nullopt;
    }

    bool isJoining = false; ///< one of them is: what that changes must not begin with the next
};
