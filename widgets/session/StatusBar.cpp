#include "widgets/session/StatusBar.h"

#include "common/foundations/Text.h"
#include "common/session/SessionState.h"
#include "widgets/controls/ClickableStaticText.h"
#include "widgets/controls/FlashingButton.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/TransportBar.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/statline.h>
#include <wx/stattext.h>

namespace
{

constexpr int gap = 6;

std::string DescribeParticipants(const SessionState& state)
{
    if (state.IsOffline())
        return "Offline";
    const size_t count = state.CountParticipants();
    return count <= 1 ? "No other participants" : FormatText("%zu participants", count);
}

} // namespace

StatusBar::StatusBar(SessionFrame& frame) : wxPanel(&frame), frame(frame)
{
    SetFont(MakeFont(9));
    const auto run = [this](CommandId command) {
        return [this, command](wxCommandEvent&) {
            this->frame.FocusPicture();
            this->frame.RunCommand(command);
        };
    };
    const auto image = [](const char* name) {
        return ResourceBase::BitmapFromResource("../Images/" + std::string(name) + ".png");
    };
    auto* playlist = new wxBitmapButton(this, Command_ViewPlaylist, image("PlaylistIcon"), wxDefaultPosition,
                                        wxSize(26, 26), wxBORDER_NONE);
    playlist->SetToolTip(Translated("Playlist"));
    playlist->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { this->frame.TogglePlaylistView(); });
    notes = new wxButton(this, Command_ShowNotes, Translated("Show Notes"), wxDefaultPosition, wxDefaultSize,
                         wxBU_EXACTFIT);
    notes->Bind(wxEVT_BUTTON, run(Command_ShowNotes));
    goOnline = new wxButton(this, Command_GoOnline, Translated("Go Online"), wxDefaultPosition, wxDefaultSize,
                            wxBU_EXACTFIT);
    goOnline->Bind(wxEVT_BUTTON, run(Command_GoOnline));
    message = new wxStaticText(this, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize,
                               wxALIGN_CENTRE_HORIZONTAL | wxST_NO_AUTORESIZE | wxST_ELLIPSIZE_MIDDLE);
    progress = new wxStaticText(this, wxID_ANY, wxString());
    stop = new wxButton(this, wxID_ANY, Translated("Stop"), wxDefaultPosition, wxDefaultSize, wxBU_EXACTFIT);
    stop->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { this->frame.GetMediaWork().Stop(); });
    participantCount = new ClickableStaticText(this, wxID_ANY, wxString(), ClickableStaticText::Kind::Link);
    participantCount->Bind(wxEVT_BUTTON, run(Command_BuddyList));
    participants = new FlashingButton(this, Command_BuddyList, image("BuddyList"), wxDefaultPosition,
                                      wxSize(26, 26), wxBORDER_NONE);
    participants->SetFlashBitmaps(image("BuddyList"), image("BuddyListAlt"), 200);
    participants->SetToolTip(Translated("Participants"));
    participants->Bind(wxEVT_BUTTON, run(Command_BuddyList));
    for (wxButton* button : {notes, goOnline, stop})
        button->SetMinSize(wxSize(button->GetTextExtent(button->GetLabelText()).x + 24, 28));
    commandControls = {{playlist, Command_ViewPlaylist},
                       {notes, Command_ShowNotes},
                       {goOnline, Command_GoOnline},
                       {participantCount, Command_BuddyList},
                       {participants, Command_BuddyList}};

    auto* row = new wxBoxSizer(wxHORIZONTAL);
    const wxSizerFlags middle = wxSizerFlags().CentreVertical().Border(wxRIGHT, gap);
    row->Add(playlist, middle);
    row->Add(notes, middle);
    row->Add(goOnline, middle);
    row->Add(message, wxSizerFlags(1).CentreVertical().Border(wxLEFT | wxRIGHT, gap));
    row->Add(progress, middle);
    row->Add(stop, middle);
    row->Add(participantCount, middle);
    row->Add(participants, wxSizerFlags().CentreVertical());
    auto* padded = new wxBoxSizer(wxVERTICAL);
    padded->Add(new wxStaticLine(this), wxSizerFlags().Expand());
    padded->Add(row, wxSizerFlags(1).Expand().Border(wxALL, 5));
    SetSizer(padded);
    KeepKeysOff(*this);
    ShowWork("");
}

void StatusBar::UpdateControls()
{
    for (const auto& [control, command] : commandControls)
        control->Enable(frame.StateOf(command).enabled);
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    const bool notesShown = frame.StateOf(Command_ShowNotes).checked.value_or(false);
    notes->SetLabel(Translated(notesShown ? "Hide Notes" : "Show Notes"));
    goOnline->Show(state->IsOffline());
    participantCount->SetLabel(ToWx(DescribeParticipants(*state)));
    Layout();
}

void StatusBar::SetMessage(const std::string& text, const wxColour& colour)
{
    SetTextColour(*message, colour);
    message->SetLabelText(ToWx(text));
}

void StatusBar::ShowWork(const std::string& text)
{
    const bool running = !text.empty();
    progress->SetLabelText(running ? Translated(text) : wxString());
    progress->Show(running);
    stop->Show(running);
    participantCount->Show(!running);
    Layout();
}

void StatusBar::FlashParticipants()
{
    participants->StartFlashing();
}

void StatusBar::StopFlashing()
{
    participants->StopFlashing();
}
