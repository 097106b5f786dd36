#include "widgets/media/TwoWayReader.h"

#include "common/foundations/Timing.h"
#include "widgets/media/PictureMemory.h"

#include <algorithm>
#include <optional>
#include <utility>

TwoWayReader::TwoWayReader(MovieReader& reader, std::function<std::unique_ptr<MovieReader>()> openAgain,
                           int start)
    : reader(reader), before(reader.GetFrameBytes(), std::move(openAgain), GetFreeMemory, start)
{
}

MovieFrame TwoWayReader::Give(MovieFrame frame, bool isFromReader)
{
    if (!frame)
        return frame;
    if (isFromReader)
        before.Add(frame);
    else
        frame.passage = reader.GetPassage();
    FollowWay(frame, isFromReader);
    lastGiven = frame.index;
    lastGivenAt = Stopwatch::NowMs();
    isPrepared = false;
    isAtReader = isFromReader;
    return frame;
}

/// While somebody looks at a frame, the reader gives the next ones unasked.
void TwoWayReader::FollowWay(const MovieFrame& frame, bool isFromReader)
{
    if (way.empty() || !isFromReader || way.back().index + 1 != frame.index)
        return way.clear();
    way.erase(way.begin());
    way.push_back(frame);
    way.back().picture = GiveBackAfterUse(*frame.picture);
}

MovieFrame TwoWayReader::Seek(int frame, bool playing, const Cancelled& cancelled)
{
    constexpr int smallStep = 24;
    const bool isBack = frame < lastGiven && lastGiven - frame <= smallStep;
    const bool isAtHand = reader.CanGoOnWith(frame);
    if (!playing && (isBack || before.Find(frame))) {
        before.GoBackTo(frame, std::max(frame, lastGiven), std::exchange(way, {}));
        MovieFrame found = isAtHand ? MovieFrame() : before.WaitFor(frame, cancelled);
        if (found || (cancelled && cancelled()))
            return Give(std::move(found), false);
    } else if (playing || !isAtHand) {
        // Whoever has gone back and moves on a little comes to frames that are just being decoded.
        const bool mayCome = !playing && !isAtReader && frame > lastGiven;
        MovieFrame found = mayCome ? before.WaitFor(frame, cancelled) : MovieFrame();
        if (found || (mayCome && cancelled && cancelled()))
            return Give(std::move(found), false);
        before.Rest();
    }
    // Keeping frames takes time, which nobody has who jumps on and on.
    constexpr double shortLook = 1000;
    const bool isPassing = playing || Stopwatch::NowMs() - lastGivenAt < shortLook;
    return isPassing ? Give(reader.Seek(frame, cancelled), true) : Jump(frame, cancelled);
}

/// Whoever looks at the frame may step back from it, to those that have been decoded on the way.
MovieFrame TwoWayReader::Jump(int frame, const Cancelled& cancelled)
{
    std::optional<int> first;
    std::vector<MovieFrame> frames;
    const auto keep = [&](const MovieFrame& passed) {
        if (!first)
            first = frame - before.CountWorthKnowing(frame - (passed.index - passed.way));
        if (!frames.empty() && frames.back().index + 1 != passed.index)
            frames.clear(); // some were left out
        if (passed.index > *first)
            frames.push_back(passed);
    };
    MovieFrame found = Give(reader.Seek(frame, cancelled, keep), true);
    if (!found)
        return found;
    keep(found);
    for (MovieFrame& each : frames)
        each.picture = GiveBackAfterUse(*each.picture);
    way = std::move(frames);
    return found;
}

MovieFrame TwoWayReader::Read(int frame, bool playing, const Cancelled& cancelled)
{
    if (frame != lastGiven + 1) {
        // Whoever plays backwards and turns round has not seen the last frames given out.
        const bool isTurning = playing && frame > lastGiven && !isAtReader && CanPlayOn();
        MovieFrame found = isTurning ? before.Find(frame) : MovieFrame();
        return found ? Give(std::move(found), false) : Seek(frame, playing, cancelled);
    }
    if (isAtReader || reader.CanGoOnWith(frame)) {
        if (playing) {
            way.clear();
            if (reader.IsLarge()) // keeping frames would slow it down
                before.Rest();
            else
                before.PlayOn();
        }
        return Give(reader.Read(frame), true);
    }
    MovieFrame found = before.WaitFor(frame, cancelled);
    if (found || (cancelled && cancelled()))
        return Give(std::move(found), false);
    return Give(reader.Seek(frame, cancelled), true);
}

MovieFrame TwoWayReader::SeekToGoBack(int frame, const Cancelled& cancelled)
{
    if (reader.CanGoOnWith(frame))
        return Seek(frame, false, cancelled);
    before.GoBackTo(frame, frame);
    MovieFrame found = before.WaitFor(frame, cancelled);
    if (found || (cancelled && cancelled()))
        return Give(std::move(found), false);
    return Give(reader.Seek(frame, cancelled), true);
}

bool TwoWayReader::CanPlayOn() const
{
    constexpr double longestWay = 15000; // in milliseconds: the sound is kept a little longer
    if (isAtReader)
        return true;
    const int end = before.GetEnd(lastGiven + 1);
    return reader.CanGoOnWith(end) && lastGiven >= reader.GetStartOfPassage() &&
           reader.GetFrameTime(end) - reader.GetFrameTime(lastGiven) < longestWay;
}

bool TwoWayReader::Settle(bool maySoonStepBack, const Cancelled& cancelled)
{
    const double shortRest = way.empty() ? 200 : 20; // who has looked before the jump will look again
    constexpr double longRest = 60000;
    constexpr int nearStart = 24; // these frames come quickly, and films are opened there
    const double rested = Stopwatch::NowMs() - lastGivenAt;
    if (before.IsResting() &&
        (!maySoonStepBack || isPrepared || lastGiven < nearStart || rested >= longRest)) {
        way.clear();
        return true;
    }
    if (rested < shortRest)
        return false;
    std::vector<MovieFrame> known = std::exchange(way, {});
    if (!std::exchange(isPrepared, true) && before.IsResting())
        before.Prepare(lastGiven, std::move(known));
    if (before.IsDecoding())
        return false;
    const bool isLong = rested >= longRest;
    if (isLong ? !isAtReader : !CanPlayOn())
        isAtReader = static_cast<bool>(reader.Seek(lastGiven, cancelled));
    if (isLong && isAtReader)
        before.Rest();
    return isLong;
}

void TwoWayReader::Rest()
{
    way.clear();
    before.Rest();
    reader.Rest();
}

void TwoWayReader::Leave()
{
    Rest();
    lastGiven = -1;
}
