// Reading from disks that may never answer: network drives whose server is away.
//
//     const std::optional<bool> isThere = ReadUnlessSilent({path}, [path] { return FileExists(path); });
//
// The reading has a thread of its own and is left behind there when its disk falls silent, so it must own all
// that it needs. However long it takes, it goes on while the disk answers.
#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

/// A disk may have to wake up. It ends before the box that paints the windows offers to quit.
constexpr std::chrono::milliseconds diskPatience(9000);

/// For ReadUnlessSilent. False when `read` was left behind, or not begun.
bool RunUnlessSilent(const std::vector<std::string>& paths, std::function<void()> read,
                     const std::function<bool()>& isStopped, std::chrono::milliseconds patience);

/// What `read` gives, or its exception. Nothing when a disk with one of these files or folders does not
/// answer for so long, or the caller is stopped before. After two silent ones of a drive the others there are
/// not waited for. Any thread; the GUI thread waits as for any disk (WaitForDisk).
template <class Read> std::optional<std::invoke_result_t<Read>> ReadUnlessSilent(
    const std::vector<std::string>& paths, Read read,
    const std::function<bool()>& isStopped = [] { return false; },
    std::chrono::milliseconds patience = diskPatience)
{
    const auto task = std::make_shared<std::packaged_task<std::invoke_result_t<Read>()>>(std::move(read));
    std::future<std::invoke_result_t<Read>> result = task->get_future();
    if (!RunUnlessSilent(
            paths, [task] { (*task)(); }, isStopped, patience))
        return std::nullopt;
    return result.get();
}

/// For long work in a reading: nobody waits for it any more. Any thread.
bool IsReadingLeft();

/// The files and folders that can be read now. Each is asked anew; what is not there answers, too. Any thread
/// but the GUI thread.
std::set<std::string> SelectAnswering(const std::set<std::string>& paths);
