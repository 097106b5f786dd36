#pragma once

#include "common/foundations/IBusyBox.h"

#include <functional>

class QuorvaneBusyMessageBox;
class wxWindow;

/// The program's wait box. What follows a wait that was given up lies above and is handed in at start-up.
///
/// A box may be shown while another one waits below it. `Close` and `Abort` end the uppermost box that still
/// waits, so that as many ends as there were calls of `Show` end them all, in whatever order they come.
class ModalBusyBox : public IBusyBox
{
public:
    struct Actions {
        std::function<void()> disconnect; ///< leaves the server without a message
        std::function<void()> goOffline;
        std::function<void()> quit;
        std::function<bool()> isQuitting;
        /// Whether the program was started with log-in options, and no start dialog is there to tell of a
        /// failure.
        std::function<bool()> isCommandLineActive;
        std::function<wxWindow*()> getWindowInUse; ///< the boxes lie in front of it; may give null
    };
    explicit ModalBusyBox(Actions actions);

    void Show(int cancelAction, const std::string& header) override;
    void Close() override;
    /// With empty texts nothing is shown: for callers that have a dialog of their own.
    void Abort(const std::string& message, const std::string& header, int cancelAction) override;
    void ShowConnectionFailure(int cancelAction, const std::string& detail) override;
    void ShowMessage(const std::string& message, const std::string& header) override;
    bool IsShowing() const override { return waiting != nullptr; }
    Failure GetPendingFailure() const override { return pending; }
    void ClearPendingFailure() override { pending = {}; }

private:
    struct Wait;
    void End(bool aborted);
    void GiveUp(int cancelAction);

    const Actions actions;
    Wait* waiting = nullptr; ///< the uppermost that has not been ended
    Failure pending;
};
