#include "widgets/media/TwoWayReader.h"

#include "common/foundations/Timing.h"

#include <algorithm>
#include <utility>

TwoWayReader::TwoWayReader(MovieReader& reader, std::function<std::unique_ptr<MovieReader>()> openAgain)
    : reader(reader), before(reader.GetFrameBytes(), std::move(openAgain))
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
    lastGiven = frame.index;
    lastGivenAt = Stopwatch::NowMs();
    isPrepared = false;
    isAtReader = isFromReader;
    return frame;
}

MovieFrame TwoWayReader::Seek(int frame, bool playing, const Cancelled& cancelled)
{
    constexpr int smallStep = 24;
    const bool isBack = frame < lastGiven && lastGiven - frame <= smallStep;
    const bool isAtHand = reader.CanGoOnWith(frame);
    if (!playing && (isBack || before.Find(frame))) {
        before.GoBackTo(frame, std::max(frame, lastGiven));
        MovieFrame found = isAtHand ? MovieFrame() : before.WaitFor(frame, cancelled);
        if (found || (cancelled && cancelled()))
            return Give(std::move(found), false);
    } else if (playing || !isAtHand) {
        before.Rest();
    }
    return Give(reader.Seek(frame, cancelled), true);
}

MovieFrame TwoWayReader::Read(int frame, bool playing, const Cancelled& cancelled)
{
    if (frame != lastGiven + 1) {
        // Who plays backwards and turns round has not seen the last frames given out.
        const bool isTurning = playing && frame > lastGiven && !isAtReader && CanPlayOn();
        MovieFrame found = isTurning ? before.Find(frame) : MovieFrame();
        return found ? Give(std::move(found), false) : Seek(frame, playing, cancelled);
    }
    if (isAtReader || reader.CanGoOnWith(frame)) {
        if (playing)
            before.Rest();
        return Give(reader.Read(frame), true);
    }
    MovieFrame found = before.WaitFor(frame, cancelled);
    if (found || (cancelled && cancelled()))
        return Give(std::move(found), false);
    return Give(reader.Seek(frame, cancelled), true);
}

MovieFrame TwoWayReader::SeekToGoBack(int frame, const Cancelled& cancelled)
{
    if (reader.CanGoOnWith(frame) || before.Find(frame) || before.IsDecoding())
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
    constexpr double shortRest = 200;
    constexpr double longRest = 60000;
    constexpr int nearStart = 24; // these frames come quickly, and films are opened there
    const double rested = Stopwatch::NowMs() - lastGivenAt;
    if (before.IsResting() && (!maySoonStepBack || isPrepared || lastGiven < nearStart || rested >= longRest))
        return true;
    if (rested < shortRest)
        return false;
    if (!std::exchange(isPrepared, true) && before.IsResting())
        before.Prepare(lastGiven);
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
    before.Rest();
    reader.Rest();
}

void TwoWayReader::Leave()
{
    Rest();
    lastGiven = -1;
}
