#include "common/application/SessionLife.h"

#include "common/application/ApplicationInterface.h"
#include "common/application/CommandLine.h"
#include "common/application/HandleUri.h"
#include "common/application/IApplication.h"
#include "common/application/SessionManagerController.h"
#include "common/connection/GuestAuthenticationManager.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/CrashStack.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/IBusyBox.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Text.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/protocol/OfflineRoom.h"
#include "common/protocol/QuorvaneClientCommunication.h"
#include "common/session/SessionState.h"
#include "common/transfer/ITransferHost.h"

#include <algorithm>
#include <unistd.h>

namespace
{

constexpr char offlineUser[] = "offline";
constexpr std::chrono::seconds endLimit(8); ///< for everything that the end of the program waits for

IBusyBox& BusyBox()
{
    return App().application->BusyBox();
}

} // namespace

SessionLife::SessionLife(QuorvaneClientCommunication& communication) : communication(communication) {}

SessionLife::~SessionLife() = default;

// -- Questions ----------------------------------------------------------------------------------------------

std::shared_ptr<SessionState> SessionLife::GetSessionState() const
{
    return controller ? controller->GetState() : nullptr;
}

bool SessionLife::IsOffline() const
{
    return !controller || controller->GetState()->IsOffline();
}

bool SessionLife::IsGuest() const
{
    return controller && controller->GetState()->IsGuest();
}

bool SessionLife::IsConnected() const
{
    return communication.IsConnected();
}

int SessionLife::GetSeatLimit() const
{
    return communication.AccountLimit();
}

bool SessionLife::AreSessionsListed() const
{
    return !communication.MiddleFlag();
}

// -- The beginning ------------------------------------------------------------------------------------------

void SessionLife::Start(SessionServices services)
{
    controller = SessionController::Create(NewOfflineRoom(), std::move(services));
    ConnectSignals();
    ConfigureConnection();
    GoOffline();
    controller->FinaliseSessionSetup(controller->GetSessionAddress());
    controller->CreateSessionWindow();
}

void SessionLife::Apply(const CommandLine& commandLine)
{
    if (!commandLine.open.empty())
        filesToOpen = {commandLine.open};
    filesToAdd = commandLine.add;
    // Whoever double-clicks on a file has chosen what the start dialog asks for.
    const bool isOpened = !commandLine.HasLogin() && OpenNamedFiles();
    if (isOpened && commandLine.isFileAlone)
        return;

    commandLineActive = true;
    if (!commandLine.join.empty())
        JoinByTypedKey(commandLine.join);
    else if (commandLine.HasLogin())
        LogIn(commandLine.username, commandLine.password);
    commandLineActive = false;

    if (!IsConnected() && !IsQuitting())
        controller->GetView().RunLoginDialog(commandLine.username);
    if (!IsConnected() && !IsQuitting())
        OpenNamedFiles();
}

/// Once: into the session that the user has come to.
bool SessionLife::OpenNamedFiles()
{
    bool isOpened = false;
    if ((!filesToOpen.empty() || !filesToAdd.empty()) && !CheckMayAddMedia(*controller))
        filesToOpen = filesToAdd = {};
    for (const std::string& path : std::exchange(filesToOpen, {}))
        isOpened = controller->OpenSessionFile(path);
    if (const std::vector<std::string> paths = std::exchange(filesToAdd, {}); !paths.empty()) {
        controller->GetOperations().AddOpenedItems(); // its items come first
        controller->AddMovies(paths);
        isOpened = true;
    }
    return isOpened;
}

void SessionLife::OpenUri(const std::string& uri)
{
    App().uris.Add(uri);
    OpenWaitingUris();
}

/// From the main loop, one at a time: each may lead to another session.
void SessionLife::OpenWaitingUris()
{
    RunLater([this] {
        if (!controller || !controller->GetState()->IsSessionActive())
            return; // called again when it is
        if (isHandlingUri || App().application->IsAsking())
            return; // called again when the box has closed: its answer is meant for this session
        const std::optional<std::string> uri = App().uris.TakeOldest();
        if (!uri)
            return;
        {
            isHandlingUri = true;
            const std::shared_ptr<void> ended(nullptr, [this](void*) { isHandlingUri = false; });
            HandleUri(*uri);
        }
        ShowPendingFailure();
        OpenWaitingUris();
    });
}

// -- Getting in ---------------------------------------------------------------------------------------------

/// Whatever connects next does it as the user has set it.
void SessionLife::ConfigureConnection()
{
    const ApplicationPreferences preferences = App().preferences.Copy();
    const UserPassword proxyLogin = App().credentials.GetProxyCredentials();
    ConnectionSettings settings;
    servers.usingDefaultServers = preferences.UsingDefaultServers;
    servers.accountLogin = login == Login::Account;
    servers.primaryAlternateServer = preferences.PrimaryAlternateServer;
    servers.secondaryAlternateServer = preferences.SecondayAlternateServer;
    servers.defaultServers[0] = preferences.ServiceLoginServer1;
    servers.defaultServers[1] = preferences.ServiceLoginServer2;
    settings.servers = servers;
    settings.serviceDomain = preferences.ServiceDomain;
    settings.relay = preferences.ServiceRelay;
    settings.useTls = preferences.UseTLS;
    settings.checkDomainCertificate = preferences.CheckDomainCertificate;
    settings.caFile = GetCaCertificatePath(preferences.ServiceCaFile);
    settings.useProxy = preferences.UseProxy;
    settings.localProxy = {preferences.LocalProxy, preferences.LocalProxyPort, proxyLogin.user,
                           proxyLogin.password};
    settings.preferredMethod = preferences.PreferredConnectionMethod;
    communication.SetSettings(settings);
    GuestAuthenticationManager::GetInstance().SetService(preferences.ServiceWebUrl,
                                                         App().preferences.GetProxySettings());
}

void SessionLife::TestConnection(std::function<void(bool)> done, std::function<void()> proxyChanged)
{
    static JobQueue& queue = *new JobQueue(1);
    if (!IsConnected())
        ConfigureConnection();
    resumeTest = [=, this](bool again) {
        proxyChanged();
        if (again)
            TestConnection(done, proxyChanged);
    };
    // `done` may refer to a window, so the worker only hands it on and neither copies nor destroys it.
    queue.Add([this, tell = std::make_shared<std::function<void(bool)>>(std::move(done))]() mutable {
        RunLater([this, tell = std::move(tell), passed = communication.TestConnectivity()] {
            resumeTest = nullptr;
            (*tell)(passed);
        });
    });
}

bool SessionLife::LogIn(const std::string& user, const std::string& password)
{
    if (IsConnected())
        return true;
    App().preferences.Set(&ApplicationPreferences::LastLogon, user);
    return Connect(Login::Account, {user, password});
}

bool SessionLife::JoinAsGuest(const std::string& key)
{
    if (IsConnected())
        return true;
    keyToJoin = StringToLower(TrimWhiteSpace(key));
    return Connect(Login::Guest, {"guest", "guest"});
}

bool SessionLife::JoinByTypedKey(const std::string& key)
{
    const std::string roomKey = FindRoomKey(key);
    return !roomKey.empty() && !IsQuitting() && JoinAsGuest(roomKey);
}

std::string SessionLife::FindRoomKey(const std::string& key)
{
    return CheckSessionKey(key) ? App().application->RunGuestAuthentication(key) : key;
}

bool SessionLife::Connect(Login kind, const UserPassword& newAccount)
{
    SessionState& state = *controller->GetState();
    controller->GetView().EndLoginDialog(ISessionView::LoginEnd::Connecting);
    // What is begun off line goes to the server as a whole, and never into somebody else's session.
    controller->GetView().FinishAddingMovies();
    if (IsConnected() || IsQuitting()) // the user has gone on meanwhile
        return IsConnected();
    controller->GetOperations().AddOpenedItems(); // films that are still compared join the new room later
    BusyBox().ClearPendingFailure();
    // Whoever comes back into a session whose line was lost is told anew who is there.
    std::erase_if(state.participants, [](const auto& entry) { return entry.first != offlineUser; });
    account = newAccount;
    do {
        retry = false;
        servers.usePrimary = true;
        login = kind;
        state.phase = SessionPhase::Entering;
        state.isOwner = kind == Login::Account;
        ConfigureConnection();
        communication.Login(account.user, account.password, "Quorvane " + GetClientId());
        BusyBox().Show(IBusyBox::GoOffline, GetConnectingText());
        login = Login::None;
        const std::string typed = GuestAuthenticationManager::GetInstance().GetCheckedSessionKey();
        if (retry && kind == Login::Guest && !IsQuitting() &&
            StringToLower(TrimWhiteSpace(typed)) == keyToJoin) {
            // Without its log-in the proxy has kept the service from saying what kind of key this is.
            keyToJoin = StringToLower(TrimWhiteSpace(FindRoomKey(typed)));
            retry = !keyToJoin.empty();
        }
    } while (retry && !IsQuitting());
    // Of a connection that has ended just after the log-in, the user is still to be told.
    if (!IsConnected() && loggedInAs == Login::None && !IsQuitting()) {
        GoOffline();
        // The window may have been refreshed during the attempt.
        controller->GetView().OnSessionChange(SessionChange::Everything);
    }
    return IsConnected();
}

std::string SessionLife::GetConnectingText() const
{
    if (servers.usingDefaultServers || !servers.accountLogin)
        return "Connecting...";
    return "Connecting to '" + servers.GetDefaultLoginServerHost() + "'";
}

/// In a thread of its own, which waits for the run before it.
void SessionLife::StartLoginThread()
{
    ++unfinishedRuns;
    std::promise<void> ended;
    loginEnded = ended.get_future();
    loginThread = std::thread([this, previous = std::move(loginThread), ended = std::move(ended)]() mutable {
        if (previous.joinable())
            previous.join();
        const CrashStack reserve;
        communication.RunLoginThread();
        communication.RunAfterEvents([this] { --unfinishedRuns; });
        ended.set_value();
    });
}

bool SessionLife::CheckSessionKey(const std::string& key)
{
    struct Check {
        bool isWaiting = true, isManaged = false;
    };
    const auto check = std::make_shared<Check>();
    ConfigureConnection();
    GuestAuthenticationManager::GetInstance().CheckManagedSession(
        key, [check](const ManagedSessionAnswer& answer) {
            check->isManaged = answer.value == "true";
            if (check->isWaiting)
                BusyBox().Close();
        });
    BusyBox().Show(IBusyBox::GoOffline, "Checking session key...");
    check->isWaiting = false; // somebody else may have ended the box
    return check->isManaged;
}

void SessionLife::ShowPendingFailure()
{
    const IBusyBox::Failure failure = BusyBox().GetPendingFailure();
    BusyBox().ClearPendingFailure();
    if (!failure.message.empty() && !failure.header.empty())
        App().application->ShowMessage(failure.message, failure.header);
}

// -- Getting out --------------------------------------------------------------------------------------------

void SessionLife::Disconnect()
{
    loggedInAs = Login::None;
    login = Login::None;
    newKeyPending = false;
    newKey.clear();
    awaitedRoom.reset();
    if (manager) { // what it shows belongs to the connection
        manager->HideSessionManager();
        manager->ClearSessions();
    }
    communication.CloseConnection();
}

/// The rights of guests are each room's own.
void SessionLife::ResetRights()
{
    SessionState& state = *controller->GetState();
    state.guestsLocked = false;
    state.drawingLocked = false;
    state.exportingEncryptedMediaLocked = true;
}

/// Off line the user is the only participant, and has the files that are on this computer.
static void ForgetOtherCopies(OrderedMovieList& playList)
{
    const auto forget = [](MovieListEntry& item) {
        item.usersWhoHaveLocatedThis.clear();
        if (item.fullPathFileName.empty())
            return;
        item.usersWhoHaveLocatedThis.insert(offlineUser);
        if (!item.HasDifferingMedia())
            item.remoteInfo.totalFrames = std::max(item.remoteInfo.totalFrames, item.totalFrames);
    };
    for (const MovieIndex movie : playList.GetPlayList())
        playList.ChangeEntry(movie, forget, EntryChange::Incidental);
}

void SessionLife::GoOffline()
{
    SessionState& state = *controller->GetState();
    const bool wasInRoom = !IsOfflineRoom(controller->GetSessionAddress());
    if (wasInRoom) {
        state.participants.clear();
        ResetRights();
        controller->SetSessionAddress(NewOfflineRoom());
    }
    state.ownUserId.Set(offlineUser);
    ForgetOtherCopies(state.playList);
    state.AddParticipant(offlineUser);
    state.participants[offlineUser].displayName = std::string(App().preferences->DisplayName);
    state.participants[offlineUser].drawingColour = App().preferences->LineColour;
    controller->MakeLocal();
    if (wasInRoom)
        controller->FinaliseSessionSetup(controller->GetSessionAddress());
    OpenWaitingUris();
}

void SessionLife::LeaveRoom()
{
    controller->GetState()->ClearUndo();
    const std::string room = controller->GetSessionAddress();
    if (IsOfflineRoom(room))
        return;
    if (IsGuest())
        communication.LeaveSessionRoom(room);
    else
        communication.CloseSessionRoom(room);
}

void SessionLife::LeaveSession(bool withdrawEncrypted)
{
    if (withdrawEncrypted)
        controller->GetOperations().WithdrawEncryptedMedia();
    LeaveRoom();
    Disconnect();
    GoOffline();
    App().preferences.Save();
}

void SessionLife::ClearSession()
{
    if (IsOffline())
        RemoveContent();
}

/// All that belongs to a session ends here, also what is still on its way: the next one may be another
/// client's.
void SessionLife::RemoveContent()
{
    SessionState& state = *controller->GetState();
    controller->GetOperations().ForgetAwaitedItems();
    controller->GetTransfers().CancelDownloads();
    controller->GetOperations().RemoveMovies(state.playList.GetPlayList());
    controller->GetOperations().WithdrawEncryptedMedia();
    state.currentMovieIndex = MovieIndex_Invalid;
    state.pendingCurrentMovieName.clear();
    state.playList.Clear();
    state.ClearUndo();
    state.GetDisplayStore()->SetSessionMarker(FrameMarker());
    state.userData.clear();
    state.ForgetOrigin();
    App().unsavedWork.Set({});

    const ViewState defaults;
    const StereoEyes eyes = state.view->stereo.eyes;
    ChangeCompareMode(*controller, defaults.compareMode, defaults.compareOpacity);
    ChangeStereoSettings(*controller, {.eyes = eyes});
    state.view->ghosting = defaults.ghosting;
    state.view->stereoEnabled = defaults.stereoEnabled;
    Change360Settings(*controller, defaults.is360, defaults.fieldOfView360); // has the picture drawn anew
    state.MarkSaved();
}

void SessionLife::EndSession()
{
    controller->GetView().HideSessionWindow();
    controller->GetOperations().RememberOwnItems();
    App().unsavedWork.Set({}); // the user was asked to save it
    const bool isListed = !HasAccount() || manager->HasSession(controller->GetSessionAddress());
    const bool isThere = controller->GetState()->IsRoomOpen() && isListed;
    if (isThere || !IsGuest()) // else the end of the connection says all that there is to say
        LeaveRoom();
    Quit();
}

void SessionLife::Quit()
{
    if (quitting.exchange(true))
        return;
    ApplicationInterface& app = App();
    app.uriListener.Stop(); // from now on another copy of the program answers
    CancelAllTransfers();
    GuiQueue::Stop();
    communication.ClearCallback();
    communication.CloseConnection();
    app.application->Exit(); // first, so that nobody looks at a frozen window: the rest may take a moment
    app.preferences.Save();
    const std::chrono::milliseconds limit = GetTimeToEnd();
    const auto tidyUp = [this, &app, limit](const std::atomic<bool>&) { // the disk may be silent
        app.preferences.Flush();
        if (controller) // the start has not failed
            controller->GetLocator().GetSearch().filmsHere.Flush();
        JobQueue::StopAll(limit * 2 / 3); // first, so that no download makes a file afterwards
        app.temporaryDownloads.DeleteAll();
        // Of a folder that the user has chosen only an empty one goes.
        const std::string downloads = app.preferences->DefaultDownloadFolder;
        rmdir(downloads.c_str());
    };
    if (lastWork.Start(tidyUp))
        lastWork.JoinWithin(limit);
    else
        tidyUp(false);
    // The room has to hear that this client leaves it.
    if (loginThread.joinable()) {
        if (loginEnded.wait_for(GetTimeToEnd()) == std::future_status::ready)
            loginThread.join();
        else
            loginThread.detach();
    }
}

std::chrono::milliseconds SessionLife::GetTimeToEnd()
{
    using Clock = std::chrono::steady_clock;
    if (!latestEnd)
        latestEnd = Clock::now() + endLimit;
    const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(*latestEnd - Clock::now());
    return std::max(left / 2, std::chrono::milliseconds(0));
}

// -- For the session manager window -------------------------------------------------------------------------

bool SessionLife::EnterSession(const std::string& key)
{
    const std::string roomKey = manager->HasSession(key) ? key : FindRoomKey(key);
    if (!roomKey.empty())
        controller->GetView().FinishAddingMovies(); // they belong to the session before
    if (roomKey.empty() || !HasAccount())
        return false;
    keyToJoin = StringToLower(TrimWhiteSpace(roomKey));
    communication.RequestHostForSessionKey(keyToJoin);
    return true;
}

void SessionLife::CreateSession(const std::string& name, bool guestsLocked)
{
    awaitedRoom = {StringToLower(std::exchange(newKey, "") + "@" + newKeyHost), true, name, guestsLocked};
    communication.JoinSessionRoom(awaitedRoom->address, name.empty() ? "Untitled" : name, GetClientId());
}

void SessionLife::RequestNewSessionKey()
{
    newKey.clear();
    newKeyPending = true;
    communication.RequestNewSessionKey();
    manager->UpdateControls();
}
