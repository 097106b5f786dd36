// A late comer's window takes a long history of the room, while somebody presses a key again and again.

#include "benchmarks/Figure.h"
#include "benchmarks/Processes.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Timing.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SignalCentre.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/TestHome.h"
#include "widgets/controls/MainLoopQueue.h"
#include "widgets/media/MediaProbe.h"
#include "widgets/session/SessionFrame.h"

#include <wx/app.h>
#include <wx/evtloop.h>
#include <wx/image.h>

#include <gdk/gdkx.h>
#include <gtk/gtk.h>

#include <algorithm>
#include <atomic>
#include <thread>

namespace
{

std::string MakeHistory()
{
    std::string history = "REPLAY_START_V13";
    const auto add = [&](const std::string& line) { history += "\r\n\"key@rooms/ben\";" + line; };
    for (const int film : {0, 1}) {
        const std::string name = FormatText("test_video_%d.mov", film + 1);
        const std::string hash = ComputeFileFingerprint(BUILD_FOLDER "/share/quorvane/" + name);
        add(FormatText("NEW_MOVIES_V13;1;%d/%d/\"%s\"/16#%s", film, film, name.c_str(), hash.c_str()));
    }
    add("PLAYLIST;2;0;1");
    for (int change = 0; change < 400; ++change) {
        add(FormatText("CHANGE_MOVIE;%d;0", change % 2));
        for (int step = 0; step < 50; ++step)
            add(FormatText("STATE;0.000000;%d", step));
    }
    return history;
}

/// Presses and releases F9 in the window, as the X server would.
void SendKey(Display* display, ::Window window)
{
    XEvent event{};
    event.xkey.window = window;
    event.xkey.keycode = XKeysymToKeycode(display, XK_F9);
    for (const int type : {KeyPress, KeyRelease}) {
        event.type = type;
        XSendEvent(display, window, False, 0, &event);
    }
    XFlush(display);
}

std::atomic<int> answeredKeys = 0;

int Measure()
{
    HeadlessSession<RecordingCommunication> session("key@rooms");
    MediaProbe probe([] { return EncryptionKeys(); });
    session.probe.realProbe = &probe;
    session.controller->GetServices().createWindow = CreateSessionFrame;
    session.controller->GetState()->phase = SessionPhase::Entering;
    session.controller->CreateSessionWindow();
    SessionFrame& frame = *SessionFrame::instance;
    Preferences::GetInstance()->LastDirectory = BUILD_FOLDER "/share/quorvane";
    const auto count = +[](GtkWidget*, GdkEvent*, gpointer) -> gboolean { return ++answeredKeys; };
    g_signal_connect(frame.GetHandle(), "key-release-event", G_CALLBACK(count), nullptr);
    const auto runUntil = [](const auto& done) {
        for (const Stopwatch watch; !done() && watch.GetElapsedMs() < 60'000;)
            wxEventLoopBase::GetActive()->DispatchTimeout(2);
    };
    const Stopwatch settling;
    runUntil([&] { return settling.GetElapsedMs() > 1000; });

    const ::Window window = GDK_WINDOW_XID(gtk_widget_get_window(frame.GetHandle()));
    const std::string history = MakeHistory();
    std::atomic<bool> isOver = false;
    double slowestKey = 0;
    std::thread typist([&] {
        Display* const display = XOpenDisplay(nullptr);
        for (int sent = 1; !isOver; ++sent) {
            const Stopwatch watch;
            SendKey(display, window);
            do
                std::this_thread::sleep_for(std::chrono::milliseconds(2));
            while (answeredKeys < sent && !isOver);
            slowestKey = std::max(slowestKey, watch.GetElapsedMs());
        }
        XCloseDisplay(display);
    });
    const Stopwatch watch;
    std::thread receiver([&] {
        session.communication.OnGroupChatBody("key@rooms", history);
        session.communication.OnGroupChatBody("key@rooms", "REPLAY_STOP_V13");
    });
    runUntil([&] { return session.controller->GetState()->IsSessionActive(); });
    isOver = true; // the first picture follows: without a graphics card, OpenGL takes long to prepare it
    typist.join();
    runUntil([&] { // its last lines may still wait, and need the window
        return frame.IsMediaOpen() && !session.communication.HasMoreEvents();
    });
    const double taken = watch.GetElapsedMs();
    receiver.join();
    PrintAtMost("session.history", taken, "ms", 1000);
    PrintAtMost("session.key_during_history", slowestKey, "ms", 100);
    const bool isRight = frame.IsMediaOpen() && answeredKeys > 0;
    delete &frame;
    return isRight ? 0 : 1;
}

} // namespace

int main(int argc, char** argv)
{
    const TestHome home;
    const pid_t server = StartDisplay();
    wxApp::SetInstance(new wxApp);
    if (!wxEntryStart(argc, argv))
        return 1;
    wxInitAllImageHandlers();
    StartGuiQueueOnMainLoop();
    wxGUIEventLoop loop;
    const wxEventLoopActivator active(&loop);
    const int result = Measure();
    DeleteTempDirectory();
    End(server);
    return result;
}
