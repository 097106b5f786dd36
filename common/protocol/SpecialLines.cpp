#include "common/protocol/SpecialLines.h"

#include "common/foundations/Text.h"
#include "common/protocol/FieldValues.h"
#include "common/protocol/Keywords.h"
#include "common/protocol/MovieAnnouncement.h"
#include "common/protocol/QuorvaneClientCommunication.h"
#include "common/protocol/ReceivedLine.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/ItemName.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <unordered_set>

namespace
{

SignalCentre& Signals()
{
    return SignalCentre::GetInstance();
}

int GetLastDisplayedFrame(SessionState& state, MovieIndex movieIndex)
{
    return state.playList.GetLockedEntry(movieIndex)->lastDisplayedFrame;
}

/// One announced item: its serial and number, its name and its hash, with "/" between them. The older form
/// has no serial and always a hash.
std::optional<NewMovieRecord> ReadAnnouncedMovie(const std::string& text, bool withSerial)
{
    const std::vector<std::string> parts = SplitStringOnAny(text, "/");
    const size_t first = withSerial;
    if (parts.size() != first + 3)
        return {};
    NewMovieRecord record;
    if (withSerial)
        record.registrationSerial = ParseInt(parts[0]);
    record.movieIndex = MovieIndex::FromNumber(ParseInt(parts[first]));
    const std::string &name = parts[first + 1], &hash = parts[first + 2];
    const bool isQuoted = StripQuotes(name).size() + 2 == name.size();
    if (!isQuoted || (!DecodeHash(hash, record.hash) && !(withSerial && hash == "undefined")))
        return {};
    record.fileName = ToItemName(DecodeText(name)); // downloads are named by it
    return record;
}

/// The service speaks from the room's address, or from this client's own.
bool IsFromService(const ReceivedLine& line)
{
    return line.own || line.author == line.room;
}

} // namespace

/// An item that is chosen at its beginning opens, for everybody, where this client has left it.
void ApplyChangeMovie(ReceivedLine& line)
{
    const bool isEcho = line.IsEcho();
    auto movieIndex = line.Read<MovieIndex>();
    int frame = line.Read<int>();
    // It was chosen while somebody removed it. Those who heard the choice first are left without an item too.
    if (line.state.playList.WasRemoved(movieIndex))
        movieIndex = MovieIndex_Invalid;
    if (movieIndex != MovieIndex_Invalid && !line.IsMovieThere(movieIndex))
        return;

    const int lastFrame = GetLastDisplayedFrame(line.state, movieIndex);
    const bool isLastWord =
        isEcho ? !line.AreOwnLinesUnderWay() : line.state.currentMovieIndex == MovieIndex_Invalid;
    if (line.IsOwnAndNew() && isLastWord && frame == 0 && lastFrame != 0) {
        SessionSender(line.communication).SendState(line.room, 0, lastFrame);
        frame = lastFrame;
    } else if (isEcho) {
        return;
    }
    QuorvaneClientCommunication& communication = line.communication;
    const bool hasMore = communication.HasMoreEvents();
    Signals().ChangeMovie(line.room, movieIndex, frame, hasMore);
    if (hasMore)
        communication.RunAfterEvents([&communication, room = line.room, movieIndex] {
            if (communication.GetCallback())
                Signals().CaughtUp(room, movieIndex);
        });
}

void ApplyLastFrames(ReceivedLine& line)
{
    line.Read<int>();
    std::vector<FrameIdentifier> frames;
    for (const std::string& text : line.Read<std::vector<std::string>>()) {
        const std::vector<std::string> parts = SplitStringOnAny(text, "/");
        if (parts.size() != 2)
            continue;
        const auto movieIndex = MovieIndex::FromNumber(ParseInt(parts[0]));
        if (line.IsMovieThere(movieIndex))
            frames.push_back({movieIndex, ParseInt(parts[1])});
    }
    Signals().LastFrames(line.room, frames);
}

void Apply360Settings(ReceivedLine& line)
{
    const bool on = line.Read<bool>();
    const int unused = line.Read<int>(), unused2 = line.Read<int>(), fieldOfView = line.Read<int>();
    line.state.drawingsUnderWay.roomIs360 = on;
    if (!line.IsEcho())
        Signals().CameraSettings(line.room, on, unused, unused2, fieldOfView);
}

/// Each new item comes with its mask: one that nobody has touched says nothing.
void ApplyMovieMask(ReceivedLine& line)
{
    const auto movieIndex = line.Read<MovieIndex>();
    const auto mask = line.Read<MovieMask>();
    const bool isNewestForm = line.keyword.name == line.keyword.newestName;
    if (line.IsUsable() && !(isNewestForm && mask.IsDefault()) && !line.IsEcho())
        Signals().MovieMaskReceived(line.room, movieIndex, mask);
}

void ApplyMovieZoom(ReceivedLine& line)
{
    const auto movieIndex = line.Read<MovieIndex>();
    const auto centre = line.Read<QVPoint<float>>();
    const auto scale = line.Read<float>();
    if (line.IsUsable())
        Signals().MovieZoom(line.room, movieIndex, scale, centre.x, centre.y);
}

void ApplyReplayStart(ReceivedLine& line)
{
    if (!IsFromService(line))
        return;
    line.communication.SetReplayed(line.room, true);
    Signals().ReplayStart(line.room);
}

void ApplyReplayStop(ReceivedLine& line)
{
    if (!IsFromService(line))
        return;
    line.communication.SetReplayed(line.room, false);
    Signals().ReplayStop(line.room);
}

void ApplyNewMovies(ReceivedLine& line)
{
    const bool withSerials = line.keyword.name == line.keyword.newestName;
    line.Read<int>();
    MovieAnnouncement announcement{{}, line.own, line.replayed};
    for (const std::string& text : line.Read<std::vector<std::string>>()) {
        const std::optional<NewMovieRecord> record = ReadAnnouncedMovie(text, withSerials);
        if (!record)
            return;
        announcement.records.push_back(*record);
    }
    Signals().NewMovies(line.room, line.author, announcement);
}

void ApplyPlaylist(ReceivedLine& line)
{
    line.Read<int>();
    Signals().PlaylistReceived(line.room, line.Read<std::vector<MovieIndex>>(), line.own);
}

/// Somebody takes members away, or adds some, or puts them into another order, but never two of these at
/// once. A line that seems to has crossed another one, of which its author had not heard: nothing was taken
/// away.
static std::vector<MovieIndex> KeepMembers(const std::vector<MovieIndex>& before,
                                           std::vector<MovieIndex> heard)
{
    auto next = heard.begin();
    for (const MovieIndex movie : before)
        if (next != heard.end() && movie == *next)
            ++next;
    if (next == heard.end())
        return heard;
    const std::unordered_set<MovieIndex> present(heard.begin(), heard.end());
    std::ranges::copy_if(before, std::back_inserter(heard),
                         [&](MovieIndex movie) { return !present.contains(movie); });
    return heard;
}

/// A line names all members. Whoever removes an item lacks it before the others do, so only what is shown may
/// depend on what is there: else each would take the line for another change.
void ApplySetPlaylistGroup(ReceivedLine& line)
{
    line.Read<int>();
    const auto name = line.Read<std::string>();
    std::vector<MovieIndex>& members = line.communication.GetGroupsOf(line.room)[name];
    std::vector<MovieIndex> heard;
    for (const std::string& number : line.Read<std::vector<std::string>>())
        heard.push_back(MovieIndex::FromNumber(ParseInt(number)));
    members = KeepMembers(members, std::move(heard));
    if (line.IsEcho() && line.AreOwnLinesUnderWay())
        return;
    std::vector<MovieIndex> present = members;
    std::erase_if(present, [&](MovieIndex movie) { return !line.IsMovieThere(movie); });
    Signals().SetPlaylistGroup(line.room, name, present);
}

void ApplyRemovePlaylistGroup(ReceivedLine& line)
{
    const auto name = line.Read<std::string>();
    line.communication.GetGroupsOf(line.room).erase(name);
    if (!line.IsEcho())
        Signals().RemovePlaylistGroup(line.room, name);
}

void ApplyMovieRelocate(ReceivedLine& line)
{
    const auto movieIndex = line.Read<MovieIndex>();
    const std::string name = LocalFileName(line.Read<std::string>());
    if (name.empty())
        return;
    line.Overtake("SET_MOVIE_PLAY_RANGE"); // new films end the play range that was set before
    Signals().MovieRelocate(line.room, line.author, movieIndex, name);
}

void ApplySetMoviePlayRange(ReceivedLine& line)
{
    const auto movieIndex = line.Read<MovieIndex>();
    const int in = line.Read<int>(), out = line.Read<int>();
    if (in != -1 && out != -1)
        Signals().SetMoviePlayRange(line.room, movieIndex, in, out, line.Read<bool>());
}
