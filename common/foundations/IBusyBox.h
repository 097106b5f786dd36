#pragma once

#include <string>

/// The program's one "Please wait." box: one caller shows it, another ends it. GUI thread.
class IBusyBox
{
public:
    virtual ~IBusyBox() = default;

    /// What follows when the waiting was given up. The user can do that only with GoOn, after which nothing
    /// follows.
    enum CancelAction { GoOffline = 0, Quit = 1, GoOn = 2 };

    /// Shows the box with the header and returns when somebody ended it with one of the operations below.
    virtual void Show(int cancelAction, const std::string& header) = 0;
    virtual void Close() = 0; ///< ends the box; nothing follows
    /// Disconnects and ends the box as given up. The message is shown at once when the program was started
    /// with log-in options, else kept as the pending failure for the start dialog.
    virtual void Abort(const std::string& message, const std::string& header, int cancelAction) = 0;
    /// The same with the box for a server that can't be reached. The detail, which may be empty, is added to
    /// it.
    virtual void ShowConnectionFailure(int cancelAction, const std::string& detail) = 0;
    virtual void ShowMessage(const std::string& message, const std::string& header) = 0;
    virtual bool IsShowing() const = 0;

    struct Failure {
        std::string message, header;
    };
    virtual Failure GetPendingFailure() const = 0; ///< both empty when there is none
    virtual void ClearPendingFailure() = 0;
};
