#include "common/session/WholeFileHashes.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/foundations/Worker.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <map>
#include <thread>

#include <sys/stat.h>

using namespace std::chrono_literals;

namespace
{

/// By GetVersion. Never destroyed: a worker may still hash when the process ends.
Guarded<std::map<std::string, std::string>>& GetKnown()
{
    static auto& known = *new Guarded<std::map<std::string, std::string>>;
    return known;
}

std::atomic<std::chrono::steady_clock::time_point> filmPlaysUntil;

/// After each piece of a file: the film gets four times as much of the disk's time.
bool IsLeftBesideFilm()
{
    using Clock = std::chrono::steady_clock;
    thread_local Clock::time_point begin = Clock::now();
    if (const Clock::time_point end = Clock::now(); end < filmPlaysUntil.load())
        std::this_thread::sleep_for(std::min<Clock::duration>(4 * (end - begin), 1s));
    begin = Clock::now();
    return IsReadingLeft();
}

/// Names the file as it is now; empty when there is none, or its drive does not answer.
std::string GetVersion(const std::string& path)
{
    const auto describe = [path]() -> std::string {
        struct stat status {
        };
        if (stat(path.c_str(), &status) != 0)
            return "";
        return FormatText("%ld %ld.%ld ", status.st_size, status.st_ctim.tv_sec, status.st_ctim.tv_nsec) +
               path;
    };
    return ReadUnlessSilent({path}, describe).value_or("");
}

} // namespace

std::string GetWholeFileHash(const std::string& path, bool givesWay)
{
    const std::string version = GetVersion(path);
    if (version.empty())
        return "";
    if (auto known = GetKnown().Lock(); known->contains(version))
        return known->at(version);
    const std::optional<std::string> hash = ReadUnlessSilent(
        {path}, [=] { return ComputeFileSha1(path, givesWay ? IsLeftBesideFilm : IsReadingLeft); },
        Worker::IsCallerStopped);
    if (hash)
        GetKnown()->emplace(version, *hash);
    return hash.value_or("");
}

void LetWholeFileHashesGiveWay()
{
    filmPlaysUntil = std::chrono::steady_clock::now() + 1s;
}
