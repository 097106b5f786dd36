#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

#include <boost/signals2/connection.hpp>
#include <wx/timer.h>

#include <string>

class wxTextCtrl;

/// The window "Script Debug": the lines of UserScriptDebugLog, and what scripts print. The log records only
/// while the window is shown. Closing hides it; what scripts print meanwhile is there when it is shown again.
class ScriptDebug : public QuorvaneDialog
{
public:
    explicit ScriptDebug(wxWindow* parent);
    ~ScriptDebug() override;

    static inline OneWindow<ScriptDebug> instance;
    static constexpr long textLimit = 500'000; ///< characters; of more than that the oldest go

    bool Show(bool show = true) override;

private:
    void FlushScriptOutput();
    void Append(const std::string& text);

    wxTextCtrl* logText;
    int lineLength = 0; ///< of the last line, in characters
    int workLeft;       ///< for laying out what scripts print
    wxTimer pollTimer;
    boost::signals2::scoped_connection logged, scriptEnded;
};

/// Shows the one window. It ends with `sessionWindow`, which only counts when the window has to be made.
void ShowScriptDebug(wxWindow* sessionWindow);
