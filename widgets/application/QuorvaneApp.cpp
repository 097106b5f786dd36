#include "widgets/application/QuorvaneApp.h"

#include "common/application/ApplicationInterface.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/CurlHandle.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/Worker.h"
#include "common/operations/SessionServices.h"
#include "common/operations/StatusTextOperations.h"
#include "common/scripts/ScriptProcess.h"
#include "common/session/SessionState.h"
#include "common/transfer/FileTransferAccount.h"
#include "common/transfer/TransferKinds.h"
#include "widgets/application/AttachWindows.h"
#include "widgets/application/CrashReports.h"
#include "widgets/application/EndByDesktop.h"
#include "widgets/application/ResponseWatch.h"
#include "widgets/application/TransferWindows.h"
#include "widgets/boxes/LicenseAgreementDialog.h"
#include "widgets/boxes/NewVersionDialog.h"
#include "widgets/boxes/PaintingDiskWaiter.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/boxes/UpToDateDialog.h"
#include "widgets/controls/MainLoopQueue.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/ThemeChanges.h"
#include "widgets/login/OfflineLoginDialog.h"
#include "widgets/media/FirstFrameAhead.h"
#include "widgets/preferences/PreferencesDialog.h"
#include "widgets/session/AutoSave.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/WidgetsSessionState.h"

#include <gdk/gdkx.h>
#include <gtk/gtk.h>
#include <tinyxml.h>
#include <wx/clipbrd.h>
#include <wx/evtloop.h>
#include <wx/image.h>
#include <wx/modalhook.h>

#include <unistd.h>

namespace
{

ModalBusyBox::Actions GetBusyBoxActions()
{
    ModalBusyBox::Actions actions;
    actions.disconnect = [] { App().session.Disconnect(); };
    actions.goOffline = [] { App().session.GoOffline(); };
    actions.quit = [] { App().session.Quit(); };
    actions.isQuitting = [] { return App().session.IsQuitting(); };
    actions.isCommandLineActive = [] { return App().session.IsCommandLineActive(); };
    actions.getWindowInUse = []() -> wxWindow* {
        SessionFrame* const frame = SessionFrame::instance;
        return frame && frame->IsShown() ? GetWindowInUse(*frame) : nullptr;
    };
    return actions;
}

/// Whoever clicks a link looks at another program. What it leads to, or the box that it has to wait for, must
/// be seen.
void ComeToFront()
{
    wxTopLevelWindow* front = SessionFrame::instance;
    for (wxWindow* const window : wxTopLevelWindows)
        if (auto* const dialog = dynamic_cast<wxDialog*>(window); dialog && dialog->IsModal())
            front = dialog;
    GdkWindow* const window = front ? gtk_widget_get_window(front->GetHandle()) : nullptr;
    if (!window || !GDK_IS_X11_WINDOW(window))
        return;
    // Window managers keep a window in the background that was not used just now, and the next box with it.
    const guint32 now = gdk_x11_get_server_time(window);
    gdk_x11_window_set_user_time(window, now);
    gtk_window_present_with_time(GTK_WINDOW(front->GetHandle()), now);
}

/// Counts the dialogs that wait for the user. A link could lead to another session, where the answer to an
/// old question would do harm; only the start dialog asks nothing about the open one.
class OpenDialogs : public wxModalDialogHook
{
public:
    static OpenDialogs& Get()
    {
        static auto& dialogs = *new OpenDialogs;
        return dialogs;
    }

    int count = 0;

private:
    int Enter(wxDialog* dialog) override
    {
        count += !dynamic_cast<OfflineLoginDialog*>(dialog);
        return wxID_NONE;
    }
    void Exit(wxDialog* dialog) override
    {
        count -= !dynamic_cast<OfflineLoginDialog*>(dialog);
        App().session.OpenWaitingUris();
    }
};

void RefreshListsOfItems()
{
    if (SessionFrame::instance)
        SessionFrame::instance->OnSessionChange(SessionChange::Playlist);
}

void TellOfUnsavedSettings()
{
    if (SessionFrame::instance)
        SessionFrame::instance->GetSessionController()->GetStatusText().SetStatusText(
            "Your settings could not be saved.", {128, 0, 0});
}

/// Without destructors: threads that still run must not meet objects that are gone.
[[noreturn]] void EndProcess(int exitCode)
{
    ReleaseRunningScripts();
    std::fflush(stdout); // not all streams: a thread that waits for a silent disk keeps its own locked
    static Worker& tidying = *new Worker;
    tidying.Start([](const std::atomic<bool>&) { DeleteTempDirectory(); }); // else the next start does it
    tidying.JoinWithin(App().session.GetTimeToEnd());
    _exit(exitCode);
}

std::function<bool()> PrepareLastCopy()
{
    if (!SessionFrame::instance)
        return [] { return true; };
    return SessionFrame::instance->GetAutoSave().PrepareCopy();
}

/// Nobody can be asked any more, so the copy lies where automatic saving puts its own.
void SaveUnsavedWork()
{
    if (SessionFrame::instance && !SessionFrame::instance->GetSessionState()->IsSaved())
        PrepareLastCopy()();
}

/// For the exception that is being handled.
void ReportFailedStart()
{
    LogException("Start");
    QuorvaneMessageBox("An unexpected error has occurred. The log tells more.",
                       "Quorvane could not start as it was asked to.");
}

} // namespace

QuorvaneApp::QuorvaneApp(CommandLine commandLine)
    : commandLine(std::move(commandLine)), busyBox(GetBusyBoxActions()),
      mediaProbe([] { return App().session.GetSessionState()->encryptionKeys.Copy(); }, RefreshListsOfItems)
{
}

bool QuorvaneApp::OnInit()
{
    SetVendorName(L"Quorvane");
    SetAppName(L"Quorvane");
    SetExitOnFrameDelete(false);
    wxInitAllImageHandlers();
    TiXmlBase::SetCondenseWhiteSpace(false); // blanks in messages count
    App().application = this;
    StartGuiQueueOnMainLoop();
    SetDiskWaiter(PaintWhileReading);
    SetReadingWayOut({[] { return std::string(App().preferences->AutoSaveFolder); }, PrepareLastCopy,
                      [] {
                          App().session.Quit(); // the room stays open for the others
                          EndProcess(0);
                      }});
    SaveWhenEndedByDesktop([] {
        SaveUnsavedWork();
        if (!App().session.IsQuitting())            // else another thread is deleting them
            App().temporaryDownloads.DeleteFiles(); // perhaps nobody starts the program here again
    });
    OpenDialogs::Get().Register();
    WatchResponse();
    FollowThemeChanges();
    try {
        LoadPreferences();
        if (!AcceptLicense())
            return false;
    } catch (...) {
        ReportFailedStart();
        return false;
    }
    // An end that is asked for before the main loop runs would be lost.
    CallAfter([this] {
        try {
            Start();
        } catch (...) {
            OnStartFailed();
        }
    });
    return true;
}

void QuorvaneApp::LoadPreferences()
{
    Preferences& preferences = App().preferences;
    preferencesStore.writeFailed = TellOfUnsavedSettings;
    preferences.Load(preferencesStore);
    const std::string caFile = preferences->ServiceCaFile;
    CurlHandle::SetCaFile(GetCaCertificatePath(caFile));
    App().temporaryDownloads.Open(GetUserDataFolder());
}

bool QuorvaneApp::AcceptLicense()
{
    Preferences& preferences = App().preferences;
    if (std::string(preferences->AcceptedLicenseVersion) == QUORVANE_VERSION)
        return true;
    if (LicenseAgreementDialog(LicenseAgreementDialog::Program).ShowModal() != wxID_OK)
        return false;
    preferences.Set(&ApplicationPreferences::AcceptedLicenseVersion, QUORVANE_VERSION);
    return true;
}

void QuorvaneApp::Start()
{
    ApplicationInterface& app = App();
    app.uriListener.Start([](const std::string& uri) {
        ComeToFront();
        App().session.OpenUri(uri);
    });
    if (!commandLine.uri.empty())
        app.session.OpenUri(commandLine.uri);
    commandLine.ApplyTo(app.preferences);
    if (!commandLine.add.empty())
        DecodeFirstFrameAhead(commandLine.add.front());
    app.preferences.Save();
    app.reports.CheckForUpdates(false);
    OfferCrashReports(GetCrashFolder());
    TellOfUnsavedWork();
    if (app.session.IsQuitting())
        return;
    SessionServices services{app.send, mediaProbe, app.temporaryDownloads};
    transferHost.emplace(GetTransferWindows());
    services.makeReceiveStream = MakeReceiveDataStream;
    services.makeSendStream = MakeSendDataStream;
    services.createWindow = [](const std::shared_ptr<SessionController>& controller) {
        ISessionView* const window = CreateSessionFrame(controller);
        AttachWindows(*SessionFrame::instance);
        return window;
    };
    app.session.Start(std::move(services));
    app.session.Apply(commandLine);
}

/// With a window the user can go on, and save what is in it.
void QuorvaneApp::OnStartFailed()
{
    ReportFailedStart();
    if (SessionFrame::instance && SessionFrame::instance->IsShown())
        return;
    exitCode = 1;
    App().session.Quit();
}

int QuorvaneApp::OnRun()
{
    if (const int result = wxApp::OnRun(); result != 0)
        exitCode = result;
    return exitCode;
}

int QuorvaneApp::OnExit()
{
    wxTheClipboard->Flush(); // a copied text outlives the program
    EndProcess(exitCode);
}

void QuorvaneApp::Exit()
{
    // The latest first: each runs inside the one before.
    std::vector<wxWindow*> windows(wxTopLevelWindows.begin(), wxTopLevelWindows.end());
    for (auto window = windows.rbegin(); window != windows.rend(); ++window) {
        auto* dialog = dynamic_cast<wxDialog*>(*window);
        if (dialog && dialog->IsModal())
            dialog->EndModal(wxID_CANCEL);
        else
            (*window)->Hide();
    }
    gdk_display_flush(gdk_display_get_default());
    GetMainLoop()->ScheduleExit();
}

bool QuorvaneApp::OnExceptionInMainLoop()
{
    try {
        throw;
    } catch (...) {
        LogException("Main loop");
    }
    return true; // the operation is left, the program goes on
}

void QuorvaneApp::OnAssertFailure(const wxChar* file, int line, const wxChar* function,
                                  const wxChar* condition, const wxChar* message)
{
    LogLine(FromWx(wxString::Format(L"toolkit: %s:%d %s: %s %s", file, line, function, condition,
                                    message ? message : L"")));
}

void QuorvaneApp::ShowMessage(const std::string& message, const std::string& header)
{
    QuorvaneMessageBox(message, header);
}

int QuorvaneApp::Ask(const std::string& message, const std::string& header, const char* first,
                     const char* second, const char* third)
{
    return QuorvaneQuestionBox(message, header, nullptr, first, second, third).answer;
}

bool QuorvaneApp::IsAsking() const
{
    return OpenDialogs::Get().count > 0;
}

void QuorvaneApp::ShowUpToDateDialog(const std::string& versions)
{
    UpToDateDialog(wxGetActiveWindow(), versions).ShowModal();
}

void QuorvaneApp::ShowNewVersionDialog(const std::string& latest)
{
    ::ShowNewVersionDialog(wxGetActiveWindow(), latest);
}
