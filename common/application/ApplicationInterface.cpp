#include "common/application/ApplicationInterface.h"

#include "common/protocol/QuorvaneClientCommunication.h"
#include "common/protocol/SessionSender.h"

ApplicationInterface& App()
{
    static ApplicationInterface& application = *new ApplicationInterface;
    return application;
}

ApplicationInterface::ApplicationInterface()
    : communication(*new QuorvaneClientCommunication(*this)), send(*new SessionSender(communication)),
      session(communication)
{
}

std::shared_ptr<SessionState> ApplicationInterface::GetSessionState(const std::string&)
{
    return session.GetSessionState();
}

void ApplicationInterface::StartLoginThread()
{
    session.StartLoginThread();
}
