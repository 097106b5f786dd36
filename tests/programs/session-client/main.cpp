// A client of the session service for the console: logs in, joins a room, prints who comes and what is said,
// and says what is typed.
#include "common/connection/QuorvaneClientConnection.h"
#include "common/foundations/Text.h"

#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <map>
#include <thread>

namespace
{
constexpr const char* usage = R"(session-client [option value]...
  server HOST, port PORT     the log-in server (localhost; 5068, or 5069 without TLS)
  domain NAME                the service's XMPP domain (localhost)
  user NAME, password TEXT   the account (guest, guest)
  tls 0|1, check 0|1         TLS (1), and whether its certificate is checked (1)
  ca FILE                    the certificates that count (the system's)
  relay HOST:PORT            the service's HTTP relay
  proxy HOST:PORT, proxy-login NAME:PASSWORD   the user's own proxy, and nothing else
  method 0|1|2               tried first: direct, relay, own proxy
  key KEY                    joins the session with this key; "new" asks for a new one
  room KEY@HOST              joins the room
  nickname TEXT              in the room (console)
Then each line of the input goes to the room as one protocol line, but for these:
  /join ROOM   /leave   /destroy   /subject TEXT   /quit
The end of the input is /quit.
)";

// Keeps an event on one line of output: a body of "a", a line feed and "b" is printed as a\nb. The
// cut to 2000 bytes comes first, so the result can be somewhat longer than that.
std::string Escape(const std::string& text)
{
    std::string result = text.substr(0, 2000);
    ReplaceAll(result, "\r", "\\r");
    ReplaceAll(result, "\n", "\\n");
    return result;
}

// Puts a blank before each text, so Print("RoomFull", "a@b") gives "RoomFull a@b". The flush lets
// a program that reads through a pipe see each event at once, and not only when the buffer is
// full.
template <class... Texts> void Print(const char* event, const Texts&... texts)
{
    std::string line = event;
    ((line += " " + Escape(texts)), ...);
    std::printf("%s\n", line.c_str());
    std::fflush(stdout);
}

// Two directions meet here: the handlers from MakeEvents print what the connection reports, and
// ReadInput turns typed lines into calls on the connection. Run stays in connection.Run meanwhile,
// with the reading on a second thread. The field room links both, since the handlers set it
// through Join and the typed commands use it.
class ConsoleClient
{
public:
    // MakeEvents is called before room and loggedIn are initialized, so it may only store this in
    // the handlers and must not touch those two itself.
    explicit ConsoleClient(std::map<std::string, std::string> options)
        : options(std::move(options)), connection(MakeEvents())
    {
    }

    int Run()
    {
        connection.SetSettings(MakeSettings());
        // Detached and not joined, because a thread that waits in std::getline would hold up the
        // end of the program until another line came.
        std::thread([this] { ReadInput(); }).detach();
        connection.Run(Get("user", "guest"), Get("password", "guest"), "Quorvane console");
        // The log-in alone decides: loggedIn is never set back, so a connection that is lost later
        // still gives 0.
        return loggedIn ? 0 : 1;
    }

private:
    // Only a missing option gives the other value. One that was given as an empty text stays
    // empty.
    std::string Get(const std::string& name, const std::string& otherwise = "") const
    {
        const auto found = options.find(name);
        return found == options.end() ? otherwise : found->second;
    }

    ConnectionSettings MakeSettings() const
    {
        ConnectionSettings settings;
        settings.servers.defaultServers[0] = Get("server", "localhost");
        settings.serviceDomain = Get("domain", "localhost");
        // Anything but "1" switches this off, the word "yes" too. The same goes for the check of
        // the certificate.
        settings.useTls = Get("tls", "1") == "1";
        settings.checkDomainCertificate = Get("check", "1") == "1";
        settings.caFile = Get("ca");
        settings.relay = Get("relay");
        settings.preferredMethod = ParseInt(Get("method"));
        if (const std::string proxy = Get("proxy"); !proxy.empty()) {
            // The lone colon stands for an empty name and an empty password, so that the split
            // below works without a log-in too.
            const std::string login = Get("proxy-login", ":");
            settings.useProxy = true;
            // Both texts are split at their first colon: "box:3128" gives "box" and 3128, and
            // "ann:a:b" gives the name "ann" and the password "a:b".
            settings.localProxy = {proxy.substr(0, proxy.find(':')),
                                   ParseInt(proxy.substr(proxy.find(':') + 1)),
                                   login.substr(0, login.find(':')), login.substr(login.find(':') + 1)};
        }
        return settings;
    }

    // Remembers the room before asking for it, whatever the answer will be. The typed lines,
    // /leave, /destroy and /subject all go to the room that was asked for last.
    void Join(const std::string& wanted)
    {
        room = wanted;
        connection.JoinRoom(room, Get("nickname", "console"));
    }

    // A key goes before a room, which counts only if no key was given. With a key the joining
    // takes another step: the answer comes as NewSessionKeyGranted or SessionHostFound, and their
    // handlers join KEY@HOST.
    void OnLoggedIn()
    {
        loggedIn = true;
        Print("LoggedIn", "limit " + std::to_string(connection.AccountLimit()));
        const std::string key = Get("key");
        if (key == "new")
            connection.RequestNewSessionKey();
        else if (!key.empty())
            connection.RequestHostForSessionKey(key);
        else if (const std::string address = Get("room"); !address.empty())
            Join(address);
    }

    void ReadInput()
    {
        for (std::string line; std::getline(std::cin, line);) {
            const std::string command = line.substr(0, line.find(' '));
            // "/subject Scene 4" gives the command "/subject" and the argument "Scene 4". For a
            // line without a blank the command is the whole line, and substr would throw for a
            // start one past its end, hence the comparison.
            const std::string argument = line.size() > command.size() ? line.substr(command.size() + 1) : "";
            if (command == "/quit")
                break;
            // A word that is none of these commands is no error: the whole line goes to the room,
            // even if it begins with a slash.
            if (command == "/join")
                Join(argument);
            else if (command == "/leave")
                connection.LeaveRoom(room);
            else if (command == "/destroy")
                connection.DestroyRoom(room, "Closed by owner");
            else if (command == "/subject")
                connection.SetRoomSubject(room, argument);
            else
                connection.QueueGroupChatLine(room, line + "\r\n");
        }
        connection.Close();
    }

    ConnectionEvents MakeEvents()
    {
        ConnectionEvents events;
        // The handler takes any number of strings, so it fits events with different parameters.
        // Events that bring a number or a flag need a lambda of their own, since Escape takes only
        // strings.
        const auto show = [](const char* name) {
            return [name](const auto&... texts) { Print(name, texts...); };
        };
        const auto showRoom = [](const char* name) {
            return [name](const std::string& jid, const std::string& topic, int participants) {
                Print(name, jid, topic, std::to_string(participants));
            };
        };
        events.LoggedIn = [this] { OnLoggedIn(); };
        events.LoginRefused = show("LoginRefused");
        events.ProxyLoginRequired = show("ProxyLoginRequired");
        events.ConnectionLost = show("ConnectionLost");
        events.ConnectionClosed = show("ConnectionClosed");
        events.ConnectMethodChanged = [](int method) {
            Print("ConnectMethodChanged", std::to_string(method));
        };
        events.RoomJoined = show("RoomJoined");
        events.RoomDestroyed = show("RoomDestroyed");
        events.ParticipantPresent = show("ParticipantPresent");
        events.ParticipantLeft = show("ParticipantLeft");
        events.RoomFullRejected = show("RoomFullRejected");
        events.RoomFull = [](const std::string& jid, bool) { Print("RoomFull", jid); };
        events.RoomNotFound = show("RoomNotFound");
        events.GroupChatBody = show("GroupChatBody");
        events.RoomSubjectChanged = show("RoomSubjectChanged");
        events.ServerMessage = show("ServerMessage");
        events.NewSessionKeyGranted = [this](const std::string& key, const std::string& host) {
            Print("NewSessionKeyGranted", key, host);
            Join(key + "@" + host);
        };
        events.SessionHostFound = [this](const std::string& key, const std::string& host) {
            Print("SessionHostFound", key, host);
            Join(key + "@" + host);
        };
        events.SessionKeyNotFound = show("SessionKeyNotFound");
        events.NewSessionKeyError402 = show("NewSessionKeyError402");
        events.NewSessionKeyError403 = show("NewSessionKeyError403");
        events.NewSessionKeyError405 = show("NewSessionKeyError405");
        events.RequestRefused = [](const std::string& refused, const std::string& reason) {
            Print("RequestRefused", refused, reason);
        };
        events.OwnRoomAdded = showRoom("OwnRoomAdded");
        events.OwnRoomChanged = showRoom("OwnRoomChanged");
        events.OwnRoomRemoved = show("OwnRoomRemoved");
        return events;
    }

    const std::map<std::string, std::string> options;
    QuorvaneClientConnection connection;
    std::string room;
    bool loggedIn = false;
};
} // namespace

int main(int count, char** arguments)
{
    std::map<std::string, std::string> options;
    // Names stand at the odd places, each with its value behind it. If a name comes twice, the
    // last value counts.
    for (int i = 1; i + 1 < count; i += 2)
        options[arguments[i]] = arguments[i + 1];
    // The program's own name is counted too, so complete pairs make an odd number: "user ann"
    // gives 3, and "user" alone gives 2 and the usage.
    if (count % 2 == 0) {
        std::fputs(usage, stderr);
        return 2;
    }
    // Has to be done before the client is made, as the options are moved into it below.
    if (options.count("port"))
        setenv("QUORVANE_LOGIN_PORT", options["port"].c_str(), 1);
    const int code = ConsoleClient(std::move(options)).Run();
    std::fflush(stdout);
    std::_Exit(code); // the thread that reads the input cannot be woken
}
