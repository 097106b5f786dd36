#include "widgets/viewing/MaskingPanel.h"

#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/LatinKey.h"
#include "widgets/controls/Texts.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/viewing/Masking.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/combobox.h>
#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/stattext.h>

#include <gdk/gdk.h>

#include <utility>

// -- The controls -------------------------------------------------------------------------------------------

MaskingPanel::MaskingPanel(SessionFrame& frame) : ToolWindow(frame, 10140, "Masking")
{
    column->Add(MakeRatioRow(), wxSizerFlags().Expand().Border());
    column->Add(MakeOpacityRows(), wxSizerFlags().Expand().Border());
    column->Add(MakePlaceRow(), wxSizerFlags().CentreHorizontal());
    FillPresets();
    Fit();
    // Nobody announces that the user has taken another tool.
    moveButton->Bind(wxEVT_UPDATE_UI, [this](wxUpdateUIEvent&) { EndMoveMaskIfOver(); });
}

wxSizer* MaskingPanel::MakeRatioRow()
{
    field = new wxComboBox(this, wxID_ANY, ToWx(noMaskName), wxDefaultPosition,
                           wxSize(ScaledForText(200), -1), 0, nullptr, wxTE_PROCESS_ENTER);
    for (const auto& type : {wxEVT_COMBOBOX, wxEVT_TEXT_ENTER})
        field->Bind(type, [this](wxCommandEvent&) { ApplyText(FromWx(field->GetValue())); });
    for (const auto& type : {wxEVT_KEY_DOWN, wxEVT_CHAR})
        field->Bind(type, &MaskingPanel::OnKey, this);
    removeButton = MakeButton(
        this, "-", [this] { RemovePreset(); }, wxBU_EXACTFIT);
    removeButton->SetMinSize(wxSize(ScaledForText(34), -1));

    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(MakeLabel(this, "Mask:"), wxSizerFlags().CentreVertical());
    row->Add(field, wxSizerFlags(1).CentreVertical().Border(wxLEFT | wxRIGHT));
    row->Add(removeButton, wxSizerFlags().Expand());
    return row;
}

wxSizer* MaskingPanel::MakeOpacityRows()
{
    opacity = MakeSlider(this, "Opacity", 0, 100, 120, [this](int percent, DragStep drag) {
        ChangeMaskOf(
            frame, GetDraggedMovie(drag),
            [percent](MovieMask& mask) { mask.SetAlpha(FromHundredths(percent)); }, drag);
        UpdateControls();
    });
    controlsOfMask.push_back(opacity);
    auto* const first = new wxBoxSizer(wxHORIZONTAL);
    first->Add(MakeLabel(this, "Opacity"), wxSizerFlags().CentreVertical());
    first->Add(opacity, wxSizerFlags(1).CentreVertical());

    auto* const second = new wxBoxSizer(wxHORIZONTAL);
    second->AddStretchSpacer();
    for (const int percent : {60, 100}) {
        wxButton* const button = MakeButton(
            this, std::to_string(percent), [this, percent] { SetOpacity(percent); }, wxBU_EXACTFIT);
        button->SetMinSize(wxSize(ScaledForText(44), ScaledForText(28)));
        second->Add(button, wxSizerFlags().CentreVertical().Border(wxLEFT | wxRIGHT));
        controlsOfMask.push_back(button);
    }
    second->AddStretchSpacer();
    applyToAll = MakeCheckBox(this, "Apply to all movies", [this](bool on) { ShareMask(frame, on); });
    // The box stands after its label. With wxALIGN_RIGHT a click on the label would do nothing.
    applyToAll->SetLayoutDirection(wxLayout_RightToLeft);
    second->Add(applyToAll, wxSizerFlags().CentreVertical());

    auto* const rows = new wxBoxSizer(wxVERTICAL);
    rows->Add(first, wxSizerFlags().Expand());
    rows->Add(second, wxSizerFlags().Expand());
    return rows;
}

wxSizer* MaskingPanel::MakePlaceRow()
{
    wxButton* const centre = MakeButton(
        this, "Align Centre", [this] { ChangeMask(frame, [](MovieMask& mask) { mask.AlignCentre(); }); });
    moveButton = MakeButton(this, "Cancel Move Mask", [this] { maskMove ? EndMoveMask() : StartMoveMask(); });
    const wxSize size = moveButton->GetBestSize(); // for its longer label
    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    for (wxButton* button : {centre, moveButton}) {
        button->SetMinSize(size);
        row->Add(button, wxSizerFlags().Border());
        controlsOfMask.push_back(button);
    }
    return row;
}

// -- Showing the mask ---------------------------------------------------------------------------------------

void MaskingPanel::OnSessionChange(SessionChange change)
{
    if (!IsShown() || (change != SessionChange::Mask && change != SessionChange::Everything &&
                       frame.GetDisplayedMovieIndex() == shownMovie))
        return;
    EndMoveMaskIfOver();
    UpdateControls();
}

void MaskingPanel::UpdateControls()
{
    shownMovie = frame.GetDisplayedMovieIndex();
    const MovieMask mask = GetMask(frame);
    const std::string name = GetMaskName(mask);
    if (name != shownName)
        ShowName(name);
    if (!IsSliderHeld())
        SetHundredths(*opacity, mask.GetAlpha());
    applyToAll->SetValue(mask.GetApplyToAllMovies());
    moveButton->SetLabel(Translated(maskMove ? "Cancel Move Mask" : "Move Mask"));

    const bool mayChange = frame.HasCurrentMovie() && frame.MayDraw();
    field->Enable(mayChange);
    applyToAll->Enable(mayChange);
    removeButton->Enable(mayChange && !Preferences::IsDefaultMaskPreset(name));
    for (wxWindow* control : controlsOfMask)
        control->Enable(mayChange && mask.IsEnabled());
}

void MaskingPanel::ShowName(const std::string& name)
{
    Preferences& preferences = Preferences::GetInstance();
    if (preferences.FindMaskPreset(name) < 0) {
        preferences->MaskPreset.push_back(name);
        preferences.Save();
        field->Append(ToWx(name));
    }
    shownName = name;
    field->ChangeValue(ToWx(name));
    field->SetInsertionPointEnd();
}

void MaskingPanel::FillPresets()
{
    const std::vector<std::string> presets = Preferences::GetInstance()->MaskPreset;
    field->Clear();
    for (const std::string& name : presets)
        field->Append(ToWx(name));
    shownName.clear();
}

/// What was typed without Enter is forgotten: the window opens with the name that the mask has then.
void MaskingPanel::OnHidden()
{
    EndMoveMask();
    shownName.clear();
}

// -- Changing it --------------------------------------------------------------------------------------------

/// Only what belongs to a ratio can be typed. Over "No Mask" it begins a new text. At wxEVT_CHAR the toolkit
/// has taken the selected text away already, but what an input method writes comes only there.
void MaskingPanel::OnKey(wxKeyEvent& event)
{
    const unsigned key = event.GetRawKeyCode();
    if (key >= GDK_KEY_dead_grave && key <= GDK_KEY_dead_greek)
        return; // the accent would wait in the field for a letter that is refused
    const wxString allowed = wxS("0123456789.,:/");
    const wxChar character = event.GetEventType() == wxEVT_CHAR
                                 ? event.GetUnicodeKey()
                                 : static_cast<wxChar>(gdk_keyval_to_unicode(key));
    if (character < WXK_SPACE || character == WXK_DELETE || !IsTypedKey(event)) {
        event.Skip();
    } else if (allowed.Contains(character)) {
        if (field->GetValue().find_first_not_of(allowed) != wxString::npos)
            field->ChangeValue(wxString());
        event.Skip();
    }
}

void MaskingPanel::ApplyText(const std::string& text)
{
    shownName.clear(); // "2.2" becomes "2.20" also when the mask was that before
    ChangeMask(frame, [&](MovieMask& mask) { SetMaskFromText(mask, text, GetLastUsedMask()); });
}

/// The preset before it takes its place.
void MaskingPanel::RemovePreset()
{
    Preferences& preferences = Preferences::GetInstance();
    const std::string name = shownName;
    const int position = preferences.FindMaskPreset(name);
    const std::string before = position > 0 ? preferences->MaskPreset[position - 1] : noMaskName;
    ApplyText(before); // first: a mask that still has the name would bring the preset back
    preferences.RemoveMaskPreset(name);
    preferences.Save();
    FillPresets();
    UpdateControls();
}

void MaskingPanel::SetOpacity(int percent)
{
    ChangeMask(frame, [percent](MovieMask& mask) { mask.SetAlpha(FromHundredths(percent)); });
}

// -- Moving it ----------------------------------------------------------------------------------------------

void MaskingPanel::StartMoveMask()
{
    maskMove = {frame.GetDisplayedMovieIndex(), State().drawingTool};
    frame.GetMovieWindow().SelectTool(Tool_Mask);
    frame.SetBrushCursorVisible(false);
    SetMoving(maskMove->movie, true);
}

void MaskingPanel::EndMoveMask()
{
    const std::optional<MaskMove> ended = std::exchange(maskMove, std::nullopt);
    if (!ended)
        return;
    if (State().drawingTool == Tool_Mask)
        frame.GetMovieWindow().SelectTool(ended->savedTool);
    frame.UpdateToolIcon();
    SetMoving(ended->movie, false);
}

void MaskingPanel::EndMoveMaskIfOver()
{
    if (maskMove && (State().drawingTool != Tool_Mask || frame.GetDisplayedMovieIndex() != maskMove->movie ||
                     !GetMask(frame).IsEnabled() || !frame.MayDraw()))
        EndMoveMask();
}

/// Only this user sees the handles, so nothing is sent.
void MaskingPanel::SetMoving(MovieIndex movie, bool moving)
{
    State().playList.ChangeEntry(
        movie, [moving](MovieListEntry& item) { item.movieMask->SetMoving(moving); },
        EntryChange::Incidental);
    frame.RedrawMovie();
    UpdateControls();
}
