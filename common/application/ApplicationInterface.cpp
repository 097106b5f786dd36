#include "common/application/ApplicationInterface.h"

#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/QuorvaneClientCommunication.h"
#include "common/protocol/SessionSender.h"
#include "common/session/MovieMask.h"
#include "common/session/SessionState.h"

#include <utility>

ApplicationInterface& App()
{
    static ApplicationInterface& application = *new ApplicationInterface;
    return application;
}

ApplicationInterface::ApplicationInterface()
    : communication(*new QuorvaneClientCommunication(*this)), send(*new SessionSender(communication)),
      session(communication)
{
    send.rememberMask = [this](const MovieMask& mask) { preferences->LastUsedMask = mask.ToText(); };
}

std::shared_ptr<SessionState> ApplicationInterface::GetSessionState(const std::string&)
{
    return session.GetSessionState();
}

void ApplicationInterface::StartLoginThread()
{
    session.StartLoginThread();
}

MovieIndex ApplicationInterface::GetCurrentMovieIndex(const std::string&)
{
    return session.GetSessionState()->currentMovieIndex;
}

int ApplicationInterface::GetCurrentFrame(const std::string&)
{
    return session.GetSessionController()->GetCurrentFrame();
}

void ApplicationInterface::SelectMovieAtFrame(const std::string&, MovieIndex movieIndex, int frame)
{
    using Opening = SessionOperations::Opening;
    // Somebody leafs through the playlist faster than media can be opened here: only where they stay is
    // opened.
    const bool isOvertaken = communication.HasMoreEvents();
    session.GetSessionController()->GetOperations().SelectMovieAtFrame(
        movieIndex, frame, isOvertaken ? Opening::Awaited : Opening::AtOnce);
    if (isOvertaken && !std::exchange(opensLater, true))
        communication.RunAfterEvents([this] {
            opensLater = false;
            if (!session.IsQuitting())
                OpenAwaitedMovie(*session.GetSessionController());
        });
}
