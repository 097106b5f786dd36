// Clocks, and the texts and frames that belong to times of a film.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

/// Starts when made; `Stop` holds the reading.
class Stopwatch
{
public:
    Stopwatch() { Start(); }
    void Start();
    void Stop();
    double GetElapsedMs() const;
    double ElapsedSeconds() const { return GetElapsedMs() / 1000; }

    /// The steady clock; only the difference of two readings has a meaning.
    static double NowMs();

private:
    double started = 0;
    double stopped = -1;
};

/// "hh:mm:ss.mmm" of numerator / denominator seconds, rounded first; "00:00:00.000" when either is 0.
std::string FormatTimeHMS(int64_t numerator, int64_t denominator);

/// Whether a timecode counts frames at the rounded rate, and not the seconds of the clock: without times, and
/// where all frames come at a speed of video, such as 23.976 or 29.97 a second, as in editing programs and
/// burnt into the picture. A sequence with films of other rates follows the clock.
bool CountsTimecodeByFrames(const std::vector<int64_t>& times, int64_t scale, double framesPerSecond);

/// The frame with that timecode, where frames are counted. A number that the count leaves out leads to the
/// next one.
double FindCountedFrame(double seconds, double frames, double framesPerSecond, bool isNonDrop = false);

/// "hh:mm:ss:ff". Unless frames are counted, the seconds come from the frame's time, the last field counts
/// from the first frame of that second, so every frame has a timecode of its own at any rate. Counted
/// at 29.97 or 59.94 a second, it leaves out numbers to keep to the clock, except for a non-drop film.
std::string FormatTimecode(int frame, const std::vector<int64_t>& times, int64_t scale,
                           double framesPerSecond, bool isNonDrop = false);

/// A semicolon before the frames says that its numbers are left out to keep to the clock ("drop frame").
/// False without a timecode.
bool IsNonDropTimecode(const std::string& timecode);

/// The timecode of a frame in a film that stores one for its first frame. It begins anew after a day. Empty
/// when the stored one cannot be read.
std::string ContinueTimecode(const std::string& start, int frame, double framesPerSecond);

/// 0 for an empty list; the first time for a negative frame, the last for one past the end.
int64_t GetFrameTime(int frame, const std::vector<int64_t>& times);

/// The nearest time's index, on a tie the earlier; 0 for fewer than two times.
int FindNearestFrame(int64_t time, const std::vector<int64_t>& times);
