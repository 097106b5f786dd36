#include "widgets/session/ParticipantsFrame.h"

#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/ChangeNameDialog.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/MultiLineInput.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/ChatView.h"
#include "widgets/session/ParticipantsGrid.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/StatusBar.h"
#include "widgets/session/WidgetsSessionState.h"

#include <wx/checkbox.h>
#include <wx/panel.h>
#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/splitter.h>
#include <wx/stattext.h>

#include <gtk/gtk.h>

#include <memory>

namespace
{

constexpr int longestMessage = 1024;
constexpr int opaque = 255;

} // namespace

ParticipantsFrame::ParticipantsFrame(SessionFrame& frame)
    : wxFrame(&frame, 10103, Translated("Buddy List"), wxDefaultPosition, wxDefaultSize,
              wxCAPTION | wxSYSTEM_MENU | wxCLOSE_BOX | wxRESIZE_BORDER),
      frame(frame)
{
    // Keys typed here are no shortcuts of the session window.
    SetExtraStyle(wxWS_EX_BLOCK_EVENTS);
    SetIcons(ResourceBase::IconsFromResource("../Images/Quorvane.ico"));
    auto* panel = new wxPanel(this);
    auto* splitter =
        new wxSplitterWindow(panel, 10257, wxDefaultPosition, wxDefaultSize, wxSP_3DSASH | wxSP_LIVE_UPDATE);
    splitter->SetMinimumPaneSize(ScaledForText(100));
    participantsGrid = new ParticipantsGrid(splitter, 10104);
    participantsGrid->doubleClicked = [this] { CallAfter(&ParticipantsFrame::OnChangeName); };
    splitter->SplitHorizontally(participantsGrid, MakeChat(splitter), ScaledForText(130));

    auto* rows = new wxBoxSizer(wxVERTICAL);
    rows->Add(splitter, wxSizerFlags(1).Expand().Border());
    rows->Add(MakeBottomRow(panel), wxSizerFlags().Centre().Border());
    panel->SetSizer(rows);
    SetMinClientSize(wxSize(rows->CalcMin().x, ScaledForText(300)));
    SetMaxSize(wxSize(1920, 2048));
    SetClientSize(rows->CalcMin().x + ScaledForText(20), ScaledForText(500));
    CentreOnScreen();
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) { Hide(); });
    frame.Attach(*this);
    Register();
}

wxWindow* ParticipantsFrame::MakeChat(wxWindow* parent)
{
    auto* panel = new wxPanel(parent, 10256);
    chatView =
        new ChatView(panel, 10175, wxDefaultSize,
                     [state = frame.GetSessionState()]() -> const std::string& { return state->chatText; });
    chatInput = new MultiLineInput(panel, 10254, longestMessage, wxSize(-1, ScaledForText(50)));
    chatInput->hint = Translated("Enter Message Here...");
    chatInput->entered = [this] {
        frame.GetSessionController()->GetOperations().SendChat(chatInput->GetText());
        chatInput->ShowText("");
    };
    auto* rows = new wxBoxSizer(wxVERTICAL);
    rows->Add(chatView, wxSizerFlags(1).Expand().Border(wxTOP | wxBOTTOM));
    rows->Add(chatInput, wxSizerFlags().Expand());
    panel->SetSizer(rows);
    return panel;
}

wxSizer* ParticipantsFrame::MakeBottomRow(wxWindow* parent)
{
    auto* opacity =
        new wxSlider(parent, 10000, opaque, 128, opaque, wxDefaultPosition, wxSize(ScaledForText(110), -1));
    opacity->Bind(wxEVT_SLIDER, [this, opacity](wxCommandEvent&) {
        SetStayOnTop(opacity->GetValue() < opaque);
        SetTransparent(static_cast<wxByte>(opacity->GetValue()));
    });
    stayOnTopCheck = new wxCheckBox(parent, 10002, Translated("Stay on Top"));
    stayOnTopCheck->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent& event) { SetStayOnTop(event.IsChecked()); });
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    const wxSizerFlags middle = wxSizerFlags().CentreVertical().Border(wxLEFT | wxRIGHT);
    row->Add(new wxStaticText(parent, wxID_STATIC, Translated("Opacity")), middle);
    row->Add(opacity, wxSizerFlags().CentreVertical());
    row->Add(stayOnTopCheck, middle);
    return row;
}

void ParticipantsFrame::BeginShowing()
{
    UpdateParticipants();
    if (chatInput->IsEnabled())
        chatInput->SetFocus();
    else
        participantsGrid->SetFocus();
}

void ParticipantsFrame::UpdateParticipants()
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    participantsGrid->ShowParticipants(*state);
    chatView->FollowLog();
    chatInput->Enable(state->IsInRoom());
    ApplyStayOnTop();
}

void ParticipantsFrame::OnSessionChange(SessionChange change)
{
    if (!IsShown())
        return;
    if (change == SessionChange::Chat)
        chatView->FollowLog();
    else if (change == SessionChange::Participants || change == SessionChange::Everything)
        UpdateParticipants();
}

void ParticipantsFrame::OnChangeName()
{
    ChangeNameDialog(this).ShowModal();
    SyncLocalParticipant(*frame.GetSessionController());
}

void ParticipantsFrame::SetStayOnTop(bool onTop)
{
    stayOnTopChoice = onTop;
    ApplyStayOnTop();
}

void ParticipantsFrame::ApplyStayOnTop()
{
    const bool fullScreen = frame.GetSessionState()->view->fullScreen;
    const bool onTop = stayOnTopChoice || fullScreen;
    stayOnTopCheck->SetValue(onTop);
    if (HasFlag(wxSTAY_ON_TOP) != (onTop && !question))
        ToggleWindowStyle(wxSTAY_ON_TOP);
    // Window managers put a full screen above everything but the windows that belong to it.
    GtkWindow* const owner = fullScreen ? GTK_WINDOW(frame.GetHandle()) : nullptr;
    if (gtk_window_get_transient_for(GTK_WINDOW(GetHandle())) != owner)
        gtk_window_set_transient_for(GTK_WINDOW(GetHandle()), owner);
}

int ParticipantsFrame::Enter(wxDialog* opened)
{
    if (!question)
        question = opened;
    ApplyStayOnTop();
    return wxID_NONE;
}

void ParticipantsFrame::Exit(wxDialog* closed)
{
    if (question == closed)
        question = nullptr;
    ApplyStayOnTop();
}

void SyncLocalParticipant(SessionController& controller)
{
    SessionState& state = *controller.GetState();
    const std::string ownId = state.ownUserId.Copy();
    state.AddParticipant(ownId);
    const SessionParticipant own = state.participants[ownId];
    const std::string preferred = Preferences::GetInstance()->DisplayName;
    const std::string name = preferred.empty() ? own.displayName : preferred;
    const uint32_t colour = Preferences::GetInstance()->LineColour;
    if (name != own.displayName || colour != own.drawingColour)
        controller.GetOperations().SetUserInfo(name, colour);
}

void AttachParticipantsWindow(SessionFrame& frame, StatusBar& statusBar)
{
    const auto window = std::make_shared<OneWindow<ParticipantsFrame>>();
    const auto flash = [&frame, &statusBar, window](const std::string& room, const auto&...) {
        const bool isSeen = *window && (*window)->IsShown() && !IsOutOfSight(*window->Get(), frame);
        if (room == frame.SessionAddress() && !isSeen)
            statusBar.FlashParticipants();
    };
    // The command keeps the connection for as long as the session window lives.
    const std::shared_ptr<void> connection = SignalCentre::GetInstance().Chat.Connect(flash);
    frame.Attach(Command_BuddyList, {nullptr, [&frame, &statusBar, window, connection] {
                                         statusBar.StopFlashing();
                                         SyncLocalParticipant(*frame.GetSessionController());
                                         window->Open(frame).BeginShowing();
                                     }});
}
