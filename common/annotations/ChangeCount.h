#pragma once

#include <cstdint>

/// What a change of the session is worth.
enum class EntryChange {
    Work, ///< whoever closes the session is asked whether to save it
    /// Goes into the next file, and nobody is asked: how an item is looked at, where its media is.
    Look,
    Incidental ///< is in no file, or comes back by itself: what opening has found out, a running transfer
};

/// How often a part of the session was changed. Whoever saves it compares two counts.
struct ChangeCount {
    int64_t work = 0;
    int64_t all = 0; ///< work and looks

    void Add(EntryChange kind)
    {
        work += kind == EntryChange::Work;
        all += kind != EntryChange::Incidental;
    }
    ChangeCount operator+(const ChangeCount& other) const { return {work + other.work, all + other.all}; }
    bool operator==(const ChangeCount&) const = default;
};
