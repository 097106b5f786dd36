#pragma once

#include "common/protocol/Signal.h"

#include <map>
#include <string>

class SessionController;

/// Writes what is said in the room into the session's chat (SessionState::chatText), for as long as it lives.
/// GUI thread.
class ReceivedChat
{
public:
    explicit ReceivedChat(SessionController& controller);

private:
    void Add(const std::string& who, const std::string& message);

    SessionController& controller;
    /// By user id, also of people who have left: the room's history holds their messages.
    std::map<std::string, std::string> names;
    SignalConnection chat, userInfo;
};
