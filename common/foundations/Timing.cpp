#include "common/foundations/Timing.h"

#include "common/foundations/Text.h"

#include <algorithm>
#include <chrono>
#include <cmath>

namespace
{

std::string FormatFields(int64_t seconds, int64_t frame)
{
    return FormatText("%02ld:%02ld:%02ld:%02ld", long(seconds / 3600), long(seconds / 60 % 60),
                      long(seconds % 60), long(frame));
}

} // namespace

void Stopwatch::Start()
{
    started = NowMs();
    stopped = -1;
}

void Stopwatch::Stop()
{
    if (stopped < 0)
        stopped = NowMs();
}

double Stopwatch::GetElapsedMs() const
{
    return (stopped < 0 ? NowMs() : stopped) - started;
}

double Stopwatch::NowMs()
{
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration<double, std::milli>(now).count();
}

std::string FormatTimeHMS(int64_t numerator, int64_t denominator)
{
    if (numerator == 0 || denominator == 0)
        return "00:00:00.000";
    const long double seconds = static_cast<long double>(numerator) / static_cast<long double>(denominator);
    const auto milliseconds = static_cast<int64_t>(std::llround(std::fabs(seconds) * 1000));
    return FormatText("%s%02ld:%02ld:%02ld.%03ld", seconds < 0 && milliseconds > 0 ? "-" : "",
                      long(milliseconds / 3600000), long(milliseconds / 60000 % 60),
                      long(milliseconds / 1000 % 60), long(milliseconds % 1000));
}

bool CountsTimecodeByFrames(const std::vector<int64_t>& times, int64_t scale, double framesPerSecond)
{
    if (times.empty() || scale <= 0)
        return true;
    const auto isFilmAtVideoSpeed = [](double rate) { return std::fabs(rate - 24000 / 1001.0) < 0.01; };
    const double seconds = static_cast<double>(times.back() - times.front()) / static_cast<double>(scale);
    return isFilmAtVideoSpeed(framesPerSecond) && seconds > 0 &&
           isFilmAtVideoSpeed(static_cast<double>(times.size() - 1) / seconds);
}

std::string FormatTimecode(int frame, const std::vector<int64_t>& times, int64_t scale,
                           double framesPerSecond)
{
    frame = std::max(frame, 0);
    if (!times.empty())
        frame = std::min(frame, static_cast<int>(times.size()) - 1);
    if (CountsTimecodeByFrames(times, scale, framesPerSecond)) {
        const int64_t rate = framesPerSecond >= 1 ? std::llround(std::min(framesPerSecond, 1e6)) : 1;
        return FormatFields(frame / rate, frame % rate);
    }
    const int64_t second = std::max<int64_t>(GetFrameTime(frame, times), 0) / scale;
    const auto first = std::lower_bound(times.begin(), times.end(), second * scale);
    return FormatFields(second, frame - (first - times.begin()));
}

int64_t GetFrameTime(int frame, const std::vector<int64_t>& times)
{
    if (times.empty())
        return 0;
    return times[std::min(static_cast<size_t>(std::max(frame, 0)), times.size() - 1)];
}

int FindNearestFrame(int64_t time, const std::vector<int64_t>& times)
{
    if (times.size() < 2)
        return 0;
    auto nearest = std::lower_bound(times.begin(), times.end(), time);
    if (nearest == times.end() || (nearest != times.begin() && time - nearest[-1] <= *nearest - time))
        nearest = std::lower_bound(times.begin(), times.end(), nearest[-1]);
    return static_cast<int>(nearest - times.begin());
}
