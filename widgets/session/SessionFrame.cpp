#include "widgets/session/SessionFrame.h"

#include "common/application/ApplicationInterface.h"
#include "common/application/IApplication.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Renderings.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/ShownFrames.h"
#include "common/operations/StatusTextOperations.h"
#include "common/protocol/OfflineRoom.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/IMediaProbe.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/LatinKey.h"
#include "widgets/controls/PictureCache.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/AutoSave.h"
#include "widgets/session/HeldKey.h"
#include "widgets/session/LoginLoop.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/MenuTable.h"
#include "widgets/session/MovieBackgroundPanel.h"
#include "widgets/session/MoviePlayer.h"
#include "widgets/session/ParticipantsFrame.h"
#include "widgets/session/SessionMenuBar.h"
#include "widgets/session/SessionTimers.h"
#include "widgets/session/SidePanel.h"
#include "widgets/session/StatusBar.h"
#include "widgets/session/TransportBar.h"
#include "widgets/session/View360Question.h"
#include "widgets/session/WidgetsSessionState.h"
#include "widgets/session/WindowSizes.h"

#include <wx/anybutton.h>
#include <wx/log.h>
#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/statline.h>
#include <wx/textentry.h>

#include <gtk/gtk.h>

#include <algorithm>

ISessionView* CreateSessionFrame(const std::shared_ptr<SessionController>& controller)
{
    return new SessionFrame(controller);
}

// -- Making and ending --------------------------------------------------------------------------------------

SessionFrame::SessionFrame(const std::shared_ptr<SessionController>& controller)
    : wxFrame(nullptr, wxID_ANY, L"Quorvane", wxDefaultPosition, wxSize(1280, 800)),
      SessionControllerContainer(controller),
      thumbnails(std::make_unique<PictureCache>(
          [state = controller->GetState()] { return state->encryptionKeys.Copy(); },
          [&probe = controller->GetServices().probe](const std::string& path) {
              probe.HurryThumbnail(path);
          })),
      widgetsSessionState(std::make_unique<WidgetsSessionState>(*this)),
      loginLoop(std::make_unique<LoginLoop>(*this)), heldKey(std::make_unique<HeldKey>()),
      view360Question(std::make_unique<View360Question>(*this))
{
    instance = this;
    m_decorSize = {}; // the toolkit would take its frame for as high as that of a box that came before it
    SetIcons(ResourceBase::IconsFromResource("../Images/Quorvane.ico"));
    const auto scale = static_cast<float>(GetContentScaleFactor() * ScaledForText(96) / 96);
    controller->GetState()->view->displayScaleX = scale;
    controller->GetState()->view->displayScaleY = scale;
    CreateControls();
    player = std::make_unique<MoviePlayer>(*this, *transportBar);
    mediaWork = std::make_unique<MediaWork>(*this, *statusBar);
    AttachRoomCommands(*this);
    AttachSessionFileCommands(*this);
    AttachMediaCommands(*this);
    AttachTransportCommands(*this);
    AttachNavigationCommands(*this);
    AttachViewCommands(*this);
    AttachSizeCommands(*this);
    AttachPictureCommands(*this);
    AttachDrawingCommands(*this);
    AttachParticipantsWindow(*this, *statusBar);
    AttachScriptCommands(*this);
    AttachHelpCommands(*this);
    AttachAnnotationCommands(*this);
    AttachOverlayCommands(*this);
    movieWindow->SetSession(controller->GetState());
    downloads = SignalCentre::GetInstance().DataTransferred.Connect([this](const auto&) {
        if (!IsMediaOpen())
            ShowBackgroundTexts(); // they tell how far the download is
    });
    timers = std::make_unique<SessionTimers>(*this);
    autoSave = std::make_unique<AutoSave>(*this);
    Bind(wxEVT_CHAR_HOOK, &SessionFrame::OnKeyDown, this);
    Bind(wxEVT_CLOSE_WINDOW, &SessionFrame::OnClose, this);
    Bind(wxEVT_MOVE, &SessionFrame::OnMove, this);
    Bind(wxEVT_ACTIVATE, [this](wxActivateEvent& event) {
        event.Skip();
        if (event.GetActive()) // perhaps the user has plugged in the disk with the films
            GetSessionController()->GetLocator().GetReturnedFiles().Take(
                GetSessionState()->playList.GetPlayList());
    });
    Centre();
}

SessionFrame::~SessionFrame()
{
    mediaWork->End(); // shows what has changed, for which it needs the others
    downloads.reset();
    timers.reset();
    autoSave.reset();
    // The toolkit would destroy the controls later than the members that they use.
    for (wxWindow* part :
         std::initializer_list<wxWindow*>{transportBar, statusBar, sidePanel, backgroundPanel})
        part->Destroy();
    instance = nullptr;
}

void SessionFrame::CreateControls()
{
    KeepDialogGround(*this);
    menuBar = new SessionMenuBar(*this);
    SetMenuBar(menuBar);

    MovieBackgroundPanel::Actions actions;
    actions.dropped = [this](const std::vector<std::string>& paths) { mediaWork->OnDropFiles(paths); };
    actions.getSessionKey = [this] {
        return GetSessionState()->HasKeyForGuests() ? StringToUpper(SessionKey()) : std::string();
    };
    backgroundPanel = new MovieBackgroundPanel(this, wxID_ANY, std::move(actions));
    movieWindow = new MovieWindowDisplay(backgroundPanel, *this);
    movieWindow->SetMinSize(wxSize(233, 215));
    backgroundPanel->SetMinSize(movieWindow->GetMinSize()); // also while no picture is shown
    movieWindow->Hide();
    auto* picture = new wxBoxSizer(wxVERTICAL);
    picture->Add(movieWindow, wxSizerFlags(1).Expand());
    backgroundPanel->SetSizer(picture);
    sidePanel = new SidePanel(*this);
    sidePanel->Hide();
    auto* view = new wxBoxSizer(wxHORIZONTAL);
    view->Add(backgroundPanel, wxSizerFlags(1).Expand());
    view->Add(sidePanel, wxSizerFlags().Expand());

    transportBar = new TransportBar(*this);
    statusBar = new StatusBar(*this);
    auto* rows = new wxBoxSizer(wxVERTICAL);
    rows->Add(view, wxSizerFlags(1).Expand());
    rows->Add(transportBar, wxSizerFlags().Expand());
    rows->Add(statusBar, wxSizerFlags().Expand());
    SetSizer(rows);
    SetMinClientSize(rows->CalcMin());
}

// -- Commands -----------------------------------------------------------------------------------------------

void SessionFrame::Attach(int commandId, SessionCommand command)
{
    if (CHECK_THAT(!IsAttached(commandId)))
        commands[commandId] = std::move(command);
    else
        LogLine("The command " + std::to_string(commandId) + " is attached already.");
}

void SessionFrame::Attach(ISessionPanel& panel)
{
    Detach(panel);
    panels.push_back(panel.self);
    if (auto* const window = dynamic_cast<wxWindow*>(&panel))
        window->Bind(wxEVT_CHAR_HOOK, &SessionFrame::OnKeyInPanel, this);
}

void SessionFrame::Detach(ISessionPanel& panel)
{
    std::erase_if(panels, [](const std::weak_ptr<ISessionPanel*>& each) { return each.expired(); });
    panel.self = std::make_shared<ISessionPanel*>(&panel); // what was attached of it has expired now
}

/// Panels may come and go meanwhile.
void SessionFrame::ForEachPanel(const std::function<void(ISessionPanel&)>& act)
{
    for (const std::weak_ptr<ISessionPanel*>& each : std::vector(panels))
        if (const std::shared_ptr<ISessionPanel*> panel = each.lock())
            act(**panel);
}

void SessionFrame::AttachMenu(int submenuId, std::function<std::vector<MenuItem>()> getItems)
{
    menuBar->AttachMenu(submenuId, std::move(getItems));
}

bool SessionFrame::IsAttached(int commandOrMenuId) const
{
    return commands.contains(commandOrMenuId) || menuBar->IsFilled(commandOrMenuId);
}

CommandState SessionFrame::StateOf(CommandId command) const
{
    const auto found = commands.find(command);
    if (found == commands.end())
        return {false};
    return found->second.state ? found->second.state() : CommandState();
}

void SessionFrame::RunCommand(CommandId command)
{
    if (!StateOf(command).enabled)
        return;
    const std::function<void()> run = commands[command].run; // the window may end meanwhile
    run();
}

namespace
{

/// Keys that the control with the focus needs itself.
bool IsKeyOfControl(wxWindow* focused, const wxKeyEvent& event)
{
    if (!focused || !IsTypedKey(event))
        return false;
    if (dynamic_cast<wxTextEntry*>(focused) || dynamic_cast<wxSlider*>(focused))
        return true;
    const int key = event.GetKeyCode();
    return dynamic_cast<wxAnyButton*>(focused) && (key == WXK_SPACE || key == WXK_RETURN);
}

/// F10 leaves the focus in the window, but the keys then lead through the menus.
bool IsMenuOpen()
{
    GtkWidget* const grabbing = gtk_grab_get_current();
    return grabbing && GTK_IS_MENU_SHELL(grabbing);
}

/// Held down, a key goes on through frames and items, but switches nothing to and fro.
bool Repeats(CommandId command)
{
    switch (command) {
    case Command_StepBackward:
    case Command_StepForward:
    case Command_PreviousMedia:
    case Command_NextMedia:
    case Command_PreviousAnnotation:
    case Command_NextAnnotation:
    case Command_ZoomIn:
    case Command_ZoomOut:
    case Command_Undo:
    case Command_Redo:
        return true;
    default:
        return false;
    }
}

} // namespace

/// All shortcuts come this way: the toolkit would leave out bare letters, and go by the state in which a menu
/// was last seen.
void SessionFrame::OnKeyDown(wxKeyEvent& event)
{
    const bool isHeld = heldKey->Press(event);
    const auto command = static_cast<CommandId>(FindShortcut(event));
    const bool goesToItem = command == Command_PreviousMedia || command == Command_NextMedia;
    const std::shared_ptr<SessionController> controller = GetSessionController();
    if (command != 0 && !goesToItem && controller->GetMedia().IsAwaited())
        OpenAwaitedMovie(*controller); // the key was typed ahead, for that item
    if (command == 0 || IsMenuOpen() || (IsTypedKey(event) && typing > 0) ||
        IsKeyOfControl(FindFocus(), event) || !StateOf(command).enabled) {
        event.Skip();
        return;
    }
    // Opening an item takes longer than the key needs to come again. Each is shown for a moment, and nothing
    // is left to do when the key is let go.
    constexpr double leastMilliseconds = 100;
    if (isHeld && (!Repeats(command) || (goesToItem && sinceItem.GetElapsedMs() < leastMilliseconds)))
        return;
    RunCommand(command);
    if (goesToItem)
        sinceItem.Start();
}

/// Whoever writes notes or sorts the playlist saves from there, and would not notice that nothing was saved.
void SessionFrame::OnKeyInPanel(wxKeyEvent& event)
{
    const int command = FindShortcut(event);
    if (command == Command_SaveSession || command == Command_SaveSessionAs)
        OnKeyDown(event);
    else
        event.Skip();
}

// -- What this user may do ----------------------------------------------------------------------------------

bool SessionFrame::MayControl() const
{
    return ::MayControl(*GetSessionState());
}

bool SessionFrame::MayDraw() const
{
    return ::MayDraw(*GetSessionState());
}

bool SessionFrame::MayDrawNow() const
{
    return ::MayDrawNow(*GetSessionController());
}

bool SessionFrame::MayExport() const
{
    return !IsMediaOpen() ||
           std::ranges::any_of(GetShownFrames(*GetSessionController()), [this](const FrameIdentifier& shown) {
               return ::MayExport(*GetSessionState(), shown.movieIndex);
           });
}

bool SessionFrame::CanPlay() const
{
    return MayControl() && GetSessionController()->CanPlay();
}

bool SessionFrame::IsLive() const
{
    return GetSessionState()->IsRoomOpen();
}

bool SessionFrame::HasCurrentMovie() const
{
    const std::shared_ptr<SessionState> state = GetSessionState();
    return state->playList.IsMovieIndexValid(state->currentMovieIndex);
}

bool SessionFrame::IsWorking() const
{
    return mediaWork->IsRunning();
}

bool SessionFrame::IsPaused() const
{
    return IsMediaOpen() && HasCurrentMovie() && GetPlaybackSpeed() == 0;
}

// -- What is shown ------------------------------------------------------------------------------------------

void SessionFrame::FocusPicture()
{
    if (movieWindow->IsShown())
        return movieWindow->SetFocus();
    backgroundPanel->SetCanFocus(true); // a panel with children refuses it, also when they are hidden
    backgroundPanel->SetFocusIgnoringChildren();
}

MovieIndex SessionFrame::GetCurrentMovieIndex() const
{
    return GetSessionController()->GetMedia().GetMovieUnderFrame();
}

int SessionFrame::GetCurrentMovieFrame() const
{
    return GetShownFrames(*GetSessionController()).front().frame;
}

MovieIndex SessionFrame::GetDisplayedMovieIndex() const
{
    return GetFrameLookedAt(*GetSessionController()).movieIndex;
}

void SessionFrame::UpdateTimeline()
{
    transportBar->UpdateTimeline();
}

void SessionFrame::UpdateTitle()
{
    // While a log-in is tried there is no room yet.
    SetTitle(!GetSessionState()->HasKeyForGuests() || IsOfflineRoom(SessionAddress())
                 ? Translated("Quorvane Offline")
                 : Translated("Session Key: ") + ToWx(StringToUpper(SessionKey())));
}

void SessionFrame::ApplyDrawingColour()
{
    transportBar->UpdateDrawingColour();
    RedrawMovie();
    const std::shared_ptr<SessionController> controller = GetSessionController();
    SessionState& state = *controller->GetState();
    SessionParticipant& self = state.participants[state.ownUserId.Copy()];
    self.drawingColour = Preferences::GetInstance()->LineColour;
    controller->GetOperations().SetUserInfo(self.displayName, self.drawingColour);
}

void SessionFrame::UpdateToolIcon()
{
    transportBar->UpdateToolIcon();
    RedrawMovie();
}

void SessionFrame::SetBrushCursorVisible(bool visible)
{
    GetSessionState()->view->brushCursorShown = visible;
    RedrawMovie();
}

/// The rows below the picture, unless the picture has controls of its own and the user prefers those.
void SessionFrame::ApplyLayout()
{
    const bool fullScreen = GetSessionState()->view->fullScreen;
    const bool isClassic = Preferences::GetInstance()->UseClassicInterface;
    transportBar->Show(!fullScreen && isClassic);
    statusBar->Show(!fullScreen);
    if (!fullScreen)
        sidePanel->Hide();
    if (IsFullScreen() != fullScreen)
        ShowFullScreen(fullScreen, wxFULLSCREEN_ALL);
    if (!fullScreen) // the toolkit leaves it hidden when the window manager has ended the full screen
        GetMenuBar()->Show();
    Layout();
    FocusPicture();
}

void SessionFrame::ToggleSidePanel()
{
    sidePanel->Show(!sidePanel->IsShown());
    sidePanel->RequestRefresh();
    Layout();
}

void SessionFrame::RequestMovieReload()
{
    timers->RequestMovieReload();
}

/// The item is shown from its disk if that is back, or from another copy, or it is missing. It opens where
/// the others are by now.
void SessionFrame::OnDiskFailed()
{
    movieWindow->StopMedia();
    OpenAwaitedMovie(*GetSessionController());
}

/// Whoever has a copy of the former ones is told so.
void SessionFrame::OnFramesReplaced()
{
    GetSessionController()->GetLocator().GetRenderings().TakeShown();
}

void SessionFrame::ShowPicture()
{
    const bool showsMedia = HasCurrentMovie() && IsMediaOpen();
    if (!showsMedia)
        ShowBackgroundTexts();
    if (movieWindow->IsShown() == showsMedia)
        return;
    if (movieWindow->HasCapture()) // hidden, it would lose the mouse, and a drawing its end
        return RequestUserInterfaceUpdate();
    const bool hadFocus = !FindFocus() || FindFocus() == movieWindow || FindFocus() == backgroundPanel;
    movieWindow->Show(showsMedia);
    backgroundPanel->Layout();
    if (!IsActive())
        KeepFocusForLater();
    else if (hadFocus)
        FocusPicture();
}

/// The user works in another window, and somebody else has changed the item. The toolkit's way to set the
/// focus would bring this window to the front and take the keys that are typed there.
void SessionFrame::KeepFocusForLater()
{
    if (gtk_window_get_focus(GTK_WINDOW(m_widget)))
        return;
    backgroundPanel->SetCanFocus(true);
    gtk_widget_grab_focus(movieWindow->IsShown() ? movieWindow->m_wxwindow : backgroundPanel->m_wxwindow);
}

// -- Events of the window -----------------------------------------------------------------------------------

void SessionFrame::OnClose(wxCloseEvent& event)
{
    if (ConfirmLeaveSession())
        EndSession();
    else if (event.CanVeto())
        event.Veto();
}

/// An interlaced picture depends on the line of the screen where it begins.
void SessionFrame::OnMove(wxMoveEvent& event)
{
    event.Skip();
    if (GetSessionState()->view->stereoEnabled)
        RedrawMovie();
}
