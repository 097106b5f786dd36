// How long a late participant waits for a session with a long history, and how long a change travels from one
// participant to the other.
#include "benchmarks/Figure.h"
#include "benchmarks/common/operations/SessionFiles.h"
#include "common/foundations/Timing.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/ReviewClient.h"
#include "tests/support/SessionServer.h"
#include "tests/support/TestHome.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr int historyLines = 50'000;
// An odd number, so the median is one measured value: times[100], with 100 values on either side.
constexpr int changes = 201;
const std::string room = "abc@conference.localhost";

/// The history of a long session as a late participant gets it: items, how they are looked at, and strokes.
std::string MakeHistory()
{
    constexpr int items = 200, strokePoints = 40;
    std::vector<std::string> lines;
    std::string order = "PLAYLIST;" + std::to_string(items);
    for (int each = 0; each < items; ++each) {
        const std::string number = std::to_string(each);
        lines.push_back("NEW_MOVIES_V13;1;" + number + "/" + number + "/\"shot" + number + ".mov\"/16#" +
                        number);
        order += ";" + number;
    }
    lines.push_back(order);
    // Each turn adds 3 lines and 40 points. After the 201 lines above, 1,159 turns make 50,038
    // lines; the loop below takes only the first 50,000.
    for (int stroke = 0; static_cast<int>(lines.size()) < historyLines; ++stroke) {
        const std::string movie = std::to_string(stroke % items),
                          id = "\"0f3c:" + std::to_string(stroke) + "\"";
        lines.push_back("STATE;0;" + std::to_string(stroke % 90));
        lines.push_back("COLOUR_SETTINGS_V27;" + movie + ";0;0.5;0;0;0;0;0;0;0;0;0;0;1;0;0;0;0;0");
        lines.push_back("LINE_START_V26;" + id + ";" + movie + ";" + std::to_string(stroke % 90) +
                        ";0.500;0.500;255;2;-99999;-99999;90");
        // The places run from 0.100 to 0.880, always with three digits, so they can simply be put
        // behind "0.".
        for (int point = 0; point < strokePoints; ++point)
            lines.push_back("LINE_MOVE_V10;" + id + ";0." + std::to_string(100 + 20 * point) + ";0.500;0.50");
    }
    std::string history = "REPLAY_START_V13\r\n";
    for (int line = 0; line < historyLines; ++line)
        history += "key@rooms/ben;" + lines[static_cast<size_t>(line)] + "\r\n";
    return history;
}

void MeasureReplay()
{
    const std::string history = MakeHistory();
    const double time = BestMilliseconds(3, [&] {
        HeadlessSession<RecordingCommunication> session("key@rooms");
        SessionState& state = *session.controller->GetState();
        // Nobody joins a room here, so the phase in which a history is awaited is set by hand.
        state.phase = SessionPhase::Entering;
        session.communication.OnGroupChatBody("key@rooms", history);
        session.communication.OnGroupChatBody("key@rooms", "REPLAY_STOP_V13\r\n");
        GuiQueue::RunUntil([&] { return state.IsSessionActive(); }, std::chrono::seconds(60));
        // The history has some 46,300 lines that move a stroke, so 45,000 points prove that nearly
        // all of it arrived. A replay that drops more must not pass as a fast one.
        if (state.GetDisplayStore()->GetLinePointCount() < historyLines * 9 / 10)
            std::exit(1);
    });
    PrintAtMost("operations.replay_50000_lines", time, "ms", 1000);
}

/// The other participant: tells through the pipe when each frame has arrived.
void Watch(int output)
{
    ReviewClient client;
    if (!client.Join("ben", room, ""))
        _exit(1);
    // Frames 0 to 201, so that the last change still has a frame to go to.
    client.view.frameCount = changes + 1;
    // This first value is no time: it says that this participant has joined. The parent waits for
    // it before its first change.
    double now = 0;
    if (write(output, &now, sizeof now) != sizeof now)
        _exit(1);
    for (int frame = 1; frame <= changes; ++frame) {
        GuiQueue::RunUntil([&] { return client.view.frame == frame; }, std::chrono::seconds(60));
        // The parent subtracts a time of its own from this, so both processes need a clock that
        // counts from the same moment.
        now = Stopwatch::NowMs();
        if (write(output, &now, sizeof now) != sizeof now)
            _exit(1);
    }
}

void MeasureChange()
{
    const TestHome home;
    SessionServer server({"ann ann", "ben ben"});
    // Set before the fork, so that both participants find the server.
    setenv("QUORVANE_LOGIN_SERVER", "localhost", 1);
    setenv("QUORVANE_LOGIN_PORT", std::to_string(server.GetPort("plain")).c_str(), 1);
    int start[2], seen[2];
    if (pipe(start) != 0 || pipe(seen) != 0)
        std::exit(1);
    const pid_t other = fork(); // before there are threads
    if (other == 0) {
        char byte;
        // With its own copy of this end closed, the child's read ends when the parent exits
        // without writing, and the child doesn't wait forever.
        close(start[1]);
        if (read(start[0], &byte, 1) == 1)
            Watch(seen[1]);
        // Ends without destructors, since the home and the server that the child got copies of
        // belong to the parent.
        _exit(0);
    }

    ReviewClient client;
    client.view.frameCount = changes + 1;
    SessionOperations& operations = client.controller->GetOperations();
    MovieListEntry item;
    item.fileName = "a.mov";
    operations.RegisterMovie(item);
    // The byte goes out only after the parent has joined, so the child always comes second.
    if (!client.Join("ann", room, "Reel") || write(start[1], "1", 1) != 1)
        std::exit(1);
    std::vector<double> times;
    // Turn 0 changes nothing and only takes in the word that the other has joined. Turns 1 to 201
    // are measured.
    for (int frame = 0; frame <= changes; ++frame) {
        const double begin = Stopwatch::NowMs();
        if (frame > 0)
            operations.SetPlayState(0, frame);
        double end = 0;
        // The GUI thread stands still here until the other has seen the frame, so the change has
        // to get out without the help of this queue.
        if (read(seen[0], &end, sizeof end) != sizeof end)
            std::exit(1);
        if (frame > 0)
            times.push_back(end - begin);
        // What has gathered for the GUI thread meanwhile is done between two measurements and
        // counts in neither.
        while (GuiQueue::RunNext()) {
        }
    }
    waitpid(other, nullptr, 0);
    std::nth_element(times.begin(), times.begin() + changes / 2, times.end());
    PrintAtMost("operations.change_to_other_client", times[changes / 2], "ms", 5);
}

} // namespace

int main()
{
    GuiQueue::Start([] {});
    // Comes first because it forks, which has to happen before the program has other threads.
    MeasureChange();
    MeasureReplay();
    MeasureSessionFiles();
}
