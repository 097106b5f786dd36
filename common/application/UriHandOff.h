// Only one copy of the program shall answer an address that a web page or another program opens. A copy that
// is started with one offers it to those that run; each of them listens on a socket that only its user can
// reach.
#pragma once

#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <thread>

/// True when a running copy of this user took it. The oldest is asked first; sockets of copies that were
/// killed are removed.
bool HandOverUri(const std::string& uri);

class UriListener
{
public:
    ~UriListener() { Stop(); }

    /// `receive` is called on the GUI thread.
    void Start(std::function<void(const std::string& uri)> receive);
    void Stop();

private:
    void Listen(int listener, const std::function<void(const std::string&)>& receive);

    std::string path;
    std::thread thread;
    int stop = -1; ///< an event descriptor that wakes the thread
};

/// Addresses that wait for the session that can act on them. GUI thread.
class UriQueue
{
public:
    void Add(std::string uri) { waiting.push_back(std::move(uri)); }
    std::optional<std::string> TakeOldest();

private:
    std::deque<std::string> waiting;
};
