#pragma once

#include "common/connection/LoginServerSelection.h"
#include "common/foundations/UserPassword.h"
#include "common/foundations/Worker.h"

#include <atomic>
#include <chrono>
#include <functional>
#include <future>
#include <memory>
#include <optional>
#include <string>
#include <thread>
#include <vector>

class QuorvaneClientCommunication;
class SessionController;
class SessionManagerController;
class SessionState;
struct CommandLine;
struct SessionServices;

/// The life of the program's one session: on this computer alone, in a room of the server, and back. There is
/// one session, one state and one window from Start to the end of the program; rooms are joined and left with
/// them. GUI thread, except for the questions.
class SessionLife
{
public:
    explicit SessionLife(QuorvaneClientCommunication& communication);
    ~SessionLife();

    // -- Questions, for any thread ----------------------------------------------------------------------

    std::shared_ptr<SessionController> GetSessionController() const { return controller; } ///< since Start
    std::shared_ptr<SessionState> GetSessionState() const;
    bool IsOffline() const; ///< there is no server session
    bool IsOnline() const { return !IsOffline(); }
    bool IsGuest() const;     ///< the user takes part in somebody else's session
    bool IsConnected() const; ///< the server is there, or is being reached
    bool IsLoggedIn() const { return IsConnected() && loggedInAs != Login::None; } ///< guests too
    bool IsQuitting() const { return quitting; }

    // -- The beginning ----------------------------------------------------------------------------------

    void Start(SessionServices services); ///< makes the session, off line, and its window
    /// Logs in as the program was told when it was started; when that fails, or without log-in options, it
    /// shows the start dialog. Then opens and adds what was named.
    void Apply(const CommandLine& commandLine);

    // -- Getting in -------------------------------------------------------------------------------------
    // Both show the busy box and return when the room is joined, or when that has failed. Then the session is
    // off line again, and the reason is the busy box's pending failure, or was shown. A proxy that wants a
    // log-in is asked about on the way. An open start dialog is ended.

    /// Logs in with an account and takes the open session, with all that is in it, into a room of its own.
    bool LogIn(const std::string& user, const std::string& password);
    /// Joins the session with that key, which replaces the open one. The key is that of the room: for what a
    /// user has typed see CheckSessionKey.
    bool JoinAsGuest(const std::string& key);

    /// The key as somebody typed it: maybe that of a managed session, whose log-in is then asked for first.
    bool JoinByTypedKey(const std::string& key);
    /// Asks the service, behind the busy box, whether guests have to log in (GuestAuthentication) before they
    /// get the key to join. False also when it does not answer: the server has the last word.
    bool CheckSessionKey(const std::string& key);
    const UserPassword& GetAccount() const { return account; } ///< of the last log-in
    /// Shows the busy box's pending failure, if there is one, and forgets it.
    void ShowPendingFailure();

    /// Tries in the background whether the server can be reached with the settings as they are, and tells
    /// `done`. When the proxy wants a log-in the user is asked, and may change its settings there:
    /// `proxyChanged` follows, and with a new log-in another test.
    void TestConnection(std::function<void(bool passed)> done, std::function<void()> proxyChanged);

    // -- Getting out ------------------------------------------------------------------------------------

    void GoOffline(); ///< the session, as it is, belongs to this computer; nothing is closed
    /// Leaves the room, or closes it for everybody when it is the user's own, and goes on off line with all
    /// that the session holds.
    void LeaveSession(bool withdrawEncrypted);
    void ClearSession(); ///< off line: everything is taken out
    void Disconnect();   ///< at the user's wish, so no message is shown
    /// The session window closes: leaves or closes the room and quits.
    void EndSession();
    /// Ends the program: work that was posted is dropped, the windows go, settings are written, temporary
    /// downloads deleted, threads stopped, and the main loop ends. Once for each run.
    void Quit();
    /// How long the next step of the program's end may wait for threads, disks or the server: half of what is
    /// left of a few seconds for all steps together, so that something remains for those after it. They begin
    /// with the first call. What has not ended by then ends with the process.
    std::chrono::milliseconds GetTimeToEnd();

    // -- For the session manager window, while connected ------------------------------------------------

    /// The key as somebody typed it. False when the log-in that its session wants was given up.
    bool EnterSession(const std::string& key);
    /// With what the open session holds. `guestsLocked`: guests can neither control nor draw.
    void CreateSession(const std::string& name, bool guestsLocked);
    void RequestNewSessionKey();
    bool HasNewSessionKey() const { return !newKey.empty(); }
    bool IsNewSessionKeyPending() const { return newKeyPending; }
    int GetSeatLimit() const; ///< of the account; 0: none
    /// The service tells of the account's sessions. It doesn't where one account may have several.
    bool AreSessionsListed() const;

    /// Does what the address says (HandleUri), as soon as the session is in step and no
    /// question to the user is open.
    void OpenUri(const std::string& uri);
    void OpenWaitingUris(); ///< looks again whether it can be done now

    // -- For others -------------------------------------------------------------------------------------

    void StartLoginThread();
    /// The program was started with log-in options and is logging in: failures are shown at once.
    bool IsCommandLineActive() const { return commandLineActive; }

private:
    enum class Login { None, Account, Guest }; ///< what is under way, from the log-in to the room

    bool OpenNamedFiles();                           ///< a session file was opened
    std::string FindRoomKey(const std::string& key); ///< empty when the log-in that it wants is given up
    bool Connect(Login kind, const UserPassword& newAccount);
    void ConfigureConnection();
    std::string GetConnectingText() const;
    void LeaveRoom();
    void ResetRights();
    void RemoveContent();

    // What the server says (SessionLifeEvents.cpp)
    void ConnectSignals();
    void OnLoggedIn();
    void OnLoginRefused();
    void OnProxyLoginRequired();
    void OnConnectionLost();
    void OnConnectionClosed();
    void OnSessionHostFound(const std::string& key, const std::string& host);
    void OnNewSessionKey(const std::string& key, const std::string& host);
    void OnSessionKeyNotFound();
    void OnSessionFull();
    void OnAccountExpired();
    void OnNoSeatFree();
    void OnSessionRunning();
    void OnRequestRefused(const std::string& room, const std::string& reason);
    void OnRoomJoined(const std::string& room);
    void OnRoomNotFound(const std::string& jid);
    void OnRoomDestroyed(const std::string& room);
    bool IsOpenRoom(const std::string& room) const;
    bool IsAwaited(const std::string& room) const { return awaitedRoom && awaitedRoom->address == room; }
    bool HasAccount() const { return IsConnected() && loggedInAs == Login::Account; }
    void Fail(const std::string& header, const std::string& message);
    bool TakeBackNewRoom(const std::string& reason);

    QuorvaneClientCommunication& communication;
    std::shared_ptr<SessionController> controller;
    std::shared_ptr<SessionManagerController> manager; ///< since the first log-in with an account
    std::atomic<Login> loggedInAs = Login::None;       ///< the connection's user
    std::atomic<bool> quitting = false;
    std::optional<std::chrono::steady_clock::time_point> latestEnd; ///< of the process, since the first step
    Worker lastWork;                                                ///< of the program
    bool commandLineActive = false;
    std::vector<std::string> filesToOpen, filesToAdd; ///< named when the program was started

    // -- Logging in
    Login login = Login::None;
    UserPassword account; ///< of the last log-in
    LoginServerSelection servers;
    /// The proxy has a new log-in, so the attempt is made once more.
    bool retry = false;
    std::function<void(bool again)> resumeTest; ///< while a connection test runs
    std::thread loginThread;
    std::future<void> loginEnded;
    int unfinishedRuns = 0; ///< of the connection: an ended one may still report when the next begins

    // -- Session keys and rooms
    std::string keyToJoin;          ///< as a guest
    std::string newKey, newKeyHost; ///< granted by the server and not yet used
    bool newKeyPending = false;
    std::string lostRoom; ///< the user's own, since its line broke: the guests may still be in it
    struct AwaitedRoom {
        std::string address;
        bool isNew = false;        ///< made by this client for the session as it is
        std::string name;          ///< of a new one: the session takes it with the room
        bool guestsLocked = false; ///< likewise
    };
    std::optional<AwaitedRoom> awaitedRoom; ///< asked for and not yet joined
    std::vector<std::shared_ptr<void>> connections;
    bool isHandlingUri = false;
};
