#include "widgets/viewing/StereoOptions.h"

#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/LatinKey.h"
#include "widgets/session/MenuTable.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/viewing/ViewModes.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/panel.h>
#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/stattext.h>

/// The control, and beside it in small letters its keys.
static wxSizer* WithKeys(wxWindow* control, const char* keys)
{
    wxStaticText* const hint = MakeLabel(control->GetParent(), keys);
    hint->SetFont(MakeFont(7, false, "Tahoma"));
    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(control, wxSizerFlags().CentreVertical());
    row->Add(hint, wxSizerFlags().CentreVertical().Border(wxLEFT));
    return row;
}

/// A settings or session file may hold any number.
static void SelectIfListed(wxChoice& choice, int index)
{
    if (index >= 0 && index < static_cast<int>(choice.GetCount()))
        choice.SetSelection(index);
}

StereoOptions::StereoOptions(SessionFrame& frame) : ToolWindow(frame, 10101, "3D Stereoscopic")
{
    enable = MakeCheckBox(this, "Enable Stereo Display", [&frame](bool on) { SetStereoEnabled(frame, on); });
    column->Add(WithKeys(enable, "(Alt+Ctrl+E)"), wxSizerFlags().Border());

    settings = new wxPanel(this);
    settings->SetSizer(new wxBoxSizer(wxVERTICAL));
    settings->GetSizer()->Add(MakeChoices(), wxSizerFlags().Expand().Border());
    imageConvergence = AddConvergence("Image Convergence", &StereoDisplaySettings::imageConvergence);
    overlayConvergence = AddConvergence("Overlay Convergence", &StereoDisplaySettings::overlayConvergence);
    column->Add(settings, wxSizerFlags().Expand());

    reset = AddButton(wxID_ANY, "Reset", [this] {
        Change([](StereoDisplaySettings& stereo) { stereo = {.eyes = stereo.eyes}; });
    });
    AddButton(wxID_OK, "Ok");
    Fit();
    Bind(wxEVT_CHAR_HOOK, &StereoOptions::OnKey, this);
}

wxSizer* StereoOptions::MakeChoices()
{
    input = MakeChoice(settings, "Input", {"Side by Side", "Top Bottom"}, [this](int index) {
        Preferences::GetInstance().Set(&ApplicationPreferences::StereoInputType,
                                       index == 0 ? StereoLayout_SideBySide : StereoLayout_TopBottom);
        ShowStereoLayout(frame);
    });
    const auto layouts = {"Side by Side", "Anaglyph", "Interlaced", "Top Bottom", "CheckerBoard"};
    output = MakeChoice(settings, "Output", layouts, [this](int index) {
        Preferences::GetInstance().Set(&ApplicationPreferences::StereoOutputType,
                                       static_cast<StereoLayout>(index));
        ShowStereoLayout(frame);
    });
    aspectRatio = MakeChoice(settings, "Aspect Ratio", {"1:1", "2:1", "1:2"}, [this](int index) {
        Preferences::GetInstance().Set(&ApplicationPreferences::StereoAspectRatio,
                                       static_cast<StereoAspect>(index));
        ShowStereoLayout(frame);
    });
    eyes = MakeChoice(settings, "Eyes", {"Both Eyes", "Left Eye", "Right Eye", "Swap Eyes"},
                      [this](int index) { SetEyes(static_cast<StereoEyes>(index)); });

    auto* const grid = new wxFlexGridSizer(2, 5, 10);
    grid->AddGrowableCol(1);
    for (wxChoice* choice : {input, output, aspectRatio, eyes}) {
        auto* const label = new wxStaticText(settings, wxID_ANY, choice->GetName());
        if (choice == eyes)
            grid->Add(WithKeys(label, "(1..4)"), wxSizerFlags().CentreVertical());
        else
            grid->Add(label, wxSizerFlags().CentreVertical());
        grid->Add(choice, wxSizerFlags().Expand());
    }
    return grid;
}

wxSlider* StereoOptions::AddConvergence(const char* label, float StereoDisplaySettings::*field)
{
    wxSlider* const slider = MakeSlider(settings, label, -50, 50, 200, [this, field](int position) {
        Change([&](StereoDisplaySettings& stereo) { stereo.*field = FromHundredths(position); });
    });
    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(MakeLabel(settings, "Far"), wxSizerFlags().CentreVertical());
    row->Add(slider, wxSizerFlags(1).CentreVertical());
    row->Add(MakeLabel(settings, "Near"), wxSizerFlags().CentreVertical());
    settings->GetSizer()->Add(MakeLabel(settings, label), wxSizerFlags().CentreHorizontal().Border(wxTOP));
    settings->GetSizer()->Add(row, wxSizerFlags().Expand().Border(wxLEFT | wxRIGHT));
    return slider;
}

void StereoOptions::OnSessionChange(SessionChange change)
{
    if (IsShown() && (change == SessionChange::Stereo || change == SessionChange::Everything))
        UpdateControls();
}

void StereoOptions::UpdateControls()
{
    const ViewState view = State().view.Copy();
    const ApplicationPreferences preferences = Preferences::GetInstance().Copy();
    enable->SetValue(view.stereoEnabled);
    enable->Enable(frame.StateOf(Command_EnableStereo).enabled);
    settings->Enable(view.stereoEnabled);
    input->SetSelection(preferences.StereoInputType == StereoLayout_TopBottom ? 1 : 0);
    SelectIfListed(*output, preferences.StereoOutputType);
    SelectIfListed(*aspectRatio, preferences.StereoAspectRatio);
    SelectIfListed(*eyes, view.stereo.eyes);
    SetHundredths(*imageConvergence, view.stereo.imageConvergence);
    SetHundredths(*overlayConvergence, view.stereo.overlayConvergence);
    for (wxWindow* control : std::initializer_list<wxWindow*>{imageConvergence, overlayConvergence, reset})
        control->Enable(frame.MayDraw());
    KeepTakingKeys(*enable);
}

void StereoOptions::Change(const std::function<void(StereoDisplaySettings&)>& change)
{
    StereoDisplaySettings stereo = State().view->stereo;
    change(stereo);
    Operations().SetStereoDisplaySettings(stereo);
}

void StereoOptions::SetEyes(StereoEyes chosen)
{
    Preferences::GetInstance().Set(&ApplicationPreferences::StereoEyes, chosen);
    Change([chosen](StereoDisplaySettings& stereo) { stereo.eyes = chosen; });
    ShowStereoLayout(frame);
}

void StereoOptions::OnKey(wxKeyEvent& event)
{
    const bool isHeld = heldKey.Press(event);
    const bool isOn = State().view->stereoEnabled;
    const int command = FindShortcut(event);
    const int chosen = command - Command_StereoEyesBoth;
    const bool choosesEyes = isOn && chosen >= StereoEyes_Both && chosen <= StereoEyes_Swapped;
    const bool isAltShiftS = GetLatinKey(event) == 'S' && event.AltDown() && event.ShiftDown();
    const bool switches = (command == Command_EnableStereo || isAltShiftS) && enable->IsEnabled();
    if (!choosesEyes && !switches) {
        event.Skip();
        return;
    }
    if (isHeld)
        return;
    if (choosesEyes) {
        SetEyes(static_cast<StereoEyes>(chosen));
        return;
    }
    SetStereoEnabled(frame, !isOn);
    Change([](StereoDisplaySettings&) {}); // the others hear the convergences that this user begins with
}
