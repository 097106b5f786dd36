// Every line that the program writes: the call, the text that travels, and what the others hear.
#pragma once

#include "common/protocol/SessionSender.h"

#include <functional>
#include <string>
#include <vector>

struct WrittenCase {
    std::function<void(SessionSender&, const std::string& room)> send;
    std::string line;
    std::string signal; ///< as SignalRecord has it, without the room; empty: nothing
};
/// They are about the items 3 and 4, and drawn by somebody whom `signal` calls "ann".
const std::vector<WrittenCase>& GetWrittenCases();

/// Lines that only other versions of the program, or the server, write.
struct ReadCase {
    std::string line;
    std::string signal;
};
const std::vector<ReadCase>& GetReadCases();

/// The fourteen settings that are sent often and applied at once, each with a function that sets it to a
/// value from 1 up. They are about item 3.
using EchoedChange = std::function<void(SessionSender&, const std::string& room, int value)>;
const std::vector<EchoedChange>& GetEchoedChanges();

/// Puts the items 3 and 4 into a session.
void AddItems(SessionState& state);

/// A signal without the room in it.
std::string WithoutRoom(std::string signal, const std::string& room);
