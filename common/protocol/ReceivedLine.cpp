#include "common/protocol/ReceivedLine.h"

#include "common/foundations/Text.h"
#include "common/protocol/DrawingLines.h"
#include "common/protocol/FieldValues.h"
#include "common/protocol/Keywords.h"
#include "common/protocol/QuorvaneClientCommunication.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/SessionState.h"
#include "common/session/StereoDisplaySettings.h"

#include <cmath>

ReceivedLine::ReceivedLine(const Keyword& keyword, const ServerEvent& event, bool replayed,
                           SessionState& state, QuorvaneClientCommunication& communication)
    : keyword(keyword), room(event.room), author(event.jid),
      own(event.jid == communication.UserIdForGroupChatId(event.room)), replayed(replayed), state(state),
      communication(communication), tokens(event.tokens), received(event.since)
{
}

bool ReceivedLine::ShallBeApplied()
{
    if (!HasRightFieldCount())
        return false;
    if (own && (keyword.ownLine == OwnLine::Ignored || (keyword.ownLine == OwnLine::Replayed && !replayed)))
        return false;
    if (keyword.ownLine == OwnLine::Echo && IsEcho())
        return false;
    if (NamesKnownMovie())
        return true;
    DropDrawing(*this);
    return false;
}

bool ReceivedLine::HasRightFieldCount() const
{
    const size_t given = tokens.size() - 1;
    if (keyword.fields.ends_with('*'))
        return given >= keyword.fieldCount;
    if (!keyword.fields.ends_with('+'))
        return given == keyword.fieldCount;
    // The first field tells how many follow; the list at the end may be empty.
    return given + 1 >= keyword.fieldCount && ParseLongInt(tokens[1]) == static_cast<int64_t>(given) - 1;
}

bool ReceivedLine::NamesKnownMovie() const
{
    const size_t place = keyword.fields.find('M'); // no field is missing before it
    return place == std::string_view::npos ||
           IsMovieThere(MovieIndex::FromNumber(ParseInt(tokens[place + 1])));
}

bool ReceivedLine::IsMovieThere(MovieIndex movieIndex) const
{
    return movieIndex != MovieIndex_Invalid && state.playList.IsMovieIndexValid(movieIndex);
}

bool ReceivedLine::IsEcho()
{
    return communication.GetPendingEchoes().IsEcho(room, keyword, tokens, IsOwnAndNew());
}

bool ReceivedLine::AreOwnLinesUnderWay() const
{
    return communication.GetPendingEchoes().IsWaiting(room, keyword, tokens);
}

void ReceivedLine::Overtake(std::string_view other) const
{
    communication.GetPendingEchoes().IsEcho(room, *FindKeyword(other), tokens, false);
}

std::string ReceivedLine::GetObjectId() const
{
    return ToValidUtf8(StripQuotes(tokens[1]));
}

/// The next field; null when this form of the keyword lacks it.
const std::string* ReceivedLine::Next()
{
    return keyword.fields[field++] == '-' ? nullptr : &tokens[token++];
}

void ReceivedLine::Read(bool& value)
{
    if (const std::string* text = Next())
        value = *text == "1";
}

void ReceivedLine::Read(int& value)
{
    const bool isUnsigned = keyword.fields[field] == 'u';
    if (const std::string* text = Next())
        value = isUnsigned ? static_cast<int>(ParseLongInt(*text)) : ParseInt(*text);
}

void ReceivedLine::Read(uint32_t& value)
{
    int number = static_cast<int>(value);
    Read(number);
    value = static_cast<uint32_t>(number);
}

void ReceivedLine::Read(MovieIndex& movie)
{
    movie = MovieIndex::FromNumber(Read<int>());
}

void ReceivedLine::Read(int64_t& value)
{
    if (const std::string* text = Next())
        value = ParseLongInt(*text);
}

void ReceivedLine::Read(float& value)
{
    const std::string* text = Next();
    if (!text)
        return;
    value = ParseFloat(*text);
    usable = usable && std::isfinite(value);
}

void ReceivedLine::Read(std::string& value)
{
    const char kind = keyword.fields[field];
    const std::string* text = Next();
    if (!text)
        return;
    if (kind == 't')
        value = DecodeText(*text);
    else if (kind == 'd')
        value = ToValidUtf8(StripQuotes(*text));
    else if (!DecodeHash(*text, value) && kind == 'h')
        usable = false;
}

void ReceivedLine::Read(std::vector<std::string>& rest)
{
    rest.assign(tokens.begin() + static_cast<std::ptrdiff_t>(token), tokens.end());
}

void ReceivedLine::Read(std::vector<MovieIndex>& movies)
{
    for (; token < tokens.size(); ++token)
        if (const auto movieIndex = MovieIndex::FromNumber(ParseInt(tokens[token])); IsMovieThere(movieIndex))
            movies.push_back(movieIndex);
}

void ReceivedLine::Read(FrameIdentifier& place)
{
    ReadAll(place.movieIndex, place.frame);
}

void ReceivedLine::Read(QVPoint<float>& point)
{
    ReadAll(point.x, point.y);
}

void ReceivedLine::Read(QVBox2<float>& box)
{
    ReadAll(box.x1, box.y1, box.x2, box.y2);
}

void ReceivedLine::Read(DrawingCamera& camera)
{
    ReadAll(camera.pitch, camera.yaw, camera.fov);
}

void ReceivedLine::Read(RemoteMovieInfo& info)
{
    ReadAll(info.movieIndex, info.width, info.height, info.totalFrames, info.durationScale, info.duration,
            info.framesPerSecond, info.fileSize, info.shotgunVersionId, info.shotgunProjectId,
            info.shotgunSource, info.codecName, info.fullPathFileName);
}

void ReceivedLine::Read(ColourSettings& settings)
{
    ReadAll(settings.linearToLog, settings.offsetAll, settings.offsetRed, settings.offsetGreen,
            settings.offsetBlue, settings.multiplierRed, settings.multiplierGreen, settings.multiplierBlue,
            settings.saturation, settings.brightness, settings.gamma, settings.contrast, settings.enabled,
            settings.applyColourGradingChangesToAllMovies, settings.activeChannels, settings.tint,
            settings.invert, settings.colourRange);
}

void ReceivedLine::Read(AspectRatioModifiers& modifiers)
{
    QVPoint<float> source, target;
    ReadAll(modifiers.enabled, source, target);
    modifiers.Set(source.x, source.y, target.x, target.y);
}

void ReceivedLine::Read(MovieMask& mask)
{
    const auto flag = Read<bool>();
    mask.SetApplyToAllMovies(flag);
    mask.SetEnabled(Read<bool>());
    mask.SetAlpha(Read<float>());
    const auto ratio = Read<QVPoint<float>>();
    mask.SetRatio(ratio.x, ratio.y);
    mask.SetScaleFactor(Read<float>());
    const auto centre = Read<QVPoint<float>>();
    mask.SetCenter(centre.x, centre.y);
}

void ReceivedLine::Read(StereoDisplaySettings& settings)
{
    ReadAll(settings.imageConvergence, settings.overlayConvergence); // everybody chooses their own eyes
}
