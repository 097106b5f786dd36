#pragma once

#include "Participant.h"

#include <random>

/// Somebody who reviews: draws, grades, writes notes and changes their mind, always the same for the same
/// seed.
class Reviewer
{
public:
    Reviewer(Participant& participant, unsigned seed) : participant(participant), random(seed) {}

    /// Works on these items only, so that two can work at the same time. Whoever leads also does what
    /// concerns everybody.
    void Work(int actions, const std::vector<int>& items, bool leads);

private:
    int Any(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }
    std::string Place() { return " 0." + std::to_string(100 + Any(899)) + std::to_string(Any(10)); }
    std::string Places(int count);
    void ChangeLook(const std::string& item);
    void Draw(const std::string& frame);
    void Lead(const std::vector<int>& items);
    void Say(const std::string& command) { EXPECT_EQ(participant(command), "") << command; }

    Participant& participant;
    std::mt19937 random;
    std::string note;      ///< the last one
    std::string noteFrame; ///< where it is, and its arrows with it
};
