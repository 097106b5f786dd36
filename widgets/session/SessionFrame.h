#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/foundations/Timing.h"
#include "common/operations/IMoviePlayer.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionControllerContainer.h"
#include "widgets/movie/IMovieWindowOwner.h"
#include "widgets/session/ISessionPanel.h"
#include "widgets/session/SessionCommand.h"

#include <wx/frame.h>

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class AutoSave;
class HeldKey;
class LoginLoop;
class MediaWork;
class MovieBackgroundPanel;
class MoviePlayer;
class MovieWindowDisplay;
class PictureCache;
class SessionMenuBar;
class SessionTimers;
class SidePanel;
class StatusBar;
class TransportBar;
class View360Question;
class WidgetsSessionState;
struct MovieListEntry;

/// The window of the open session: the picture, the transport bar below it, the menus, and the windows beside
/// it, which plug themselves in. There is one from the start of the program to its end. GUI thread.
///
/// What a user can do is a command (SessionCommand.h): a source file for each subject attaches its own. What
/// changes in the session comes through ISessionView::OnSessionChange; the window hands it on to the panels.
class SessionFrame : public wxFrame,
                     public ISessionView,
                     public SessionControllerContainer,
                     private IMovieWindowOwner
{
public:
    explicit SessionFrame(const std::shared_ptr<SessionController>& controller); ///< hidden
    ~SessionFrame() override;

    static inline SessionFrame* instance = nullptr; ///< null while there is none

    // -- For whoever adds something: once, at start-up ---------------------------------------------------

    /// A command is attached once: a second one is logged as a fault and left out.
    void Attach(int commandId, SessionCommand command);
    /// A window that shows a part of the session, at any time. One that is destroyed leaves by itself. The
    /// keys that save the session work there too.
    void Attach(ISessionPanel& panel);
    void Detach(ISessionPanel& panel);

    struct MenuItem {
        std::string label; ///< translated; "&" stands for itself
        std::function<void()> run;
        CommandState state;
        std::string submenu; ///< the submenu that it goes into; empty: none
    };
    /// A submenu (Command_…Menu) that is filled anew each time it opens. Without items it is disabled.
    /// A menu of the bar gets the items after its own.
    void AttachMenu(int submenuId, std::function<std::vector<MenuItem>()> getItems);
    bool IsAttached(int commandOrMenuId) const;

    // -- Commands ----------------------------------------------------------------------------------------

    /// Disabled when nobody has attached it.
    CommandState StateOf(CommandId command) const override;
    void RunCommand(CommandId command) override; ///< nothing happens when it is disabled

    /// While a text is typed somewhere, bare letters and the keys of playback are no shortcuts. To be called
    /// in pairs.
    void DisableKeyShortcuts() { ++typing; }
    void EnableKeyShortcuts() { --typing; }

    // -- What this user may do now, for the states of commands (see Rights.h) ------------------------------

    bool MayControl() const; ///< in step, and not a guest while guests are locked out
    bool MayDraw() const;
    bool MayDrawNow() const; ///< MayDraw, except while the film plays without its drawings
    bool MayExport() const;  ///< something of what is shown, where the owner withholds encrypted media
    bool CanPlay() const;    ///< there is something to play, and the user may
    bool IsLive() const;     ///< the session has not been closed
    bool HasCurrentMovie() const;
    bool IsPaused() const;  ///< media of a valid item is open and not playing
    bool IsWorking() const; ///< media is being added or located

    // -- What is shown -------------------------------------------------------------------------------------

    MovieWindowDisplay& GetMovieWindow() const { return *movieWindow; }
    void FocusPicture(); ///< the keys go to the session again
    PictureCache& GetThumbnails() const { return *thumbnails; }
    AutoSave& GetAutoSave() const { return *autoSave; }
    MediaWork& GetMediaWork() const { return *mediaWork; } ///< adding, locating and removing media
    /// The item under the current frame and the frame in it; of a sequence its member.
    MovieIndex GetCurrentMovieIndex() const;
    int GetCurrentMovieFrame() const;
    MovieIndex GetDisplayedMovieIndex() const; ///< likewise; of two compared items, the active one

    void UpdateUserInterface() { OnSessionChange(SessionChange::Everything); }
    void RequestUserInterfaceUpdate(); ///< soon, and at most once a second
    void RedrawMovie();                ///< while paused: a playing film redraws itself
    void UpdateTimeline();
    void UpdateTitle();
    void ApplyDrawingColour();   ///< the preference LineColour: on its button, and told to the others
    void UpdateToolIcon();       ///< SessionState::drawingTool
    void UpdateNoteThumbnails(); ///< at once; after a change of its drawings, that happens by itself
    /// Before the user goes on: the notes' pictures get what has changed on the frame, such as its colours.
    void FinishNoteThumbnails();
    void SetBrushCursorVisible(bool visible);
    void ApplyLayout(); ///< full screen, side panel or transport bar have come or gone
    void ToggleSidePanel();
    void TogglePlaylistView();
    void ToggleFullScreen();
    void CycleTimeDisplay();
    void ApplyVolume();                 ///< the preference
    void RequestMovieReload() override; ///< shortly: the colours or the shaders have changed
    void OnDiskFailed() override;
    void OnFramesReplaced() override;

    // -- The session ---------------------------------------------------------------------------------------

    bool ConfirmLeaveSession();       ///< before the program ends: false when the user stays
    bool AskToSaveSession();          ///< false when they stay, or the session could not be saved
    bool AskToReplaceSession();       ///< by another one that is joined; false when they stay
    bool ConfirmCloseSession();       ///< closing ends it for everybody
    void EndSession();                ///< the window closes: the session is left and the program ends
    void ForgetLoginAnswers();        ///< what the start dialog was filled in with
    void OfferToReturn();             ///< before the session is left: it may go on without this user
    void StartEncryptedMediaExpiry(); ///< in half an hour the encrypted media is withdrawn
    void ApplyPreferences();          ///< those for timers and for the layout

    // -- ISessionView --------------------------------------------------------------------------------------

    void OnSessionChange(SessionChange change) override; ///< also for what a window has changed
    void OnFrameChanged(MovieIndex movie, int frame, bool refreshNotes) override;
    void OnMovieRemoved(MovieIndex movie) override;
    int GetCurrentFrame() const override;
    int GetFrameCount() const override;
    bool IsMediaOpen() const override;
    std::string DescribeTrouble() const override;
    bool HasSecondaryMedia() const override;
    float GetPlaybackSpeed() const override;
    bool IsLooping() const override;
    void SetLooping(bool looping) override;
    void FinaliseSessionSetup(const std::string& roomAddress) override;
    void OnReviewClosed() override;
    void OnSessionTerminated() override;
    void RunLoginDialog(const std::string& userName) override;
    void EndLoginDialog(LoginEnd reason) override;
    void ShowSessionWindow() override;
    void HideSessionWindow() override;
    bool IsWindowShown() const override;
    ISessionPrompts& Prompts() override;
    void AddMovies(const std::vector<std::string>& paths, const std::string& group) override;
    void FinishAddingMovies() override;
    bool OpenSessionFile(const std::string& path) override;
    IMoviePlayer& Player() override;
    IBusyBox& BusyBox() override;
    void SetStatusMessage(const std::string& text, int red, int green, int blue) override;
    void StartLocateMoviesThread(const std::string& folder, bool showResult) override;
    void OnEncryptedMediaWithdrawn() override;

private:
    // -- IMovieWindowOwner
    void OnFrameShown() override;
    void OnMediaOpened() override;
    void OnViewChanged() override;
    void OnPlaybackEnded(int frame) override;
    void ShowMessage(const std::string& message, const std::string& header) override;

    void CreateControls();
    void ShowChange(SessionChange change);
    void ShowEverything();
    void ApplyPlayRange();
    void ShowBackgroundTexts();
    void RestoreWindowSize();
    void OnKeyDown(wxKeyEvent& event);
    void OnKeyInPanel(wxKeyEvent& event);
    void OnClose(wxCloseEvent& event);
    void OnMove(wxMoveEvent& event);
    void ForEachPanel(const std::function<void(ISessionPanel&)>& act);
    void ShowPicture();
    void KeepFocusForLater();

    std::map<int, SessionCommand> commands;
    std::vector<std::weak_ptr<ISessionPanel*>> panels;
    std::unique_ptr<PictureCache> thumbnails;
    std::unique_ptr<WidgetsSessionState> widgetsSessionState;
    std::unique_ptr<MoviePlayer> player;
    std::unique_ptr<MediaWork> mediaWork;
    std::unique_ptr<SessionTimers> timers;
    std::unique_ptr<AutoSave> autoSave;
    std::unique_ptr<LoginLoop> loginLoop;
    std::unique_ptr<HeldKey> heldKey;
    Stopwatch sinceItem; ///< since a key has led to another item
    std::unique_ptr<View360Question> view360Question;

    // Owned by the toolkit
    SessionMenuBar* menuBar = nullptr;
    MovieBackgroundPanel* backgroundPanel = nullptr;
    MovieWindowDisplay* movieWindow = nullptr;
    SidePanel* sidePanel = nullptr;
    TransportBar* transportBar = nullptr;
    StatusBar* statusBar = nullptr;

    int typing = 0;                  ///< texts that are being typed
    std::shared_ptr<void> downloads; ///< to the signal of their progress; last, so that it is destroyed first
};

/// For SessionServices::createWindow.
ISessionView* CreateSessionFrame(const std::shared_ptr<SessionController>& controller);
