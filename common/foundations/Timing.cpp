/*
 * Converts between frame indices, times and timecode texts of a film, and holds a small stopwatch.
 * FrameNumbers derives the counting rate and the left-out numbers from a frame rate;
 * FormatTimecode uses them to go from frame to text, FindCountedFrame to go back, and
 * ContinueTimecode chains both. CountsTimecodeByFrames picks between counting and following the
 * clock. Lists of times are searched by halving, so they must be in ascending order.
 */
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

/// 23.976, 29.97, 47.952, 59.94: a thousandth slower than the number that is counted to.
bool IsVideoSpeed(double framesPerSecond)
{
    const double counted = std::round(framesPerSecond);
    const bool isKnown = std::fmod(counted, 24) == 0 || std::fmod(counted, 30) == 0;
    // The tolerance tells neighbours apart: 30 / 1.001 is 29.970, so 29.97 passes while 30 is 0.03
    // away and fails. A rate that rounds to 0 would pass the remainder test, hence the check above
    // 0.
    return counted > 0 && isKnown && std::fabs(framesPerSecond - counted / 1.001) < 0.01;
}

/// How the frames of a film are numbered. So that its timecodes keep to the clock, those of 29.97 and 59.94
/// frames a second leave out the first numbers of each minute, but not of every tenth ("drop frame"). Those
/// of a non-drop film count on.
struct FrameNumbers {
    int64_t perSecond = 1;
    int64_t leftOut = 0;

    FrameNumbers(double framesPerSecond, bool isNonDrop)
    {
        // Rates below 1, and NaN, keep 1 frame a second, so the divisions in FormatTimecode have
        // no zero divisor. The upper bound keeps the rounding within range.
        if (framesPerSecond >= 1)
            perSecond = std::llround(std::min(framesPerSecond, 1e6));
        // Gives 2 numbers a minute at 29.97 and 4 at 59.94. 23.976 and 47.952 are speeds of video
        // too, but 24 and 48 are no multiples of 30, so they leave out none.
        if (!isNonDrop && IsVideoSpeed(framesPerSecond) && perSecond % 30 == 0)
            leftOut = perSecond / 15;
    }
};

} // namespace

void Stopwatch::Start()
{
    started = NowMs();
    stopped = -1;
}

void Stopwatch::Stop()
{
    // A second call keeps the first reading; a negative value means the watch is still running.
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
    // Rounding the whole before splitting it lets 59.9996 seconds carry over to 00:01:00.000. The
    // sign is dropped when nothing but zeros would follow it.
    const auto milliseconds = static_cast<int64_t>(std::llround(std::fabs(seconds) * 1000));
    return FormatText("%s%02ld:%02ld:%02ld.%03ld", seconds < 0 && milliseconds > 0 ? "-" : "",
                      long(milliseconds / 3600000), long(milliseconds / 60000 % 60),
                      long(milliseconds / 1000 % 60), long(milliseconds % 1000));
}

bool CountsTimecodeByFrames(const std::vector<int64_t>& times, int64_t scale, double framesPerSecond)
{
    // FormatTimecode relies on this answer: past it, the list has entries and the scale it divides
    // by is positive.
    if (times.empty() || scale <= 0)
        return true;
    const double seconds = static_cast<double>(times.back() - times.front()) / static_cast<double>(scale);
    // Between n times lie n - 1 frame durations. A single time spans nothing, gives 0 and so
    // follows the clock.
    const double average = seconds > 0 ? static_cast<double>(times.size() - 1) / seconds : 0;
    return IsVideoSpeed(framesPerSecond) && IsVideoSpeed(average) &&
           std::round(average) == std::round(framesPerSecond);
}

double FindCountedFrame(double seconds, double frames, double framesPerSecond, bool isNonDrop)
{
    const FrameNumbers numbers(framesPerSecond, isNonDrop);
    const double minutes = std::floor(seconds / 60);
    const auto leftOut = static_cast<double>(numbers.leftOut);
    // Those numbers do not exist at the start of such a minute: at 29.97, 00:01:00;00 is raised to
    // 00:01:00;02, and both give 1800 + 2 - 2 = frame 1800.
    if (std::fmod(seconds, 60) == 0 && std::fmod(minutes, 10) != 0)
        frames = std::max(frames, leftOut);
    // Nine minutes of every ten leave numbers out: one hour at 29.97 is 108000 - 2 * (60 - 6) =
    // 107892 frames.
    return seconds * static_cast<double>(numbers.perSecond) + frames -
           leftOut * (minutes - std::floor(minutes / 10));
}

std::string FormatTimecode(int frame, const std::vector<int64_t>& times, int64_t scale,
                           double framesPerSecond, bool isNonDrop)
{
    frame = std::max(frame, 0);
    if (!times.empty())
        frame = std::min(frame, static_cast<int>(times.size()) - 1);
    if (CountsTimecodeByFrames(times, scale, framesPerSecond)) {
        const auto [perSecond, leftOut] = FrameNumbers(framesPerSecond, isNonDrop);
        const int64_t inMinute = 60 * perSecond - leftOut;
        const int64_t inTenMinutes = 10 * inMinute + leftOut;
        // The first of ten minutes is longer by the numbers it keeps, so these are taken off
        // before dividing. At 29.97 a minute has 1798 frames and ten have 17982: frame 1799 is
        // still in minute 0 and reads 00:00:59:29, frame 1800 gives 1, becomes number 1802 and
        // reads 00:01:00:02.
        const int64_t minutesBegun = std::max<int64_t>(frame % inTenMinutes - leftOut, 0) / inMinute;
        const int64_t number = frame + leftOut * (frame / inTenMinutes * 9 + minutesBegun);
        return FormatFields(number / perSecond, number % perSecond);
    }
    const int64_t second = std::max<int64_t>(GetFrameTime(frame, times), 0) / scale;
    // With a time every 40 and a scale of 1000, frame 30 lies at 1200, in second 1, whose first
    // frame is 25; the last field is 5.
    const auto first = std::lower_bound(times.begin(), times.end(), second * scale);
    return FormatFields(second, frame - (first - times.begin()));
}

bool IsNonDropTimecode(const std::string& timecode)
{
    return !timecode.empty() && timecode.find(';') == std::string::npos;
}

std::string ContinueTimecode(const std::string& start, int frame, double framesPerSecond)
{
    constexpr std::string_view pattern = "00:00:00:00";
    const auto matches = [](char character, char expected) {
        return expected == '0' ? character >= '0' && character <= '9' : character == ':' || character == ';';
    };
    // The lengths are compared as well, so a longer or shorter text is refused and the fixed
    // places read below exist.
    if (!std::ranges::equal(start, pattern, matches))
        return "";
    const auto field = [&](size_t place) { return (start[place] - '0') * 10 + start[place + 1] - '0'; };
    const int seconds = (field(0) * 60 + field(3)) * 60 + field(6);
    constexpr double day = 24 * 60 * 60;
    const bool isNonDrop = IsNonDropTimecode(start);
    const double number = FindCountedFrame(seconds, field(9), framesPerSecond, isNonDrop) + frame;
    // A day at 29.97 has 2592000 - 2592 = 2589408 frames; one frame after 23:59:59;29 is exactly
    // that many, and the remainder 0 starts again at 00:00:00:00.
    const double numberInDay = std::fmod(number, FindCountedFrame(day, 0, framesPerSecond, isNonDrop));
    // The empty list selects counting and sets no upper bound for the frame; the scale of 0 is not
    // divided by.
    return FormatTimecode(static_cast<int>(numberInDay), {}, 0, framesPerSecond, isNonDrop);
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
    // Stepping back is possible here: the list has at least two times, and the beginning is ruled
    // out. The second search leads to the first of several equal times.
    if (nearest == times.end() || (nearest != times.begin() && time - nearest[-1] <= *nearest - time))
        nearest = std::lower_bound(times.begin(), times.end(), nearest[-1]);
    return static_cast<int>(nearest - times.begin());
}
