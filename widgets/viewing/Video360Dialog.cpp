#include "widgets/viewing/Video360Dialog.h"

#include "common/annotations/DisplayStore.h"
#include "common/foundations/Text.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/viewing/ViewModes.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/stattext.h>

Video360Dialog::Video360Dialog(SessionFrame& frame) : ToolWindow(frame, wxID_ANY, "360 Video")
{
    enable = MakeCheckBox(this, "Enable", [&frame](bool on) { Set360Enabled(frame, on); });
    column->Add(enable, wxSizerFlags().Border());
    column->Add(MakeSliders(), wxSizerFlags().Expand().Border());
    AddAnnotationControls();
    FitAndCentre();
}

wxSizer* Video360Dialog::MakeSliders()
{
    fieldOfView = MakeSlider(this, "FOV", 40, 120, 200, [this](int degrees, DragStep drag) {
        Change360Settings(*frame.GetSessionController(), State().view->is360, degrees);
        if (drag == DragStep::Ends)
            TellFieldOfView();
        else if (!fieldOfViewTold.IsRunning())
            fieldOfViewTold.StartOnce(50); // ms
        UpdateControls();
    });
    fieldOfViewTold.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { TellFieldOfView(); });
    fieldOfViewText = MakeValueLabel(this, 60);
    speed = MakeSlider(this, "Camera Speed", 0, 200, 200, [this](int position) {
        Preferences::GetInstance().Set(&ApplicationPreferences::Video360Sensitivity,
                                       FromHundredths(position));
        UpdateControls();
    });
    speedText = MakeValueLabel(this, 60);

    auto* const speedLabel = new wxBoxSizer(wxVERTICAL);
    for (const char* word : {"Camera", "Speed"})
        speedLabel->Add(MakeLabel(this, word), wxSizerFlags().Right());
    const wxSizerFlags middle = wxSizerFlags().CentreVertical();
    auto* const grid = new wxFlexGridSizer(3, 5, 5);
    grid->AddGrowableCol(1);
    grid->Add(MakeLabel(this, "FOV"), wxSizerFlags().Align(wxALIGN_RIGHT | wxALIGN_CENTRE_VERTICAL));
    grid->Add(fieldOfView, wxSizerFlags().Expand());
    grid->Add(fieldOfViewText, middle);
    grid->Add(speedLabel, middle);
    grid->Add(speed, wxSizerFlags().Expand());
    grid->Add(speedText, middle);
    return grid;
}

void Video360Dialog::TellFieldOfView()
{
    fieldOfViewTold.Stop();
    const ViewState view = State().view.Copy();
    Operations().Set360Settings(view.is360, view.fieldOfView360);
}

void Video360Dialog::AddAnnotationControls()
{
    wxWindow* const message = MakeLabel(this, "There are a number of annotations on this media");
    wxWindow* const previous = MakeButton(this, "Previous Annotation", [this] {
        Operations().GoToPreviousAnnotation();
        frame.RedrawMovie();
    });
    wxWindow* const next = MakeButton(this, "Next Annotation", [this] {
        Operations().GoToNextAnnotation();
        frame.RedrawMovie();
    });
    auto* const help = new wxStaticText(this, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize,
                                        wxALIGN_CENTRE_HORIZONTAL);
    help->SetFont(MakeFont(8, false, "Tahoma"));
    help->SetLabelText(
        WrapText(*help,
                 Translated("Alternatively you can cycle through the annotations using the next "
                            "and previous annotation keyboard shortcut."),
                 ScaledForText(300)));
    annotationControls = {message, previous, next, help};

    auto* const buttons = new wxBoxSizer(wxHORIZONTAL);
    buttons->Add(previous, wxSizerFlags().Border(wxRIGHT));
    buttons->Add(next);
    const wxSizerFlags centred = wxSizerFlags().CentreHorizontal().Border();
    column->Add(message, centred);
    column->Add(buttons, centred);
    column->Add(help, centred);
}

void Video360Dialog::OnSessionChange(SessionChange change)
{
    if (!IsShown())
        return;
    if (change == SessionChange::Everything || change == SessionChange::Stereo)
        UpdateControls();
    else if (change == SessionChange::Frame || change == SessionChange::Drawings)
        UpdateAnnotationControls();
}

void Video360Dialog::UpdateControls()
{
    const ViewState view = State().view.Copy();
    const float sensitivity = Preferences::GetInstance()->Video360Sensitivity;
    enable->SetValue(view.is360);
    const bool mayChange = frame.HasCurrentMovie() && frame.MayDraw();
    enable->Enable(mayChange && MayEndOtherModes(frame));
    if (fieldOfView->GetValue() != view.fieldOfView360)
        fieldOfView->SetValue(view.fieldOfView360);
    fieldOfViewText->SetLabel(ToWx(std::to_string(view.fieldOfView360)));
    SetHundredths(*speed, sensitivity);
    speedText->SetLabel(ToWx(FormatFixed(sensitivity + 1, 1)));
    fieldOfView->Enable(view.is360 && mayChange);
    speed->Enable(view.is360 && frame.HasCurrentMovie());
    UpdateAnnotationControls();
}

void Video360Dialog::UpdateAnnotationControls()
{
    const MovieIndex movie = frame.GetCurrentMovieIndex();
    const int shown = frame.GetCurrentMovieFrame();
    const bool is360 = State().view->is360;
    const bool hasViews = is360 && !State().GetDisplayStore()->GetFrameCameras(movie, shown).empty();
    for (wxWindow* control : annotationControls)
        control->Enable(hasViews && frame.MayControl());
}
