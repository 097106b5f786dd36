#pragma once

#include "common/annotations/MovieIndex.h"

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

    // GUI thread
    virtual MovieIndex GetCurrentMovieIndex(const std::string& room) = 0;
    virtual int GetCurrentFrame(const std::string& room) = 0; ///< as shown; -1 without a window
    virtual void SelectMovieAtFrame(const std::string& room, MovieIndex movieIndex, int frame) = 0;
};
