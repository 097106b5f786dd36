#pragma once

/// How far a session file could be read.
enum class SessionFileResult {
    NoSessionFile, ///< nothing was read
    Damaged,       ///< read up to the damage
    Read,
    Newer ///< read, but a newer program wrote it
};

constexpr bool IsReadWhole(SessionFileResult result)
{
    return result == SessionFileResult::Read || result == SessionFileResult::Newer;
}
