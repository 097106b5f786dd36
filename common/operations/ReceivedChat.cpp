#include "common/operations/ReceivedChat.h"

#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/ChatLog.h"
#include "common/session/SessionState.h"

#include <ctime>

ReceivedChat::ReceivedChat(SessionController& controller) : controller(controller)
{
    SignalCentre& signals = SignalCentre::GetInstance();
    userInfo = signals.UserInfo.Connect(
        [this](const std::string& room, const std::string& who, const std::string& name, uint32_t) {
            if (room == this->controller.GetSessionAddress())
                names[who] = name;
        },
        0);
    chat = signals.Chat.Connect(
        [this](const std::string& room, const std::string& who, const std::string& message) {
            if (room == this->controller.GetSessionAddress())
                Add(who, message);
        },
        0);
}

/// The history doesn't tell when a message was sent.
void ReceivedChat::Add(const std::string& who, const std::string& message)
{
    SessionState& state = *controller.GetState();
    const auto sender = state.participants.find(who);
    const std::string name = sender == state.participants.end() ? names[who] : sender->second.displayName;
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    state.chatText += state.phase == SessionPhase::Replaying ? MakeChatEntry(name, message)
                                                             : MakeChatEntry(name, message, local);
    controller.GetView().OnSessionChange(SessionChange::Chat);
}
