#pragma once

#include "common/annotations/FrameIdentifier.h"
#include "common/annotations/Geometry.h"
#include "common/foundations/Timing.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

class MovieMask;
class QuorvaneClientCommunication;
class SessionState;
struct AspectRatioModifiers;
struct ColourSettings;
struct DrawingCamera;
struct Keyword;
struct RemoteMovieInfo;
struct ServerEvent;
struct StereoDisplaySettings;

/// A line that has come in: its fields are read one after another, as the newest form of the keyword has
/// them. What an older form lacks keeps the value of a new record.
///
/// Any participant may have written anything, so reading never fails. A text that is no number reads as 0. A
/// field without which the line makes no sense, or a number beyond its type, makes the whole line unusable.
class ReceivedLine
{
public:
    ReceivedLine(const Keyword& keyword, const ServerEvent& event, bool replayed, SessionState& state,
                 QuorvaneClientCommunication& communication);

    const Keyword& keyword;
    const std::string& room;
    const std::string& author;
    const bool own;
    const bool replayed;
    SessionState& state;
    QuorvaneClientCommunication& communication;

    /// By the rules of the table: field count, own lines, items that are not there, echoes.
    bool ShallBeApplied();
    /// An own line that says once more what was said last. Call it only once: it changes the queue of echoes.
    bool IsEcho();
    bool IsOwnAndNew() const { return own && !replayed; } ///< this client has sent it on this visit
    bool AreOwnLinesUnderWay() const;                     ///< about the same thing
    /// Own lines of the other keyword about the same drawing or item come after this one, and so count when
    /// they return.
    void Overtake(std::string_view other) const;
    std::string GetObjectId() const; ///< of a line about a drawing; it is not read by this
    bool IsMovieThere(MovieIndex movieIndex) const;

    template <class Value> Value Read()
    {
        Value value{};
        Read(value);
        return value;
    }
    void Read(bool& value);
    void Read(int& value);
    void Read(uint32_t& value);
    void Read(MovieIndex& movie);
    template <class Mode>
    requires std::is_enum_v<Mode>
    void Read(Mode& mode)
    {
        int number = mode;
        Read(number);
        mode = static_cast<Mode>(number);
    }
    void Read(int64_t& value);
    void Read(float& value);
    void Read(std::string& value);
    void Read(Stopwatch& since) { since = received; } ///< the line has come; this is no field of it
    void Read(std::vector<std::string>& rest);        ///< the list at the end, as it came
    void Read(std::vector<MovieIndex>& movies);       ///< the same as movie indexes: those that are there

    void Read(FrameIdentifier& place);
    void Read(QVPoint<float>& point);
    void Read(QVBox2<float>& box);
    void Read(DrawingCamera& camera);
    void Read(RemoteMovieInfo& info);
    void Read(ColourSettings& settings);
    void Read(AspectRatioModifiers& modifiers);
    void Read(MovieMask& mask);
    void Read(StereoDisplaySettings& settings);

    /// Whether every field that was read was valid.
    bool IsUsable() const { return usable; }

private:
    bool HasRightFieldCount() const;
    bool NamesKnownMovie() const;
    template <class... Values> void ReadAll(Values&... values) { (Read(values), ...); }
    const std::string* Next();

    const std::vector<std::string>& tokens;
    const Stopwatch& received;
    size_t field = 0; ///< in the keyword's fields
    size_t token = 1;
    bool usable = true;
};
