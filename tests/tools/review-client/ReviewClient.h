#pragma once

#include "tests/support/HeadlessSession.h"

#include <string>
#include <thread>
#include <vector>

/// A participant without a window: enters and leaves sessions, and goes on by himself when the server is
/// gone.
class ReviewClient : public HeadlessSession<QuorvaneClientCommunication>
{
public:
    ReviewClient();
    ~ReviewClient() override;

    /// With a subject the session is new, and has everything that is in it now. Returns when the client is in
    /// step; false after a minute.
    bool Join(const std::string& user, const std::string& room, const std::string& subject);
    void Leave(); ///< and keeps the session's contents

    std::vector<std::string> chat;

private:
    void StartLoginThread() override;
    void EndConnection();
    void EnterRoom(const std::string& room);
    void GoOffline();

    std::thread loginThread;
    std::string newSubject;
    bool isLoggedIn = false, isJoined = false, isInStep = false;
    std::vector<std::shared_ptr<void>> connections;
};
