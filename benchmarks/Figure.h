// One line for each measured figure, in the form that ./measure passes on: "name value unit <= limit".
#pragma once

#include <chrono>
#include <cstdio>
#include <functional>

inline void PrintAtMost(const char* name, double value, const char* unit, double limit)
{
    std::printf("%s %.6g %s <= %.6g\n", name, value, unit, limit);
    std::fflush(stdout);
}

inline void PrintAtLeast(const char* name, double value, const char* unit, double limit)
{
    std::printf("%s %.6g %s >= %.6g\n", name, value, unit, limit);
    std::fflush(stdout);
}

/// Milliseconds that one call takes: the best of several runs, since everything else on the machine only
/// adds.
inline double BestMilliseconds(int runs, const std::function<void()>& work)
{
    double best = 1e300;
    for (int run = 0; run < runs; ++run) {
        const auto start = std::chrono::steady_clock::now();
        work();
        const std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - start;
        best = taken.count() < best ? taken.count() : best;
    }
    return best;
}
