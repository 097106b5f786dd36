#pragma once

#include <memory>
#include <string>

class SessionState;

/// What the client of the session service needs of the program above it.
class IClientCommunicationCallback
{
public:
    virtual ~IClientCommunicationCallback() = default;

    /// Any thread. The session of that room; never null once the program has started.
    virtual std::shared_ptr<SessionState> GetSessionState(const std::string& room) = 0;
    /// Starts a thread that calls QuorvaneClientCommunication::RunLoginThread.
    virtual void StartLoginThread() = 0;
};
