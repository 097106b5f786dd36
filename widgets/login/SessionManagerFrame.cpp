/*
 * Shows the sessions of an account and lets the user join one or create one. `sessions` and the
 * rows of the list are kept in step, and FindRow turns a key into the index that serves both.
 * UpdateControls alone decides about the two buttons, from the typed key, the session's state and
 * the flags. Join and Create set `busy` and pass the request on; the outcome comes back through
 * one of the methods that show a message, and these go through Tell, which clears `busy` again.
 */
#include "widgets/login/SessionManagerFrame.h"

#include "common/application/ApplicationInterface.h"
#include "common/application/IApplication.h"
#include "common/foundations/Text.h"
#include "widgets/boxes/AboutDialog.h"
#include "widgets/boxes/AccountExpired.h"
#include "widgets/boxes/ProvideFeedbackDialog.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/ShowWhenUsable.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/listctrl.h>
#include <wx/menu.h>
#include <wx/panel.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <numeric>
#include <utility>

namespace
{

// The form in which keys are compared: " AB12@host" becomes "ab12". Without an '@', find gives
// npos and the whole key is kept.
std::string GetBareKey(const std::string& key)
{
    return StringToLower(TrimWhiteSpace(key.substr(0, key.find('@'))));
}

} // namespace

std::shared_ptr<ISessionManagerView> CreateSessionManagerView()
{
    // Destroy instead of delete: wxWidgets lets events that are still under way finish before it
    // deletes the frame.
    return {new SessionManagerFrame, [](SessionManagerFrame* frame) { frame->Destroy(); }};
}

SessionManagerFrame::SessionManagerFrame()
    : wxFrame(nullptr, wxID_ANY, Translated("Session Manager")), panel(new wxPanel(this))
{
    SetIcons(ResourceBase::IconsFromResource("../Images/Quorvane.ico"));
    MakeMenu();
    auto* column = new wxBoxSizer(wxVERTICAL);
    column->Add(MakeList(), wxSizerFlags(1).Expand().Border());
    seats = new wxStaticText(panel, wxID_STATIC, wxString());
    column->Add(seats, wxSizerFlags().Border(wxLEFT | wxRIGHT | wxBOTTOM));
    column->Add(MakeRows(), wxSizerFlags().Expand().Border());
    message = new wxStaticText(panel, wxID_STATIC, wxString());
    message->SetFont(message->GetFont().Bold());
    details = new wxStaticText(panel, wxID_STATIC, wxString());
    for (wxStaticText* line : {message, details})
        column->Add(line, wxSizerFlags().Expand().Border(wxLEFT | wxRIGHT | wxBOTTOM));
    panel->SetSizer(column);
    FitTextFields(*panel);
    column->SetSizeHints(this);
    // As narrow as the contents allow. Spare height goes to the list, the one item of the column
    // that grows.
    SetSize(ClientToWindowSize(column->GetMinSize()).x, ScaledForText(400));
    Centre();

    // The event is neither skipped nor answered with Destroy, so the frame lives on for those who
    // hold it and can be shown again.
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) { Hide(); });
    // This event comes before the focused control gets the key; without Skip no key would arrive
    // there.
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& event) {
        if (event.GetKeyCode() == WXK_ESCAPE)
            Hide();
        else
            event.Skip();
    });
    // Last, as it writes to the label and, through UpdateControls, to the buttons made above.
    UpdateSeatCount();
}

void SessionManagerFrame::MakeMenu()
{
    auto* help = new wxMenu;
    const auto add = [&](int id, const char* label, auto run) {
        help->Append(id, Translated(label));
        // `run` is copied into the handler, which outlives this function.
        Bind(
            wxEVT_MENU, [run](wxCommandEvent&) { run(); }, id);
    };
    add(wxID_HELP, "Check for &Updates...", [] { App().reports.CheckForUpdates(true); });
    add(wxID_INFO, "&Submit Feedback...", [this] { ShowFeedbackDialog(*this); });
    add(wxID_ABOUT, "&About Quorvane", [this] { AboutDialog(this).ShowModal(); });
    auto* bar = new wxMenuBar;
    bar->Append(help, Translated("&Help"));
    SetMenuBar(bar);
}

wxWindow* SessionManagerFrame::MakeList()
{
    list = new wxListView(panel, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxLC_REPORT | wxLC_SINGLE_SEL);
    list->AppendColumn(Translated("Session Key"), wxLIST_FORMAT_LEFT, ScaledForText(110));
    list->AppendColumn(Translated("Name"), wxLIST_FORMAT_LEFT, ScaledForText(240));
    list->AppendColumn(Translated("Participants"), wxLIST_FORMAT_RIGHT, ScaledForText(90));
    list->SetMinSize(wxSize(ScaledForText(450), ScaledForText(110)));
    // SetValue sends wxEVT_TEXT, so choosing a row also brings the buttons up to date.
    list->Bind(wxEVT_LIST_ITEM_SELECTED,
               [this](wxListEvent& event) { sessionKey->SetValue(list->GetItemText(event.GetIndex())); });
    list->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { Join(); });
    return list;
}

/// One for joining and one for creating a session, with their buttons below each other.
wxSizer* SessionManagerFrame::MakeRows()
{
    auto* grid = new wxFlexGridSizer(3, 5, 10);
    grid->AddGrowableCol(1);
    const auto addRow = [&](const char* label, const char* action, void (SessionManagerFrame::*run)()) {
        auto* field = new wxTextCtrl(panel, wxID_ANY);
        auto* button = new wxButton(panel, wxID_ANY, Translated(action));
        // UpdateControls uses members that are assigned only after their row is built, so no text
        // may be put into a field in here.
        field->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { UpdateControls(); });
        button->Bind(wxEVT_BUTTON, [this, run](wxCommandEvent&) { (this->*run)(); });
        grid->Add(new wxStaticText(panel, wxID_STATIC, Translated(label)), wxSizerFlags().CentreVertical());
        grid->Add(field, wxSizerFlags().Expand());
        grid->Add(button);
        return std::pair(field, button);
    };
    std::tie(sessionKey, join) = addRow("Session key:", "Join", &SessionManagerFrame::Join);
    std::tie(sessionName, create) = addRow("Session name:", "Create", &SessionManagerFrame::Create);
    join->SetDefault();
    guestsMayControl = new wxCheckBox(panel, wxID_ANY, Translated("Guests can control and draw"));
    guestsMayControl->SetValue(true);
    // Fills the label's cell, so that the check box stands below the fields.
    grid->AddSpacer(0);
    grid->Add(guestsMayControl);
    return grid;
}

// -- The list -----------------------------------------------------------------------------------------------

long SessionManagerFrame::FindRow(const std::string& key) const
{
    // The position found is also the row in the list. That holds as long as both are changed
    // together and the list is not sorted.
    const auto found = std::find_if(sessions.begin(), sessions.end(), [&](const Session& session) {
        return GetBareKey(session.key) == GetBareKey(key);
    });
    return found == sessions.end() ? -1 : found - sessions.begin();
}

void SessionManagerFrame::ShowRow(long row)
{
    const Session& session = sessions[static_cast<size_t>(row)];
    list->SetItem(row, 0, ToWx(StringToUpper(session.key)));
    list->SetItem(row, 1, ToWx(session.name));
    list->SetItem(row, 2, ToWx(std::to_string(session.participants)));
    UpdateSeatCount();
}

// A key that is already listed keeps its row and its data; changes to it come by UpdateSession.
void SessionManagerFrame::AddSession(const Session& session)
{
    if (FindRow(session.key) != -1)
        return;
    // ShowRow reads the session by its row, so it must be stored first. InsertItem at the end
    // returns that same index.
    sessions.push_back(session);
    ShowRow(list->InsertItem(list->GetItemCount(), wxString()));
}

void SessionManagerFrame::UpdateSession(const Session& session)
{
    const long row = FindRow(session.key);
    if (row == -1)
        return;
    // Replaced as a whole, including the key, which may now come with another host or none.
    sessions[static_cast<size_t>(row)] = session;
    ShowRow(row);
}

void SessionManagerFrame::RemoveSession(const std::string& key)
{
    const long row = FindRow(key);
    if (row == -1)
        return;
    sessions.erase(sessions.begin() + row);
    list->DeleteItem(row);
    UpdateSeatCount();
}

void SessionManagerFrame::ClearSessions()
{
    sessions.clear();
    list->DeleteAllItems();
    UpdateSeatCount();
}

void SessionManagerFrame::UpdateSeatCount()
{
    const int limit = App().session.GetSeatLimit();
    const int used =
        std::accumulate(sessions.begin(), sessions.end(), 0,
                        [](int sum, const Session& session) { return sum + session.participants; });
    // A limit of 0 or less means that there is none. With a limit of 10, sessions of 4 and 6
    // participants take all seats, which bars creating a session but not joining one.
    seatsTaken = limit > 0 && used >= limit;
    if (!App().session.AreSessionsListed())
        seats->SetLabelText(wxString()); // nobody has told
    else
        seats->SetLabelText(limit > 0 ? wxString::Format(Translated("%d of %d seats in use"), used, limit)
                                      : wxString::Format(Translated("%d seats in use"), used));
    UpdateControls();
}

// -- What is possible ---------------------------------------------------------------------------------------

void SessionManagerFrame::UpdateControls()
{
    const std::string key = GetTyped(*sessionKey);
    const SessionLife& session = App().session;
    // While another session is running, only a key from the list can be joined.
    const bool mayJoin = !alreadyRunning || FindRow(key) != -1;
    join->Enable(!busy && !disconnected && !key.empty() && mayJoin);
    // The key for a new session must be there already and must not be on its way.
    create->Enable(!busy && !disconnected && !alreadyRunning && !seatsTaken && session.HasNewSessionKey() &&
                   !session.IsNewSessionKeyPending());
}

void SessionManagerFrame::Join()
{
    // Activating a row of the list leads here without the button, whose state sums up all the
    // conditions.
    if (!join->IsEnabled())
        return;
    Disable(); // the question waits for media that is being added: nothing else may begin meanwhile
    const bool mayReplace = App().application->AskToReplaceSession();
    // Must come before the button is asked below: in a disabled window IsEnabled is false for the
    // controls, too.
    Enable();
    if (!IsShown()) // meanwhile a link has led into a session
        return;
    sessionKey->SetFocus(); // a disabled window loses the keyboard
    // While the question is open the connection may be lost, which disables the button.
    if (!mayReplace || !join->IsEnabled())
        return Raise();
    // Set before the call, so that an answer arriving within it can clear it, and before
    // ClearTexts, whose UpdateControls then disables both buttons.
    busy = true;
    ClearTexts();
    const bool isAsked = App().session.EnterSession(GetTyped(*sessionKey));
    Raise(); // the boxes may have left the session's window in front of the answer
    if (isAsked)
        return;
    // Nothing was asked, so no answer will come to clear it.
    busy = false;
    UpdateControls();
}

void SessionManagerFrame::Create()
{
    if (!create->IsEnabled())
        return;
    // Stays set until an answer comes through Tell or the window is shown anew.
    busy = true;
    ClearTexts();
    // The box says what guests may do, the argument what they may not, hence the negation.
    App().session.CreateSession(GetTyped(*sessionName), !guestsMayControl->GetValue());
}

// -- The window and its messages ----------------------------------------------------------------------------

void SessionManagerFrame::Show(std::function<void()> shown)
{
    // `seatsTaken` is left alone, since it follows from the list. ClearTexts then updates the
    // buttons.
    busy = disconnected = alreadyRunning = false;
    ClearTexts();
    sessionKey->SetFocus();
    ShowWhenUsable(*this, Keyboard::Stays, std::move(shown));
}

void SessionManagerFrame::Hide()
{
    // Comes first, or a Show that is still waiting could bring the window back.
    StopWaitingToShow(*this);
    // Named with its class, because Show in this class takes a callback instead of a bool.
    wxFrame::Show(false);
}

bool SessionManagerFrame::IsShown() const
{
    // Without the class name this would call itself without end.
    return wxFrame::IsShown();
}

void SessionManagerFrame::RefreshControls()
{
    // `busy` is not reset here: a request that is under way still awaits its answer.
    disconnected = alreadyRunning = false;
    if (tellsWhyNoKey)
        ClearTexts();
    UpdateControls();
}

void SessionManagerFrame::ClearTexts()
{
    ShowTexts("", "");
}

/// Whatever was going on has ended with the message.
void SessionManagerFrame::Tell(const std::string& text, const std::string& more)
{
    // Before ShowTexts, whose UpdateControls reads it.
    busy = false;
    ShowTexts(text, more);
}

void SessionManagerFrame::ShowTexts(const std::string& text, const std::string& more)
{
    // Reset with each new text, so a method that needs it sets it after Tell.
    tellsWhyNoKey = false;
    message->SetForegroundColour(wxNullColour);
    message->SetLabelText(Translated(text));
    details->SetLabelText(Translated(more));
    UpdateControls();
}

void SessionManagerFrame::ShowInvalidSessionKey()
{
    Tell("Invalid Session Key.");
    // After Tell, which gives the message its usual colour back.
    SetTextColour(*message, wxColour(200, 0, 0));
}

void SessionManagerFrame::ShowSessionAlreadyRunning()
{
    // Before Tell, so that the buttons already follow it: Create is barred, and so is joining by a
    // key that is not listed.
    alreadyRunning = true;
    Tell("You already have a session running.");
    tellsWhyNoKey = true;
    QuorvaneMessageBox("You will be unable to start a new session until the existing session is closed. If "
                       "you join the existing session data from your current session will be lost.",
                       "You already have a session running.", this);
}

void SessionManagerFrame::ShowSessionFull()
{
    Tell("Sorry, this session is full.");
}

void SessionManagerFrame::ShowSeatLimit()
{
    Tell("All seats of your account are in use.");
    tellsWhyNoKey = true;
}

void SessionManagerFrame::ShowAccountExpired()
{
    // Ends `busy` and clears both texts before the dialog holds up this method.
    Tell("");
    AccountExpired(this).ShowModal();
}

void SessionManagerFrame::ShowDisconnected()
{
    // Before Tell, whose UpdateControls then disables both buttons.
    disconnected = true;
    Tell("Disconnected from server...");
}

void SessionManagerFrame::ShowRefusal(const std::string& header, const std::string& reason)
{
    Tell(header, reason);
}
