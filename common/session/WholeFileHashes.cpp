#include "common/session/WholeFileHashes.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/FilmsFirst.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/foundations/Worker.h"

#include <map>

#include <sys/stat.h>

namespace
{

/// By GetVersion. Never destroyed: a worker may still hash when the process ends.
Guarded<std::map<std::string, std::string>>& GetKnown()
{
    static auto& known = *new Guarded<std::map<std::string, std::string>>;
    return known;
}

/// Asked after each piece of a file.
bool IsLeftBesideFilm()
{
    thread_local Stopwatch reading;
    GiveWayToFilm(reading.GetElapsedMs());
    reading = {};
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
