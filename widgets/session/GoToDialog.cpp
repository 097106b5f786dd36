#include "widgets/session/GoToDialog.h"

#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/session/PositionText.h"
#include "widgets/session/SessionFrame.h"

#include <wx/button.h>
#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

static constexpr char notInFile[] = "This position is not in the media file.";

GoToDialog::GoToDialog(SessionFrame& frame)
    : QuorvaneDialog(&frame, 10065, "Go To...", Leave::Freely), frame(frame)
{
    modes = new wxChoice(this, wxID_ANY);
    for (const TimeDisplay each : {TimeDisplay_FrameNumber, TimeDisplay_Time, TimeDisplay_Timecode})
        modes->Append(Translated(SessionController::GetTimeDisplayTitle(each)));
    modes->Bind(wxEVT_CHOICE, [this](wxCommandEvent& event) {
        ShowAt(ReadFrame().value_or(this->frame.GetCurrentFrame()),
               static_cast<TimeDisplay>(event.GetSelection()));
    });
    position = new wxTextCtrl(this, wxID_ANY, wxString(), wxDefaultPosition, wxSize(ScaledForText(150), -1),
                              wxTE_PROCESS_ENTER);
    position->SetName(Translated("Position"));
    position->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { error->SetLabelText(wxString()); });
    // The default button would wait a quarter of a second, and the next key would still come into the field.
    position->Bind(wxEVT_TEXT_ENTER, [this](wxCommandEvent&) { GoTo(); });
    error = new wxStaticText(this, wxID_STATIC, Translated(notInFile));
    error->SetMinSize(error->GetBestSize());
    SetTextColour(*error, wxColour(200, 0, 0));

    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(modes, wxSizerFlags().CentreVertical().Border(wxRIGHT));
    row->Add(position, wxSizerFlags(1).CentreVertical());
    column->Add(row, wxSizerFlags().Expand().Border());
    column->Add(error, wxSizerFlags().Expand().Border());
    AddButton(wxID_CANCEL, "Cancel");
    SetDefaultButton(AddButton(wxID_OK, "Go To", [this] { GoTo(); }));
    FitAndCentre();
    frame.Attach(*this);
}

void GoToDialog::ShowAt(int shownFrame, TimeDisplay newMode)
{
    mode = newMode == TimeDisplay_EmbeddedTimecode ? TimeDisplay_FrameNumber : newMode;
    modes->SetSelection(mode);
    const MovieIndex movie = frame.GetSessionState()->currentMovieIndex;
    position->SetValue(ToWx(frame.GetSessionController()->FormatTimeDisplay(mode, movie, shownFrame, false)));
    position->SetFocus();
    position->SelectAll();
}

std::optional<int> GoToDialog::ReadFrame() const
{
    if (!frame.HasCurrentMovie())
        return std::nullopt;
    const SessionState& state = *frame.GetSessionState();
    MovieListEntry item = state.playList.GetEntry(state.currentMovieIndex);
    item.totalFrames = frame.GetFrameCount(); // the file here may be shorter than the session says
    return FindFrameOfPosition(FromWx(position->GetValue()), mode, item);
}

void GoToDialog::GoTo()
{
    if (!frame.StateOf(Command_GoTo).enabled)
        return;
    const std::optional<int> target = ReadFrame();
    if (!target) {
        error->SetLabelText(Translated(notInFile));
        position->SetFocus();
        position->SelectAll();
        return;
    }
    frame.GetSessionController()->GetOperations().SetPlayState(0, *target);
    Hide();
    frame.FocusPicture();
}
