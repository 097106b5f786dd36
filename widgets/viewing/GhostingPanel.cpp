#include "widgets/viewing/GhostingPanel.h"

#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/SessionFrame.h"

#include <wx/checkbox.h>
#include <wx/sizer.h>
#include <wx/spinctrl.h>
#include <wx/stattext.h>

GhostingPanel::GhostingPanel(SessionFrame& frame)
    : QuorvaneDialog(&frame, wxID_ANY, "Ghosting", Leave::Freely), frame(frame)
{
    ghosting = new wxCheckBox(this, wxID_ANY, Translated("Show drawings of neighbouring frames"));
    column->Add(ghosting, wxSizerFlags().Border(wxALL, 8));
    before = AddCount("Frames before:");
    after = AddCount("Frames after:");
    inSavedFrames = new wxCheckBox(this, wxID_ANY, Translated("Show them in saved frames too"));
    column->Add(inSavedFrames, wxSizerFlags().Border(wxALL, 8));

    ghosting->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent&) { Apply(); });
    for (wxSpinCtrl* count : {before, after})
        count->Bind(wxEVT_SPINCTRL, [this](wxSpinEvent&) { Apply(); });
    inSavedFrames->Bind(wxEVT_CHECKBOX, [](wxCommandEvent& event) {
        Preferences::GetInstance().Set(&ApplicationPreferences::ExportGhostFrames, event.IsChecked());
    });
    Refresh();
    FitAndCentre();
    frame.Attach(*this);
}

wxSpinCtrl* GhostingPanel::AddCount(const char* label)
{
    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(new wxStaticText(this, wxID_ANY, Translated(label)), wxSizerFlags(1).CentreVertical());
    auto* const count = new wxSpinCtrl(this, wxID_ANY, wxEmptyString, wxDefaultPosition, wxDefaultSize,
                                       wxSP_ARROW_KEYS, 0, mostGhostFrames);
    row->Add(count, wxSizerFlags().Border(wxLEFT, 16));
    column->Add(row, wxSizerFlags().Expand().Border(wxLEFT | wxRIGHT | wxBOTTOM, 8));
    return count;
}

void GhostingPanel::Refresh()
{
    const bool isOn = frame.GetSessionState()->view->ghosting;
    const bool mayDraw = frame.MayDraw();
    ghosting->SetValue(isOn);
    ghosting->Enable(mayDraw);
    const std::pair<wxSpinCtrl*, int> counts[] = {{before, Preferences::GetInstance()->GhostPreFrame},
                                                  {after, Preferences::GetInstance()->GhostPostFrame}};
    for (const auto& [field, count] : counts) {
        if (!field->HasFocus()) // somebody is typing there
            field->SetValue(count);
        field->Enable(mayDraw && isOn);
    }
    inSavedFrames->SetValue(Preferences::GetInstance()->ExportGhostFrames);
}

void GhostingPanel::OnSessionChange(SessionChange change)
{
    if (change == SessionChange::Everything && IsShown())
        Refresh();
}

void GhostingPanel::Apply()
{
    if (!frame.MayDraw()) {
        Refresh();
        return;
    }
    const bool isOn = ghosting->GetValue(), isSwitchedOn = isOn && !frame.GetSessionState()->view->ghosting;
    frame.GetSessionController()->GetOperations().SetGhosting(isOn, before->GetValue(), after->GetValue());
    if (isSwitchedOn)
        Preferences::GetInstance().Set(&ApplicationPreferences::DisplayDrawingsWhilstPlaying, true);
    Refresh();
}
