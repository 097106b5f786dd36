#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/connection/QuorvaneClientConnection.h"
#include "common/protocol/PendingEchoes.h"
#include "common/protocol/ReceivedWork.h"
#include "common/protocol/ServerEvent.h"

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

class IClientCommunicationCallback;

/// The client of the session service as the program uses it: log-in, rooms, session keys. What the server and
/// the other participants say is carried to the GUI thread and raised there by SignalCentre; what this client
/// says goes through SessionSender.
///
/// Everything may be called from any thread unless a comment says otherwise.
class QuorvaneClientCommunication
{
public:
    explicit QuorvaneClientCommunication(IClientCommunicationCallback& callback);
    virtual ~QuorvaneClientCommunication(); ///< after RunLoginThread has returned
    QuorvaneClientCommunication(const QuorvaneClientCommunication&) = delete;
    QuorvaneClientCommunication& operator=(const QuorvaneClientCommunication&) = delete;

    // -- The connection

    void SetSettings(const ConnectionSettings& settings) { connection.SetSettings(settings); }

    /// Has the program start the login thread. The signals tell what becomes of it.
    void Login(const std::string& user, const std::string& password, const std::string& resource);
    void StartLoginThread(); ///< once more, as the last Login said
    void RunLoginThread();   ///< the body of that thread: returns when the connection has ended
    void CloseConnection();
    /// On the GUI thread, after everything that the connection has reported so far.
    void RunAfterEvents(Invocation work) { received.Add(std::move(work)); }
    bool HasMoreEvents() { return received.IsWaiting(); }
    /// The program ends: from now on nothing is reported any more and nobody called back.
    void ClearCallback() { callback = nullptr; }

    bool IsConnected() const { return connection.IsConnected(); }
    bool MiddleFlag() const { return connection.MiddleFlag(); }
    std::string GetConnectFailure() const { return connection.GetConnectFailure(); }
    int AccountLimit() const { return connection.AccountLimit(); }
    bool TestConnectivity() { return connection.TestConnectivity(); } ///< takes seconds when it fails

    // -- Rooms and session keys

    /// Joins a room that this client creates; the subject is the session's name.
    void JoinSessionRoom(const std::string& room, const std::string& subject,
                         const std::string& nicknameSuffix);
    void JoinSessionRoomQuietly(const std::string& room, const std::string& nicknameSuffix);
    void LeaveSessionRoom(const std::string& room) { connection.LeaveRoom(room); }
    void CloseSessionRoom(const std::string& room) { connection.DestroyRoom(room, "Closed by owner"); }
    void SetSessionRoomSubject(const std::string& room, const std::string& subject);
    void RequestHostForSessionKey(const std::string& key) { connection.RequestHostForSessionKey(key); }
    void RequestNewSessionKey() { connection.RequestNewSessionKey(); }

    /// This client's own address in a room that it has joined, else empty.
    virtual std::string UserIdForGroupChatId(const std::string& room) const;
    /// The ASCII letters and digits of the user name, "-" and the suffix.
    std::string MakeNickname(const std::string& suffix) const;

    // -- What arrives

    /// Raises the event's signal. GUI thread. Lines of other rooms than the open session's are ignored.
    virtual void HandleServerEvent(const ServerEvent& event);

    // -- For SessionSender and the lines that are received

    IClientCommunicationCallback* GetCallback() const { return callback; } ///< null once the program ends
    PendingEchoes& GetPendingEchoes() { return pendingEchoes; }
    void SetReplayed(const std::string& room, bool replayed); ///< its history is on its way; GUI thread
    /// The members of each of the room's groups as its lines have left them so far, the own ones too; also
    /// items that have left the playlist. GUI thread.
    std::map<std::string, std::vector<MovieIndex>>& GetGroupsOf(const std::string& room)
    {
        return groups[room];
    }
    /// Tests replace these two to see the lines without a server.
    virtual void QueueLine(const std::string& room, const std::string& line);
    virtual void SetBatchSize(int lines) { connection.SetBatchSize(lines); }

protected:
    /// What somebody has said in a room: one or more lines, or the history of the room with the author of
    /// each line. On the thread that receives.
    void OnGroupChatBody(const std::string& jid, const std::string& body);

private:
    ConnectionEvents MakeConnectionEvents();
    void Post(ServerEvent event);
    void JoinRoom(const std::string& room, const std::string& nicknameSuffix);
    void OnRoomJoined(const std::string& jid);
    void HandleParticipant(const ServerEvent& event);
    void HandleLine(const ServerEvent& event);

    std::atomic<IClientCommunicationCallback*> callback;
    PendingEchoes pendingEchoes;
    std::set<std::string> replayedRooms;                                          ///< GUI thread
    std::map<std::string, std::map<std::string, std::vector<MovieIndex>>> groups; ///< by room; GUI thread

    mutable std::mutex mutex; ///< guards the members below
    std::string userName, password, resource;
    std::map<std::string, std::string> pendingSubjects; ///< by room, until it is joined

    ReceivedWork received;
    QuorvaneClientConnection connection; ///< ends first
};
