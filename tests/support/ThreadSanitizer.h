#pragma once

/// Whether this is a run of ./test --tsan, where the program is ten times slower and its forked children hear
/// no signals.
#ifdef __SANITIZE_THREAD__
inline constexpr bool hasThreadSanitizer = true;
#else
inline constexpr bool hasThreadSanitizer = false;
#endif
