#include "widgets/boxes/ProvideFeedbackDialog.h"

#include "common/preferences/SystemVersion.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/ShowWhenUsable.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/PlainControls.h"
#include "widgets/controls/SmallPrint.h"
#include "widgets/controls/Texts.h"

#include <wx/button.h>
#include <wx/display.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

ProvideFeedbackDialog::ProvideFeedbackDialog(const wxWindow& opener)
    : QuorvaneDialog(nullptr, wxID_ANY, "Provide Feedback", Leave::Freely)
{
    column->Add(MakeFields(), wxSizerFlags().Expand().Border());
    description = MakeLabel(
        this, "Please describe the bug, including the steps required for someone else to reproduce it");
    column->Add(description, wxSizerFlags().Border());
    feedback = new wxTextCtrl(this, wxID_ANY, wxString(), wxDefaultPosition, wxSize(-1, ScaledForText(150)),
                              wxTE_MULTILINE);
    feedback->SetName(L"Feedback");
    column->Add(feedback, wxSizerFlags(1).Expand().Border());

    submit = new wxButton(this, wxID_ANY, Translated("Submit"));
    submit->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { Submit(); });
    submit->SetDefault();
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(
        MakeSmallPrint(this,
                       "We respect your privacy. That is why no information is sent other than what you see "
                       "on this page.",
                       400),
        wxSizerFlags(1).CentreVertical());
    row->Add(submit, wxSizerFlags().Border(wxLEFT));
    column->Add(row, wxSizerFlags().Expand().Border());

    kind->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) {
        description->SetLabelText(Translated(
            IsBug() ? "Please describe the bug including the steps required for someone else to reproduce it"
                    : "Please describe the feature you would like to see"));
    });
    summary->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { UpdateSubmit(); });
    UpdateSubmit();
    summary->SetFocus();
    Fit();
    PlaceBeside(opener);
}

void ProvideFeedbackDialog::PlaceBeside(const wxWindow& opener)
{
    Move(wxRect(GetSize()).CentreIn(wxDisplay(&opener).GetClientArea()).GetPosition());
}

wxSizer* ProvideFeedbackDialog::MakeFields()
{
    auto* grid = new wxFlexGridSizer(2, 5, 8);
    grid->AddGrowableCol(1);
    const auto add = [&](const char* label, wxWindow* control) {
        grid->Add(MakeLabel(this, label), wxSizerFlags().Right().CentreVertical());
        grid->Add(control, wxSizerFlags().Expand());
    };
    const auto addField = [&](const char* label) {
        auto* field =
            new wxTextCtrl(this, wxID_ANY, wxString(), wxDefaultPosition, wxSize(ScaledForText(300), -1));
        field->SetName(Translated(label));
        add(label, field);
        return field;
    };
    kind = new wxChoice(this, wxID_ANY);
    kind->Append(Translated("report a bug"));
    kind->Append(Translated("make a suggestion"));
    kind->SetSelection(0);
    add("I would like to", kind);
    summary = addField("Summary");
    name = addField("Name (optional)");
    email = addField("Email (optional)");
    add("", MakeSmallPrint(
                this,
                "We ask you to give your name and email address so that we can follow up with you any issues "
                "that you raise. We do not use it for any other purpose.",
                400));
    add("Quorvane Version", MakeLabel(this, QUORVANE_VERSION));
    add("OS Version", MakeLabel(this, GetOSVersionText()));
    return grid;
}

void ProvideFeedbackDialog::UpdateSubmit()
{
    submit->Enable(!isSending && !summary->IsEmpty());
}

std::string ProvideFeedbackDialog::MakeReport() const
{
    return std::string("Type: ") + (IsBug() ? "bug" : "feature") +
           "\nSummary: " + FromWx(summary->GetValue()) + "\nName: " + FromWx(name->GetValue()) +
           "\nEmail: " + FromWx(email->GetValue()) +
           "\nVersion: " QUORVANE_VERSION "\nOS: " + GetOSVersionText() +
           "\nFeedback: " + FromWx(feedback->GetValue()) + "\n";
}

void ProvideFeedbackDialog::Submit()
{
    sent = MakeReport();
    isSending = true;
    UpdateSubmit();
    send(IsBug() ? "Quorvane Bug" : "Quorvane Feature", sent, [](Result result, const std::string& storedAs) {
        if (instance)
            instance->OnDone(result, storedAs);
    });
}

void ProvideFeedbackDialog::OnDone(Result result, const std::string& storedAs)
{
    if (result == Result::Failed) {
        ShowWhenUsable(*this, Keyboard::Stays);
        QuorvaneMessageBox("Failed to submit the report.\n\nPlease try later.",
                           "Failed to submit feedback report.", this);
    } else {
        if (result == Result::Sent)
            QuorvaneMessageBox("Successfully submitted the report.\n\nThank you for your feedback!",
                               "Report submission succeeded.", this);
        else
            QuorvaneMessageBox("No mail account is set up. The report has been stored in " + storedAs + ".",
                               "Report stored.", this);
        if (MakeReport() == sent) { // else somebody has typed on
            Hide();
            for (wxTextCtrl* field : {summary, name, email, feedback})
                field->ChangeValue(wxString());
        }
    }
    isSending = false;
    UpdateSubmit();
}

void ShowFeedbackDialog(const wxWindow& opener)
{
    OneWindow<ProvideFeedbackDialog>& dialog = ProvideFeedbackDialog::instance;
    if (dialog && !dialog->IsShown())
        dialog->PlaceBeside(opener);
    dialog.Open(opener);
}
