// A connection with its thread and a record of all that it reports.
#pragma once

#include "common/connection/QuorvaneClientConnection.h"

#include <condition_variable>
#include <functional>
#include <future>
#include <mutex>
#include <string>
#include <vector>

/// Events as texts: the name, then the arguments, with blanks between them.
class EventRecord
{
public:
    ConnectionEvents MakeEvents();
    void Add(const std::string& event);
    /// Waits up to 60 seconds for an event that begins so; it and all before it are taken out.
    bool WaitFor(const std::string& beginning);
    /// The same, and gives those before it.
    bool TakeUntil(const std::string& beginning, std::vector<std::string>& before);
    std::vector<std::string> GetAll(); ///< those that no WaitFor has taken

    /// Called with each one by the thread that reads: nothing more is read meanwhile.
    std::function<void(const std::string& event)> whileTold = [](const std::string&) {};

private:
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<std::string> events;
};

/// Settings for a server on this machine; plain, without TLS. The port travels by the environment: call it
/// before the threads start that look there.
ConnectionSettings MakeLocalSettings(int port);

class TestClient
{
public:
    explicit TestClient(const ConnectionSettings& settings);
    ~TestClient(); ///< closes the connection

    void Start(const std::string& user = "guest", const std::string& password = "guest");
    /// Waits for the end of the run. All events but those that were waited for.
    std::vector<std::string> Finish();

    EventRecord events;
    QuorvaneClientConnection connection;

private:
    std::future<void> run;
};
