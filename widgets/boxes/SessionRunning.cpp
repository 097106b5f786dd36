/*
 * Builds a modal box with an explanation, a link and two buttons, and repeats it until the choice
 * can be carried out. The pressed button writes its value into `answer` and ends the box;
 * AskToGoOffline then reads `answer`, not what ShowModal returned.
 */
#include "widgets/boxes/SessionRunning.h"

#include "common/preferences/WebPages.h"
#include "widgets/controls/ClickableStaticText.h"
#include "widgets/controls/Texts.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/stattext.h>

SessionRunning::SessionRunning() : QuorvaneDialog(nullptr, 10234, "Session Running", Leave::ByCloseBox)
{
    // Makes the handler of a button. Both buttons end the box with wxID_CANCEL, so `answer` alone
    // tells them apart.
    const auto end = [this](Answer given) {
        return [this, given] {
            answer = given;
            End(wxID_CANCEL);
        };
    };
    AddLogo();
    AddHeader("You already have a session running.");
    AddGap(5);
    AddText("You will be unable to start a new session until the existing session is closed. You can close "
            "the existing session by",
            300);
    auto* link = new ClickableStaticText(this, wxID_ANY, Translated("logging into your account"));
    link->SetForegroundColour(*wxBLUE);
    link->Bind(wxEVT_BUTTON, [](wxCommandEvent&) { OpenServicePage(GetSessionLoginPage()); });
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(link, wxSizerFlags().Centre().Border(wxRIGHT));
    row->Add(new wxStaticText(this, wxID_STATIC, Translated("and selecting \"Active Session\".")),
             wxSizerFlags().Centre());
    column->Add(row, wxSizerFlags().Border(wxLEFT | wxRIGHT));
    AddGap(5);
    SetDefaultButton(AddButton(wxID_ANY, "Go Offline", end(GoOffline)));
    AddButton(wxID_ANY, "Quit", end(Quit));
    FitAndCentre();
}

bool AskToGoOffline(const std::function<bool()>& mayQuit)
{
    // Each turn makes a new box, so `answer` starts as Closed again. Quit and Closed are treated
    // alike.
    do {
        SessionRunning question;
        question.ShowModal();
        if (question.answer == SessionRunning::GoOffline)
            return true;
    } while (!mayQuit());
    return false;
}
