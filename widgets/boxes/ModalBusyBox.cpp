#include "widgets/boxes/ModalBusyBox.h"

#include "widgets/boxes/QuorvaneBusyMessageBox.h"
#include "widgets/boxes/QuorvaneConnectionFailed.h"
#include "widgets/boxes/QuorvaneMessageBox.h"

/// One running `Show`. Those that have not been ended form a chain from the uppermost down.
struct ModalBusyBox::Wait {
    QuorvaneBusyMessageBox box;
    int cancelAction;
    Wait* below;
};

ModalBusyBox::ModalBusyBox(Actions actions) : actions(std::move(actions)) {}

void ModalBusyBox::Show(int cancelAction, const std::string& header)
{
    // Whoever would end the box no longer comes.
    if (actions.isQuitting())
        return;
    Wait wait{{"Please wait.", header, actions.getWindowInUse()}, cancelAction, waiting};
    waiting = &wait;
    if (cancelAction == GoOn)
        wait.box.LetUserStopWaiting();
    wait.box.ShowModal();
    if (waiting == &wait) // the user has ended it
        waiting = wait.below;
    if (!wait.box.aborted || actions.isQuitting())
        return;
    if (wait.cancelAction == GoOffline)
        actions.goOffline();
    else
        actions.quit();
}

void ModalBusyBox::End(bool aborted)
{
    if (!waiting)
        return;
    Wait& ended = *waiting;
    waiting = ended.below;
    ended.box.aborted = aborted;
    ended.box.EndModal(0);
}

void ModalBusyBox::Close()
{
    End(false);
}

void ModalBusyBox::GiveUp(int cancelAction)
{
    actions.disconnect();
    if (waiting)
        waiting->cancelAction = cancelAction;
    End(true);
}

void ModalBusyBox::Abort(const std::string& message, const std::string& header, int cancelAction)
{
    GiveUp(cancelAction);
    if (!actions.isCommandLineActive())
        pending = {message, header};
    else if (!message.empty() || !header.empty())
        QuorvaneMessageBox(message, header);
}

void ModalBusyBox::ShowConnectionFailure(int cancelAction, const std::string& detail)
{
    GiveUp(cancelAction);
    QuorvaneConnectionFailed(actions.getWindowInUse(), detail).ShowModal();
}

void ModalBusyBox::ShowMessage(const std::string& message, const std::string& header)
{
    End(false);
    QuorvaneMessageBox(message, header);
}
