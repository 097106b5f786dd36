// The longest that one step holds the GUI thread with 2,000 notes and 10,000 chat messages. It is the
// thread's processor time, so that other programs on the machine do not count.
#include "benchmarks/Figure.h"
#include "tests/support/SessionWindow.h"
#include "widgets/controls/MultiLineInput.h"
#include "widgets/notes/FrameMarkerDialog.h"
#include "widgets/notes/NotesGrid.h"
#include "widgets/session/ChatView.h"

#include <wx/app.h>

#include <gtk/gtk.h>

#include <ctime>

namespace
{

constexpr double limit = 50;

class NotesAndChat : public SessionWindow
{
protected:
    void Step(const std::function<void()>& work)
    {
        const auto now = [] {
            timespec time{};
            clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
            return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
        };
        const double start = now();
        work();
        longest = std::max(longest, now() - start);
    }
    /// The work, and each event that follows it.
    void Do(
        const std::function<void()>& work, const std::function<bool()>& isDone = [] { return true; })
    {
        Step(work);
        const Stopwatch watch;
        while (watch.GetElapsedMs() < 40 || !isDone()) {
            Step([] { gtk_main_iteration_do(false); });
            Step([] { wxTheApp->ProcessPendingEvents(); });
            if (!gtk_events_pending())
                wxMilliSleep(1);
        }
    }
    void Print(const char* name) { PrintAtMost(name, std::exchange(longest, 0), "ms", limit); }
    /// The first opening makes the window and loads fonts, whatever the session holds.
    wxTopLevelWindow& OpenOnce(int command, const char* title)
    {
        frame->RunCommand(command);
        wxTopLevelWindow& window = WaitForWindow(title);
        RunFor(500);
        window.Hide();
        RunFor(200);
        return window;
    }

    TestHome home;
    double longest = 0;
};

TEST_F(NotesAndChat, Notes)
{
    AttachNotesWindow(*frame);
    AddFilm(0, Demo("test_video_1.mov"));
    ChooseItem(*OpenOnce(Command_ShowNotes, "Notes").FindWindow(10343), "Frames");
    for (int number = 0; number < 2000; ++number) {
        const std::string path = home / (std::to_string(number) + ".png");
        wxImage(256, 144).SaveFile(wxString::FromUTF8(path));
        std::string text;
        for (int word = 0; word < 60; ++word)
            text += FormatText("word%d ", number + word);
        controller->GetState()->GetDisplayStore()->SetFrameMarker(0, number,
                                                                  {"me", text, "Label", path, true});
    }
    NotesGrid& grid = FrameMarkerDialog::instance->GetCurrentNotesGrid();
    Do([&] { frame->RunCommand(Command_ShowNotes); },
       [&] { return FrameMarkerDialog::instance->IsActive(); });
    ASSERT_EQ(grid.GetRowCount(), 2000);
    Print("notes.open");
    for (int row = 0; row < 2000; row += 100)
        Do([&] { grid.ScrollRowIntoView(row); });
    Print("notes.scroll");
    Do([&] { frame->OnDrawingsChanged(); });
    Do([&] { grid.BeginEdit(1000); });
    Do([&] { Find<MultiLineInput>(grid).WriteText(L"x"); });
    Do([&] { grid.EndEdit(); });
    Print("notes.edit");
}

TEST_F(NotesAndChat, Chat)
{
    const auto& view = Find<ChatView>(OpenOnce(Command_BuddyList, "Buddy List"));
    const auto say = [&] { communication.Say("me", "CHAT;a%20message%20of%20the%20usual%20length"); };
    const auto shows = [&](int messages) {
        return [&view, messages] { return view.GetNumberOfLines() > 3 * messages; };
    };
    for (int count = 0; count < 10000; ++count)
        Step(say);
    Do([&] { frame->RunCommand(Command_BuddyList); }, shows(10000));
    Print("chat.open");
    Do(say, shows(10001));
    Print("chat.message");
    controller->GetState()->chatText.clear();
    Do([&] { frame->UpdateUserInterface(); }, [&] { return view.IsEmpty(); });
    Print("chat.clear");
}

} // namespace
