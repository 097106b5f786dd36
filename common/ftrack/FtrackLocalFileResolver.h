#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <string>

struct FtrackConnection;

/// Asks ftrack's event hub which file of the studio holds a component. Other programs that listen there give
/// the answer, or nobody does. The hub is connected to at the first request, on a thread of its own, and
/// again at the next request after the connection has gone. GUI thread.
class FtrackLocalFileResolver
{
public:
    struct Times {
        std::chrono::milliseconds answer{15000}; ///< how long requests wait for the next answer
        std::chrono::milliseconds heartbeat{16000};
    };
    FtrackLocalFileResolver(const FtrackConnection& connection, Times times);
    ~FtrackLocalFileResolver(); ///< disconnects without waiting; so does the end of the program

    /// `resolved` is called once: with a path that can be read, or with an empty one when no such answer came
    /// in time or the hub cannot be reached.
    void AddRequest(const std::string& componentId, std::function<void(const std::string& path)> resolved);

private:
    class Hub;
    using Callbacks = std::map<int, std::function<void(const std::string&)>>;

    const std::shared_ptr<Callbacks> callbacks = std::make_shared<Callbacks>();
    const std::shared_ptr<Hub> hub;
    int lastNumber = 0;
};
