#include "widgets/media/IsolatedDecoding.h"

#include "widgets/media/DecodingProcess.h"
#include "widgets/media/EarlyCopy.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>

namespace
{

using Clock = std::chrono::steady_clock;

EarlyCopy& GetOrigin()
{
    static EarlyCopy& origin = *new EarlyCopy(&DecodingProcess::Run); // for as long as the program lives
    return origin;
}

/// The processes that have nothing to do. Each thread that decodes takes one or starts another, so none waits
/// for the others. A process keeps the memory of its greatest picture: it doesn't rest for long.
class RestingProcesses
{
public:
    RestingProcesses() : thread([this] { EndOldOnes(); }) {}

    std::unique_ptr<DecodingProcess> Take()
    {
        const std::lock_guard guard(lock);
        if (resting.empty())
            return nullptr;
        std::unique_ptr<DecodingProcess> last = std::move(resting.back().process);
        resting.pop_back();
        return last;
    }
    void Add(std::unique_ptr<DecodingProcess> process)
    {
        const std::lock_guard guard(lock);
        resting.push_back({std::move(process), Clock::now() + std::chrono::seconds(1)});
        wake.notify_one();
    }

private:
    struct Resting {
        std::unique_ptr<DecodingProcess> process;
        Clock::time_point end;
    };

    void EndOldOnes()
    {
        std::unique_lock guard(lock);
        while (true) {
            wake.wait(guard, [&] { return !resting.empty(); });
            if (const Clock::time_point end = resting.front().end; Clock::now() < end) {
                wake.wait_until(guard, end);
                continue;
            }
            std::unique_ptr<DecodingProcess> oldest = std::move(resting.front().process);
            resting.pop_front();
            guard.unlock();
            oldest.reset();
            guard.lock();
        }
    }

    std::mutex lock; ///< guards `resting`
    std::condition_variable wake;
    std::deque<Resting> resting; ///< the last one has rested least
    std::thread thread;          ///< last: it uses everything above
};

/// What an earlier picture has done to a process must not harm the next one, which gets a new process then.
template <class Decode> ImageFile DecodeApart(Decode decode)
{
    constexpr size_t mostBytes = 256 << 20;
    EarlyCopy& origin = GetOrigin(); // before there is the thread of the next line
    static RestingProcesses& processes = *new RestingProcesses;
    std::unique_ptr<DecodingProcess> process = processes.Take();
    ImageFile picture = process ? decode(*process) : ImageFile();
    if (!picture.bitmap && !(process && process->HasGivenUp())) {
        process = std::make_unique<DecodingProcess>(origin);
        picture = decode(*process);
    }
    if (picture.bitmap && process->GetDecodedBytes() < mostBytes)
        processes.Add(std::move(process));
    return picture;
}

} // namespace

void PrepareIsolation()
{
    GetOrigin();
}

ImageFile DecodeInIsolation(std::string_view data, int format)
{
    return DecodeApart([&](DecodingProcess& process) { return process.DecodeData(data, format); });
}

ImageFile LoadInIsolation(const std::string& path, int format)
{
    return DecodeApart([&](DecodingProcess& process) { return process.DecodeFile(path, format); });
}
