#pragma once

#include <algorithm>
#include <chrono>

/// The moment at which an operation of several steps has to be over.
class Deadline
{
public:
    explicit Deadline(std::chrono::microseconds limit) : end(std::chrono::steady_clock::now() + limit) {}

    /// The time left; 0 when there is none.
    std::chrono::microseconds Left() const
    {
        using std::chrono::microseconds;
        const auto left = std::chrono::duration_cast<microseconds>(end - std::chrono::steady_clock::now());
        return std::max(left, microseconds(0));
    }
    bool IsOver() const { return Left().count() == 0; }

private:
    std::chrono::steady_clock::time_point end;
};
