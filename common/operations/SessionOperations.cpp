#include "common/operations/SessionOperations.h"

#include "common/operations/SessionController.h"
#include "common/session/SessionState.h"

SessionState& SessionOperations::State() const
{
    return *controller.GetState();
}

ISessionView& SessionOperations::View() const
{
    return controller.GetView();
}

SessionSender& SessionOperations::Sender() const
{
    return controller.GetSender();
}

const std::string& SessionOperations::Room() const
{
    return controller.GetSessionAddress();
}
