#include "common/session/Playing.h"

#include <algorithm>
#include <cmath>
#include <limits>

static constexpr double never = std::numeric_limits<double>::infinity();
/// Moments are rarely numbers that the computer can write down: a frame is due a little before its own.
static constexpr double rounding = 1e-3;

bool Playing::IsMoving() const
{
    return rate != 0 && std::isfinite(rate) && std::isfinite(since) && timing.HasRate();
}

/// Whoever begins outside of the range sees that frame before it is over.
Playing::Lap Playing::MakeLap(int from, double begin) const
{
    const double length =
        rate > 0 ? (timing.GetBegin(int64_t{std::max(from, last)} + 1) - timing.GetBegin(from)) / rate
                 : (std::max(from, first) - first + 1.0) * timing.GetLength() / (-2 * rate);
    return {from, begin, std::max(length, 2 * rounding)};
}

Playing::Lap Playing::FindLap(double moment) const
{
    const Lap begun = MakeLap(frame, since);
    const double behind = moment + rounding - begun.begin - begun.length;
    if (!looping || behind < 0)
        return begun;
    Lap lap = MakeLap(rate > 0 ? first : last, begun.begin + begun.length);
    lap.begin += std::floor(behind / lap.length) * lap.length;
    return lap;
}

int Playing::FindFrame(const Lap& lap, double moment) const
{
    const double passed = std::max(moment - lap.begin, 0.0) + rounding;
    if (passed >= lap.length)
        return rate > 0 ? last : first;
    if (rate > 0)
        return std::min(timing.FindFrame(timing.GetBegin(lap.from) + passed * rate),
                        std::max(lap.from, last));
    const double steps = std::floor(passed * -2 * rate / timing.GetLength());
    return static_cast<int>(std::max(lap.from - steps, double(std::min(lap.from, first))));
}

double Playing::GetBegin(const Lap& lap, int64_t which) const
{
    if (rate > 0)
        return lap.begin + (timing.GetBegin(which) - timing.GetBegin(lap.from)) / rate;
    return lap.begin + static_cast<double>(lap.from - which) * timing.GetLength() / (-2 * rate);
}

int Playing::GetFrame(double moment) const
{
    return IsMoving() ? FindFrame(FindLap(moment), moment) : frame;
}

double Playing::GetNextChange(double moment) const
{
    if (!IsMoving() || moment >= GetEnd())
        return never;
    const Lap lap = FindLap(moment);
    const int64_t due = FindFrame(lap, moment);
    return std::min(GetBegin(lap, rate > 0 ? due + 1 : due - 1), lap.begin + lap.length);
}

double Playing::GetEnd() const
{
    if (!IsMoving() || looping)
        return never;
    const Lap lap = MakeLap(frame, since);
    return lap.begin + lap.length;
}

double Playing::FindMoment(int which, double after) const
{
    if (!IsMoving())
        return never;
    Lap lap = FindLap(after);
    for (int laps = 0; laps < 2; ++laps) {
        const double end = lap.begin + lap.length, begin = GetBegin(lap, which);
        if (begin > after + rounding && begin < end - rounding)
            return begin;
        if (!looping)
            break;
        lap = FindLap(end);
    }
    return never;
}

Playing Playing::GetRest(double moment) const
{
    Playing rest = *this;
    if (since != never)
        rest.since = moment;
    if (!IsMoving())
        return rest;
    const Lap lap = FindLap(moment);
    rest.frame = FindFrame(lap, moment);
    if (moment + rounding < lap.begin + lap.length)
        rest.since = std::max(GetBegin(lap, rest.frame), lap.begin);
    return rest;
}
