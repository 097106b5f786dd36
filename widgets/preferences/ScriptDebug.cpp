#include "widgets/preferences/ScriptDebug.h"

#include "common/application/ApplicationInterface.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Text.h"
#include "common/operations/SessionController.h"
#include "common/scripts/ScriptProcess.h"
#include "common/scripts/UserScriptDebugLog.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/textctrl.h>

#include <gtk/gtk.h>

#include <algorithm>

namespace
{

/// Longer lines are broken: the toolkit needs seconds to lay out a whole session that is printed as one line.
constexpr int longestLine = 2000;

// Laying out text keeps the toolkit from everything else, so a flood of output is shown only in part. The
// work is counted in bytes of text. There is enough for one long report at once, and a little more each
// second.
constexpr int workPerLine = 40;
constexpr int mostWork = 400'000;
constexpr int workPerSecond = 10'000;

/// The end of the text, as much as `work` pays for.
std::string TakeAffordable(const std::string& text, int& work)
{
    size_t start = text.size();
    while (start > 0 && (work > 0 || (text[start] & 0xc0) == 0x80)) // never from the middle of a character
        work -= text[--start] == '\n' ? workPerLine : 1;
    return start == 0 ? text : "[...]\n" + text.substr(start);
}

/// A modal dialog blocks the windows of its group. The log is read beside the preferences and while a script
/// is waited for, so it gets a group of its own.
void KeepUsableBesideModalDialogs(wxWindow& window)
{
    GtkWindowGroup* const group = gtk_window_group_new();
    gtk_window_group_add_window(group, GTK_WINDOW(window.GetHandle()));
    g_object_unref(group);
}

} // namespace

ScriptDebug::ScriptDebug(wxWindow* parent)
    : QuorvaneDialog(parent, 10312, "Script Debug", Leave::Freely, wxRESIZE_BORDER), workLeft(mostWork)
{
    auto* clear = new wxButton(this, 10314, Translated("Clear Log"));
    logText = new wxTextCtrl(this, 10313, wxString(), wxDefaultPosition,
                             wxSize(ScaledForText(399), ScaledForText(399)), wxTE_MULTILINE | wxTE_READONLY);
    column->Add(clear, wxSizerFlags().Right().Border());
    column->Add(logText, wxSizerFlags(1).Expand().Border());
    FitAndCentre();
    KeepUsableBesideModalDialogs(*this);

    clear->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) {
        logText->Clear();
        lineLength = 0;
    });
    UserScriptDebugLog& log = UserScriptDebugLog::GetInstance();
    logged = log.TextLogged.connect([this](const std::string& text) {
        if (IsGuiThread())
            Append(text);
    });
    scriptEnded = log.ScriptEnded.connect([this] { FlushScriptOutput(); });
    pollTimer.Bind(wxEVT_TIMER, [this](wxTimerEvent&) {
        workLeft = std::min(workLeft + workPerSecond, mostWork);
        FlushScriptOutput();
    });
    pollTimer.Start(1000);
}

ScriptDebug::~ScriptDebug()
{
    UserScriptDebugLog::GetInstance().SetRecording(false);
}

bool ScriptDebug::Show(bool show)
{
    UserScriptDebugLog::GetInstance().SetRecording(show);
    return QuorvaneDialog::Show(show);
}

void ScriptDebug::FlushScriptOutput()
{
    const auto& controller = App().session.GetSessionController();
    const bool isReplaying = controller && !controller->GetState()->IsSessionActive();
    if (!isReplaying && workLeft > 0)
        Append(TakeAffordable(GetScriptOutput(), workLeft));
}

void ScriptDebug::Append(const std::string& text)
{
    if (text.empty())
        return;
    std::u32string lines;
    for (const char32_t character : ToCharacters(text)) {
        lineLength = character == U'\n' ? 0 : lineLength + 1;
        if (lineLength > longestLine) {
            lines += U'\n';
            lineLength = 1;
        }
        lines += character;
    }
    logText->AppendText(ToWx(FromCharacters(lines)));
    if (const long excess = logText->GetLastPosition() - textLimit; excess > 0)
        logText->Remove(0, excess);
}

void ShowScriptDebug(wxWindow* sessionWindow)
{
    if (ScriptDebug::instance)
        ScriptDebug::instance->Show();
    else
        ScriptDebug::instance.Open(sessionWindow);
}
