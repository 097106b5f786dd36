#include "common/foundations/AnsweringFolders.h"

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

// With the lock held

/// Unless it has answered a moment ago, or still owes an answer.
void AskSoon(Folders& folders, const std::string& path)
{
    static JobQueue& queue = *new JobQueue(256); // a thread for each that hangs
    const double now = Stopwatch::NowMs();
    Folder& folder = folders.byPath[path];
    if (folder.askedAt != 0 || folder.answeredAt > now - remembered)
        return;
    folder.askedAt = now;
    queue.Add([path] { Ask(path); });
}

/// Empty above the topmost one.
std::string GetFolderAbove(const std::string& path)
{
    const std::string above = GetParentDirectory(path);
    return above.size() < path.size() ? above : "";
}

/// A folder is silent with all that lies below it.
bool IsSilent(const Folders& folders, std::string path)
{
    for (; !path.empty(); path = GetFolderAbove(path))
        if (const auto known = folders.byPath.find(path);
            known != folders.byPath.end() && known->second.askedAt != 0 &&
            Stopwatch::NowMs() - known->second.askedAt >= patience)
            return true;
    return false;
}

/// Most of them lie on one drive, which shall be waited for once.
void AskFoldersAbove(Folders& folders, const std::string& path)
{
    const std::string above = GetFolderAbove(path);
    if (above.empty() || IsSilent(folders, above))
        return;
    AskSoon(folders, above);
    AskFoldersAbove(folders, above);
}

} // namespace

std::set<std::string> SelectAnsweringFolders(const std::set<std::string>& paths)
{
    constexpr ptrdiff_t atOnce = 8; // else each folder of a silent drive would keep a thread
    Folders& folders = GetFolders();
    std::unique_lock lock(folders.mutex);
    std::set<std::string> answering;
    for (auto first = paths.begin(); first != paths.end();) {
        const auto last = std::ranges::next(first, atOnce, paths.end());
        const double since = Stopwatch::NowMs() - remembered;
        const auto answers = [&](const std::string& path) { return folders.byPath[path].answeredAt > since; };
        const auto isAwaited = [&](const std::string& path) {
            if (answers(path) || IsSilent(folders, path))
                return false;
            AskSoon(folders, path); // perhaps only now, when the drive has come back
            return true;
        };
        while (!JobQueue::AreStopping() && std::count_if(first, last, isAwaited) > 0)
            folders.answered.wait_for(lock, std::chrono::milliseconds(50));
        for (; first != last; ++first)
            if (answers(*first))
                answering.insert(*first);
            else
                AskFoldersAbove(folders, *first);
    }
    return answering;
}

bool IsFolderAnswering(const std::string& path)
{
    return WaitForDisk([&] {
        const std::string folder = GetParentDirectory(path);
        {
            // The disk may have fallen silent since its last answer, and the file is read without a limit.
            const std::lock_guard lock(GetFolders().mutex);
            GetFolders().byPath[folder].answeredAt = -remembered;
        }
        return !SelectAnsweringFolders({folder}).empty();
    });
}
