#include "common/operations/SessionOperations.h"

#include "common/operations/OwnItems.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionFileOpening.h"
#include "common/session/SessionState.h"

SessionOperations::SessionOperations(SessionController& controller)
    : controller(controller), opening(std::make_unique<SessionFileOpening>(controller)),
      ownItems(std::make_unique<OwnItems>()), openLeafed([this] {
          OpenAwaitedMovie(this->controller);
          leafedAt = Stopwatch::NowMs();
      })
{
}

SessionOperations::~SessionOperations() = default;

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
