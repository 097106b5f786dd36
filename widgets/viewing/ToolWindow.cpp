#include "widgets/viewing/ToolWindow.h"

#include "common/operations/SessionController.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/SessionFrame.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/slider.h>
#include <wx/stattext.h>
#include <wx/timer.h>
#include <wx/utils.h>

#include <algorithm>
#include <cmath>

ToolWindow::ToolWindow(SessionFrame& frame, int id, std::string_view title)
    : QuorvaneDialog(&frame, id, title, Leave::Freely), frame(frame)
{
    frame.Attach(*this);
}

bool ToolWindow::Show(bool show)
{
    if (show)
        UpdateControls();
    const bool hasChanged = QuorvaneDialog::Show(show);
    if (hasChanged && !show)
        OnHidden();
    return hasChanged;
}

SessionState& ToolWindow::State() const
{
    return *frame.GetSessionState();
}

SessionOperations& ToolWindow::Operations() const
{
    return frame.GetSessionController()->GetOperations();
}

MovieIndex ToolWindow::GetDraggedMovie(DragStep drag)
{
    const MovieIndex movie = IsSliderHeld() ? draggedMovie : frame.GetDisplayedMovieIndex();
    draggedMovie = drag == DragStep::GoesOn ? movie : MovieIndex_Invalid;
    return movie;
}

// -- Controls

wxSlider* MakeSlider(wxWindow* parent, std::string_view name, int least, int most, int width,
                     std::function<void(int)> moved, long style)
{
    return MakeSlider(
        parent, name, least, most, width, [moved](int position, DragStep) { moved(position); }, style);
}

wxSlider* MakeSlider(wxWindow* parent, std::string_view name, int least, int most, int width,
                     std::function<void(int, DragStep)> moved, long style)
{
    auto* const slider = new wxSlider(parent, wxID_ANY, least, least, most, wxDefaultPosition,
                                      wxSize(width < 0 ? width : ScaledForText(width), -1), style);
    slider->SetName(Translated(name));
    const auto held = std::make_shared<wxTimer>(); // runs while the thumb is held
    slider->Bind(wxEVT_SCROLL_THUMBTRACK, [held](wxScrollEvent& event) {
        held->Start(100);
        event.Skip();
    });
    slider->Bind(wxEVT_SCROLL_CHANGED, [held](wxScrollEvent& event) { // also when the thumb is let go
        held->Stop();
        event.Skip();
    });
    // The release is lost when the window closes or a box opens meanwhile. Mostly it is only on its way, and
    // has until the next time to come.
    held->Bind(wxEVT_TIMER, [slider, moved](wxTimerEvent& event) {
        wxTimer& timer = event.GetTimer();
        if (wxGetMouseState().LeftIsDown())
            timer.Start(100);
        else if (!timer.IsOneShot())
            timer.StartOnce(100);
        else
            moved(slider->GetValue(), DragStep::Ends);
    });
    slider->Bind(wxEVT_SLIDER, [slider, moved, held](wxCommandEvent&) {
        moved(slider->GetValue(), held->IsRunning() ? DragStep::GoesOn : DragStep::Ends);
    });
    return slider;
}

wxCheckBox* MakeCheckBox(wxWindow* parent, std::string_view label, std::function<void(bool)> clicked)
{
    auto* const box = new wxCheckBox(parent, wxID_ANY, Translated(label));
    box->Bind(wxEVT_CHECKBOX, [clicked](wxCommandEvent& event) { clicked(event.IsChecked()); });
    return box;
}

wxChoice* MakeChoice(wxWindow* parent, std::string_view name, std::initializer_list<const char*> items,
                     std::function<void(int)> chosen)
{
    auto* const choice = MakeChoice(parent, name, items);
    choice->Bind(wxEVT_CHOICE, [choice, chosen](wxCommandEvent&) { chosen(choice->GetSelection()); });
    return choice;
}

wxButton* MakeButton(wxWindow* parent, std::string_view label, std::function<void()> pressed, long style)
{
    auto* const button =
        new wxButton(parent, wxID_ANY, Translated(label), wxDefaultPosition, wxDefaultSize, style);
    button->Bind(wxEVT_BUTTON, [pressed](wxCommandEvent&) { pressed(); });
    return button;
}

wxStaticText* MakeValueLabel(wxWindow* parent, int width)
{
    return new wxStaticText(parent, wxID_ANY, wxS("0"), wxDefaultPosition, wxSize(ScaledForText(width), -1),
                            wxST_NO_AUTORESIZE | wxST_ELLIPSIZE_END);
}

float FromHundredths(int position)
{
    return static_cast<float>(position) / 100.0f;
}

void SetHundredths(wxSlider& slider, float value)
{
    const double steps = std::isnan(value) ? 0 : std::round(value * 100.0);
    const int position = static_cast<int>(std::clamp<double>(steps, slider.GetMin(), slider.GetMax()));
    if (slider.GetValue() != position) // a thumb that is being dragged lies between two steps
        slider.SetValue(position);
}
