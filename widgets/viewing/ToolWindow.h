#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/operations/DragStep.h"
#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/controls/PlainControls.h"
#include "widgets/session/ISessionPanel.h"

#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>

class SessionFrame;
class SessionOperations;
class SessionState;
class wxCheckBox;
class wxChoice;
class wxSlider;

/// A small window that floats over the picture and changes it at once. It keeps no settings of its own: its
/// controls are read from the session whenever it is shown. Closing only hides it.
class ToolWindow : public QuorvaneDialog, public ISessionPanel
{
public:
    bool Show(bool show = true) override;
    void HidePanel() override { Hide(); }

protected:
    ToolWindow(SessionFrame& frame, int id, std::string_view title);

    virtual void UpdateControls() = 0; ///< nothing is sent
    virtual void OnHidden() {}

    SessionState& State() const;
    SessionOperations& Operations() const;
    /// The item that was displayed when the slider was taken that is dragged now. Another one may come under
    /// the frame meanwhile, and is left as it is.
    MovieIndex GetDraggedMovie(DragStep drag);
    bool IsSliderHeld() const { return draggedMovie != MovieIndex_Invalid; }

    SessionFrame& frame;

private:
    MovieIndex draggedMovie = MovieIndex_Invalid;
};

// -- Controls with what they do. `name` is what a screen reader calls one that has no label.

wxSlider* MakeSlider(wxWindow* parent, std::string_view name, int least, int most, int width,
                     std::function<void(int position)> moved, long style = 0);
/// `moved` also hears whether the thumb is still held.
wxSlider* MakeSlider(wxWindow* parent, std::string_view name, int least, int most, int width,
                     std::function<void(int position, DragStep drag)> moved, long style = 0);
wxCheckBox* MakeCheckBox(wxWindow* parent, std::string_view label, std::function<void(bool)> clicked);
wxChoice* MakeChoice(wxWindow* parent, std::string_view name, std::initializer_list<const char*> items,
                     std::function<void(int index)> chosen);
wxButton* MakeButton(wxWindow* parent, std::string_view label, std::function<void()> pressed, long style = 0);
/// Keeps its width whatever it is given to show.
wxStaticText* MakeValueLabel(wxWindow* parent, int width);

/// Most sliders count in hundredths of their value.
float FromHundredths(int position);
/// To the nearest step within the slider's range.
void SetHundredths(wxSlider& slider, float value);
