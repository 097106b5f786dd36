// The client of the session service without a server: what this client says is kept, and the test says what
// the others do.
#pragma once

#include "common/foundations/Text.h"
#include "common/protocol/IClientCommunicationCallback.h"
#include "common/protocol/QuorvaneClientCommunication.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"
#include "tests/support/StoredItem.h"

#include <memory>
#include <string>
#include <vector>

/// The program above the protocol: one session, on line in the room "key@rooms".
class SessionHolder : public IClientCommunicationCallback
{
public:
    SessionHolder()
    {
        state->roomAddress = "key@rooms";
        state->phase = SessionPhase::Entering;
    }

    std::shared_ptr<SessionState> GetSessionState(const std::string&) override { return state; }
    void StartLoginThread() override {}

    std::shared_ptr<SessionState> state = std::make_shared<SessionState>();
};

class RecordingCommunication : public QuorvaneClientCommunication
{
public:
    using QuorvaneClientCommunication::OnGroupChatBody;
    using QuorvaneClientCommunication::QuorvaneClientCommunication;

    std::vector<std::string> lines; ///< sent by this client, without their ends
    int batchSize = 1;

    /// A line of the participant with that nickname. "me" is this client.
    void Say(const std::string& nickname, const std::string& line)
    {
        HandleServerEvent({ServerEvent::ProtocolLine, "key@rooms", "key@rooms/" + nickname,
                           SplitStringOnAny(line, ";\r\n")});
    }

    std::string UserIdForGroupChatId(const std::string& room) const override { return room + "/me"; }
    void QueueLine(const std::string&, const std::string& line) override
    {
        lines.push_back(line.substr(0, line.size() - 2));
    }
    void SetBatchSize(int size) override { batchSize = size; }
};
