#include "widgets/session/PositionText.h"

#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/session/MovieListEntry.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

namespace
{

constexpr size_t longestField = 12;

/// The numbers between the colons, of which only the last may have decimals. Empty for any other text. Some
/// programs write the last colon of a timecode as a semicolon.
std::vector<double> ReadFields(const std::string& text, bool withDecimals)
{
    std::vector<double> fields;
    for (size_t begin = 0; begin <= text.size();) {
        const size_t end = std::min(text.find_first_of(":;", begin), text.size());
        const std::string field = text.substr(begin, end - begin);
        const char* const allowed = withDecimals && end == text.size() ? "0123456789." : "0123456789";
        if (field.empty() || field.size() > longestField || field.find_first_not_of(allowed) != field.npos ||
            std::ranges::count(field, '.') > 1 || !ParseNumber(field, fields.emplace_back()))
            return {};
        begin = end + 1;
    }
    return fields;
}

double ToSeconds(const std::vector<double>& fields)
{
    double seconds = 0;
    for (const double field : fields)
        seconds = seconds * 60 + field;
    return seconds;
}

std::optional<int> IfInItem(double frame, const MovieListEntry& item)
{
    return frame >= 0 && frame < item.totalFrames ? std::optional(static_cast<int>(frame)) : std::nullopt;
}

std::optional<int> FindFrameOfTime(double seconds, const MovieListEntry& item)
{
    const std::vector<int64_t>& times = item.frameTimes;
    if (times.empty() || item.durationScale <= 0)
        return IfInItem(std::round(seconds * item.framesPerSecond), item);
    const double time = seconds * item.durationScale;
    const double frameLength = item.framesPerSecond > 0 ? item.durationScale / item.framesPerSecond : 1;
    if (time >= static_cast<double>(times.back()) + frameLength * 0.99)
        return std::nullopt;
    return IfInItem(FindNearestFrame(std::llround(time), times), item);
}

/// The last field counts from the first frame of its second. Where that second has no such frame, it is taken
/// as a length of time.
std::optional<int> FindFrameOfTimecode(double seconds, double frames, const MovieListEntry& item)
{
    const std::vector<int64_t>& times = item.frameTimes;
    if (CountsTimecodeByFrames(times, item.durationScale, item.framesPerSecond))
        return IfInItem(
            FindCountedFrame(seconds, frames, item.framesPerSecond, IsNonDropTimecode(item.startTimecode)),
            item);
    const auto findFirstFrame = [&](double second) {
        const double start = second * item.durationScale;
        const auto isEarlier = [&](int64_t time) { return static_cast<double>(time) < start; };
        return static_cast<double>(std::ranges::partition_point(times, isEarlier) - times.begin());
    };
    if (const double frame = findFirstFrame(seconds) + frames; frame < findFirstFrame(seconds + 1))
        return IfInItem(frame, item);
    return item.framesPerSecond > 0 ? FindFrameOfTime(seconds + frames / item.framesPerSecond, item)
                                    : std::nullopt;
}

} // namespace

std::optional<int> FindFrameOfPosition(const std::string& text, TimeDisplay mode, const MovieListEntry& item)
{
    std::string position = TrimWhiteSpace(text);
    if (mode == TimeDisplay_Time)
        std::ranges::replace(position, ',', '.'); // "00:01:02,500", as subtitle files have it
    std::vector<double> fields = ReadFields(position, mode == TimeDisplay_Time);
    const size_t mostFields = mode == TimeDisplay_Time ? 3 : mode == TimeDisplay_Timecode ? 4 : 1;
    if (fields.empty() || fields.size() > mostFields)
        return std::nullopt;
    if (mode == TimeDisplay_Time)
        return FindFrameOfTime(ToSeconds(fields), item);
    const double last = fields.back();
    fields.pop_back();
    return mode == TimeDisplay_Timecode ? FindFrameOfTimecode(ToSeconds(fields), last, item)
                                        : IfInItem(last - 1, item);
}
