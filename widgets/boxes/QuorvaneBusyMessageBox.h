#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

#include <wx/timer.h>

/// "Please wait." with a gauge that moves. The user cannot end it unless they are allowed to: whoever shows
/// it must end its modal run on every path. Through ModalBusyBox that is one call from anywhere.
class QuorvaneBusyMessageBox : public QuorvaneDialog
{
public:
    QuorvaneBusyMessageBox(const std::string& message, const std::string& header, wxWindow* parent = nullptr);

    void LetUserStopWaiting();
    void AddWayOut(const char* button, std::function<void()> action); ///< the action does not end the box

    bool aborted = false; ///< set before the end when the awaited work failed

private:
    wxTimer pulse;
};
