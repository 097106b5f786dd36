#pragma once

#include "common/connection/ConnectionEvents.h"
#include "common/connection/ConnectionSettings.h"

#include <atomic>
#include <chrono>
#include <map>
#include <memory>
#include <mutex>
#include <string>

class ConnectionData;
class StanzaStream;
class TiXmlElement;

/// The client of the session service: logs in by XMPP, reports what the server sends through its events, and
/// carries the lines of the session protocol without reading them.
///
/// Run is the body of a thread of the caller's. Everything else may be called from any thread at any time and
/// returns at once: what is sent is written by the thread in Run, in the order of the calls. Nothing is sent,
/// or kept for later, unless the user is logged in.
class QuorvaneClientConnection
{
public:
    explicit QuorvaneClientConnection(ConnectionEvents events);
    ~QuorvaneClientConnection(); ///< after Run has returned
    QuorvaneClientConnection(const QuorvaneClientConnection&) = delete;
    QuorvaneClientConnection& operator=(const QuorvaneClientConnection&) = delete;

    /// Takes effect with the next Run and TestConnectivity.
    void SetSettings(const ConnectionSettings& changed);

    // -- The run

    /// Logs in, as user "guest" without an account, and receives until the connection has ended.
    void Run(const std::string& user, const std::string& password, const std::string& resource);

    /// Ends the run, also one that still connects. What was sent before still goes out; a server that does
    /// not answer is left after two seconds. A run that begins only later does not know of the call.
    void Close();

    /// From the beginning of a run to its end or to Close.
    bool IsConnected() const { return connected && !closing; }

    /// Why the last run did not come as far as a room, for the user. Empty when it did.
    std::string GetConnectFailure() const;

    /// Whether the server can be reached by any of the methods of a log-in. Takes seconds when it cannot.
    bool TestConnectivity();

    // What the account says; known when LoggedIn comes.
    int AccountLimit() const { return accountLimit; }
    bool MiddleFlag() const { return middleFlag; }

    // -- Rooms. Addresses are "key@host", in any case.

    void JoinRoom(const std::string& room, const std::string& nickname);
    void LeaveRoom(const std::string& room); ///< nothing for a room that was not joined
    void DestroyRoom(const std::string& room, const std::string& reason);
    void SetRoomSubject(const std::string& room, const std::string& subject);
    /// The own JID in a room that was joined, else empty.
    std::string UserIdForGroupChatId(const std::string& room) const;

    // -- Session keys; the answers are events

    void RequestHostForSessionKey(const std::string& key);
    void RequestNewSessionKey();

    // -- Protocol lines

    /// Sends the line, which ends with CR LF, to everybody in the room. With a batch size above 1 it waits
    /// until so many lines have come together, a line for another room comes, or the batch size is set.
    void QueueGroupChatLine(const std::string& room, const std::string& line);
    /// Sends what waits. From now on so many lines travel in one message.
    void SetBatchSize(int lines);
    /// Tells the server that the client is alive, unless lines wait. The run does so by itself every 30
    /// seconds.
    void SendKeepAlive();

private:
    struct RoomInfo {
        std::string topic;
        int participants = 0;
        bool operator==(const RoomInfo&) const = default;
    };
    static constexpr const char* pingId = "ping"; ///< all other ids are numbers
    struct PendingMessage {
        std::string room, id, body;
        int lines = 0;
    };

    // Outgoing. The first two are called with the mutex held.
    bool Post(const std::string& stanza);
    std::string PostPending();
    void Send(const std::string& stanza);
    std::string NextId();
    void AskAboutSessionKeys(const std::string& question, const char* wanted);
    void QueryRoomInfo(const std::string& address);
    void Ping();
    void AwaitAnswer();
    std::chrono::steady_clock::time_point GetAnswerDue() const;
    void StopAwaiting();

    // The thread in Run
    std::shared_ptr<ConnectionData> Connect(const ConnectionSettings& current);
    void RememberMethod(int method);
    void LogInAndReceive(const std::string& user, const std::string& password, const std::string& resource);
    void Receive(StanzaStream& stream, const ConnectionSettings& current);

    // What the server sends (IncomingStanzas.cpp), also on that thread
    void HandleStanza(const std::string& text);
    void HandlePresence(const TiXmlElement& presence);
    void HandlePresenceError(const TiXmlElement& presence, const std::string& sender);
    void HandleMessage(const TiXmlElement& message);
    void HandleIq(const TiXmlElement& iq);
    std::string TakeKeyQuestion(const TiXmlElement& iq);
    void HandleSessionKeyAnswer(const TiXmlElement& iq, const std::string& wanted);
    void HandleRoomInfo(const std::string& sender, const TiXmlElement& query);
    void HandleRoomListMessage(const TiXmlElement& message);
    void HandlePubSubEvent(const TiXmlElement& event);
    void ForgetOwnRoom(const std::string& room);
    void DisconnectGuest();
    bool IsFromJoinedRoom(const std::string& sender) const;
    bool IsFromService(const std::string& sender) const;

    const ConnectionEvents events;
    std::atomic<bool> connected = false, loggedIn = false, closing = false;
    std::atomic<int> accountLimit = 0;
    std::atomic<bool> middleFlag = false;
    std::atomic<unsigned> nextStanzaId;

    // Of the thread in Run alone
    bool isGuest = false;
    bool answersPings = false; ///< the server has answered one in this run: only then its silence counts

    std::mutex runMutex; ///< one run at a time

    mutable std::mutex mutex; ///< guards the members below; no event is raised while it is held
    std::string connectFailure;
    ConnectionSettings settings;
    std::string serviceDomain;                                 ///< of the run; only its thread changes it
    std::shared_ptr<ConnectionData> connection;                ///< of the run
    std::map<std::string, std::string> groupChatIdToUserIdMap; ///< room to own JID
    std::map<std::string, RoomInfo> ownRooms;
    /// Ids of the questions about session keys that have no answer yet, each with the element that has to
    /// tell the key.
    std::map<std::string, std::string> keyQuestions;
    /// By then the service must have answered the last question about keys, or let the client into the room.
    std::chrono::steady_clock::time_point answerDue = std::chrono::steady_clock::time_point::max();
    PendingMessage pending;
    int batchSize = 1;
};
