// How many lines a second go out, from the call to the text, and come in, from the text to the signal. They
// are those of a lively session: strokes above all, and all that belongs to new items.
#include "benchmarks/Figure.h"
#include "common/annotations/LineDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/GuiQueue.h"
#include "common/protocol/SignalCentre.h"
#include "tests/support/RecordingCommunication.h"

#include <string>

namespace
{

constexpr int rounds = 2000;
constexpr int strokePoints = 20;
const std::string room = "key@rooms";

// Stands where a connection would: what the sender writes ends up here as text, and main hands the
// same text back through OnGroupChatBody.
class Client : public RecordingCommunication
{
public:
    using RecordingCommunication::RecordingCommunication;

    /// Lines travel as bodies of one line each.
    void QueueLine(const std::string&, const std::string& line) override
    {
        ++count;
        // Off while writing is measured, so that the time and memory for millions of kept lines
        // don't count.
        if (keep)
            bodies.push_back(line);
    }

    bool keep = true;
    size_t count = 0;
    std::vector<std::string> bodies;
};

// One round: what belongs to an item, a text, and a stroke of 20 points. Both directions are
// measured with it.
void SendRound(SessionSender& sender, const MovieListEntry& entry)
{
    sender.SendMovieInfoV21(room, 3, entry);
    sender.SendMovieSettings(room, 3, entry);
    sender.SendDisplayEntry(
        room, TextDisplayEntry("", {0, 1, 1, 0}, 5, 6, "Höher, bitte: der Himmel ist zu dunkel.", "0f3c:1"));
    sender.SendStrokeStart(room, LineDisplayEntry("", 0.5f, 0.5f, 0xFFFFFFFF, 2, "0f3c:2"));
    for (int i = 0; i < strokePoints; ++i)
        sender.SendLineMoveV10(room, "0f3c:2", 0.001f * float(i), 0.123f, 0.5f);
}

} // namespace

int main()
{
    GuiQueue::Start([] {});
    SessionHolder program;
    MovieListEntry entry;
    entry.fullPathFileName = "/media/shots/sq010/sq010_sh0040_comp_v012.mov";
    entry.codecName = "prores";
    entry.sequenceCrc = "E3069283";
    entry.inFrame = entry.outFrame = 0;
    // The lines of a round speak of movie 3, so the list gets an item with that index first.
    program.state->playList.AddRemoteMovies({{-1, "a.mov", "aa", 3}});
    Client client(program);
    SessionSender sender(client);

    // This round isn't timed. It is kept as the bodies that are read below, and their number says
    // how many lines a round has.
    SendRound(sender, entry);
    const std::vector<std::string> bodies = client.bodies;
    client.keep = false;
    client.count = 0;
    const double writing = BestMilliseconds(5, [&] {
        for (int i = 0; i < rounds; ++i)
            SendRound(sender, entry);
        // Drops what the sent lines have left among the pending echoes, so it doesn't pile up from
        // run to run.
        client.GetPendingEchoes().Forget(room);
    });
    // Holds for one run in either direction: were a round 24 lines, 2,000 rounds would be 48,000.
    const double lines = double(rounds) * double(bodies.size());
    PrintAtLeast("protocol.write", lines / writing * 1000, "lines/s", 300'000);

    size_t heard = 0;
    const SignalConnection connections[] = {
        SignalCentre::GetInstance().LineMove.Connect([&](auto&&...) { ++heard; }),
        SignalCentre::GetInstance().ColourSettingsReceived.Connect([&](auto&&...) { ++heard; }),
        SignalCentre::GetInstance().MovieInfo.Connect([&](auto&&...) { ++heard; })};
    const double reading = BestMilliseconds(5, [&] {
        for (int i = 0; i < rounds; ++i) {
            for (const std::string& body : bodies)
                client.OnGroupChatBody("key@rooms/ann", body);
            // Runs what the round has left for the GUI thread, so that this work is part of the
            // time and the queue starts each round empty.
            while (GuiQueue::RunNext()) {
            }
        }
    });
    // Of each round 20 points, one set of colour settings and one movie info have to be heard: 5 *
    // 2,000 * 22 = 220,000. A line that was dropped would otherwise look like speed.
    if (heard != size_t(5 * rounds * (strokePoints + 2)))
        return 1;
    PrintAtLeast("protocol.parse", lines / reading * 1000, "lines/s", 300'000);
}
