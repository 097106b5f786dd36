#include "common/operations/AnsweringFolders.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <iterator>
#include <map>
#include <mutex>

namespace
{

// Milliseconds
constexpr double patience = 10'000; ///< a disk may have to wake up
constexpr double remembered = 5000; ///< so that many searches in a row do not ask each time

struct Folder {
    double askedAt = 0; ///< Stopwatch::NowMs; 0 when there is no question that it has not answered
    double answeredAt = -remembered;
};

struct Folders {
    std::mutex mutex;
    std::condition_variable answered;
    std::map<std::string, Folder> byPath;
};

/// Never destroyed: an answer may come when the process ends.
Folders& GetFolders()
{
    static Folders& folders = *new Folders;
    return folders;
}

void Ask(const std::string& path)
{
    // What was looked at before the system may know without its drive.
    FileExists(JoinPath(path, RandomAlphanumericString(16)));
    Folders& folders = GetFolders();
    const std::lock_guard lock(folders.mutex);
    folders.byPath[path] = {0, Stopwatch::NowMs()};
    folders.answered.notify_all();
}

} // namespace

std::set<std::string> SelectAnsweringFolders(const std::set<std::string>& paths)
{
    static JobQueue& queue = *new JobQueue(64); // a thread for each that hangs
    Folders& folders = GetFolders();
    std::unique_lock lock(folders.mutex);
    const double since = Stopwatch::NowMs() - remembered;
    const auto answers = [&](const std::string& path) { return folders.byPath[path].answeredAt > since; };
    const auto isAwaited = [&](const std::string& path) {
        return !answers(path) && Stopwatch::NowMs() - folders.byPath[path].askedAt < patience;
    };
    for (const std::string& path : paths)
        if (Folder& folder = folders.byPath[path]; !answers(path) && folder.askedAt == 0) {
            folder.askedAt = Stopwatch::NowMs();
            queue.Add([path] { Ask(path); });
        }
    while (!JobQueue::AreStopping() && std::ranges::any_of(paths, isAwaited))
        folders.answered.wait_for(lock, std::chrono::milliseconds(50));
    std::set<std::string> answering;
    std::ranges::copy_if(paths, std::inserter(answering, answering.end()), answers);
    return answering;
}

bool IsFolderAnswering(const std::string& path)
{
    return WaitForDisk([&] { return !SelectAnsweringFolders({GetParentDirectory(path)}).empty(); });
}
