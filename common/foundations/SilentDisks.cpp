#include "common/foundations/SilentDisks.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/FileReader.h"
#include "common/foundations/Files.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <map>
#include <random>

namespace
{

using std::chrono::milliseconds;

constexpr milliseconds step(50);

struct Question {
    double askedAt; ///< Stopwatch::NowMs
    std::shared_future<void> answer;
};

/// Those that are not answered yet, by their paths. Never destroyed: an answer may come when the process
/// ends.
Guarded<std::map<std::string, Question>>& GetQuestions()
{
    static auto& questions = *new Guarded<std::map<std::string, Question>>;
    return questions;
}

/// What was looked at or read before the system may know without the disk.
void TouchDisk(const std::string& path)
{
    FileExists(JoinPath(path, RandomAlphanumericString(16)));
    FileReader file(path);
    if (file.IsOpen() && file.GetSize() > 0 && file.Seek(std::random_device()() % file.GetSize()))
        file.Read(1);
}

/// Of a folder, or of a file and its content. One that still owes an answer is not asked twice.
std::shared_future<void> Ask(const std::string& path)
{
    static JobQueue& queue = *new JobQueue(256); // a thread for each that hangs
    auto questions = GetQuestions().Lock();
    if (const auto asked = questions->find(path); asked != questions->end())
        return asked->second.answer;
    const auto answer = std::make_shared<std::promise<void>>();
    const Question question{Stopwatch::NowMs(), answer->get_future().share()};
    questions->emplace(path, question);
    queue.Add([path, answer] {
        TouchDisk(path);
        GetQuestions()->erase(path);
        answer->set_value();
    });
    return question.answer;
}

/// Empty above the topmost one.
std::string GetFolderAbove(const std::string& path)
{
    const std::string above = GetParentDirectory(path);
    return above.size() < path.size() ? above : "";
}

/// A folder is silent with all that lies below it.
bool IsSilent(std::string path, milliseconds patience)
{
    const double since = Stopwatch::NowMs() - static_cast<double>(patience.count());
    auto questions = GetQuestions().Lock();
    for (; !path.empty(); path = GetFolderAbove(path))
        if (const auto asked = questions->find(path);
            asked != questions->end() && asked->second.askedAt <= since)
            return true;
    return false;
}

/// Most files lie on one drive, which shall be waited for once.
void AskFoldersAbove(std::string path)
{
    while (!(path = GetFolderAbove(path)).empty())
        Ask(path);
}

struct Reading {
    std::function<void()> read;
    std::promise<void> ended;
    std::atomic<bool> isLeft = false;
};

thread_local const Reading* readingOfThisThread = nullptr;

/// False when it is to be left behind.
bool Await(const std::future<void>& ended, const std::vector<std::string>& paths,
           const std::function<bool()>& isStopped, milliseconds patience)
{
    constexpr double pause = 1000; // milliseconds between two questions
    double asked = 0;
    const auto isSilent = [patience](const std::string& path) { return IsSilent(path, patience); };
    while (ended.wait_for(step) != std::future_status::ready) {
        if (isStopped() || IsReadingLeft())
            return ended.wait_for(std::chrono::seconds(1)) ==
                   std::future_status::ready; // it may only be slow
        if (Stopwatch::NowMs() - asked >= pause) {
            for (const std::string& path : paths) {
                Ask(path);
                Ask(GetFolderAbove(path)); // of which others may want something next
            }
            asked = Stopwatch::NowMs();
        }
        if (const auto silent = std::ranges::find_if(paths, isSilent); silent != paths.end()) {
            AskFoldersAbove(*silent);
            return false;
        }
    }
    return true;
}

} // namespace

bool RunUnlessSilent(const std::vector<std::string>& paths, std::function<void()> read,
                     const std::function<bool()>& isStopped, milliseconds patience)
{
    static JobQueue& queue = *new JobQueue(64); // a thread for each that hangs
    if (readingOfThisThread) {                  // whoever waits for that has an eye on the disk
        read();
        return true;
    }
    const auto isSilent = [patience](const std::string& path) { return IsSilent(path, patience); };
    if (isStopped() || std::ranges::any_of(paths, isSilent))
        return false;
    const auto reading = std::make_shared<Reading>(std::move(read));
    const std::future<void> ended = reading->ended.get_future();
    queue.Add([reading] {
        if (reading->isLeft)
            return;
        readingOfThisThread = reading.get();
        reading->read();
        readingOfThisThread = nullptr;
        reading->ended.set_value();
    });
    const bool hasEnded = WaitForDisk([&] { return Await(ended, paths, isStopped, patience); });
    reading->isLeft = !hasEnded;
    return hasEnded;
}

bool IsReadingLeft()
{
    return JobQueue::AreStopping() || (readingOfThisThread && readingOfThisThread->isLeft);
}

std::set<std::string> SelectAnswering(const std::set<std::string>& paths)
{
    constexpr ptrdiff_t atOnce = 8; // else each folder of a silent drive would keep a thread
    std::set<std::string> answering;
    for (auto first = paths.begin(); first != paths.end();) {
        const auto last = std::ranges::next(first, atOnce, paths.end());
        std::map<std::string, std::shared_future<void>> asked;
        for (; first != last; ++first)
            if (!IsSilent(*first, diskPatience))
                asked[*first] = Ask(*first);
        for (const auto& [path, answer] : asked) {
            bool isAnswered = false;
            while (!isAnswered && !IsSilent(path, diskPatience) && !JobQueue::AreStopping())
                isAnswered = answer.wait_for(step) == std::future_status::ready;
            if (isAnswered)
                answering.insert(path);
            else
                AskFoldersAbove(path);
        }
    }
    return answering;
}
