#include "widgets/boxes/PaintingDiskWaiter.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Text.h"
#include "common/foundations/Worker.h"
#include "tests/support/Windows.h"
#include "widgets/boxes/QuorvaneBusyMessageBox.h"
#include "widgets/controls/Texts.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <wx/button.h>
#include <wx/dcclient.h>
#include <wx/frame.h>
#include <wx/panel.h>
#include <wx/timer.h>
#include <wx/weakref.h>

#include <gtk/gtk.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

/// Null when none is shown.
static wxWindow* FindBusyBox()
{
    const auto found = std::find_if(wxTopLevelWindows.begin(), wxTopLevelWindows.end(), [](wxWindow* window) {
        return dynamic_cast<QuorvaneBusyMessageBox*>(window) && window->IsShown();
    });
    return found == wxTopLevelWindows.end() ? nullptr : *found;
}

static bool IsBusyBoxShown()
{
    return FindBusyBox() != nullptr;
}

/// The event waits in the toolkit's queue. `Type` would work it off at once.
static void Queue(GdkEvent* event, GdkWindow* window, GdkDevice* device)
{
    event->any.window = GDK_WINDOW(g_object_ref(window));
    gdk_event_set_device(event, device);
    gdk_event_put(event);
    gdk_event_free(event);
}

static void QueueKey(wxFrame& frame, char key)
{
    GdkEvent* const event = gdk_event_new(GDK_KEY_PRESS);
    event->key.keyval = gdk_unicode_to_keyval(key);
    Queue(event, gtk_widget_get_window(frame.GetHandle()),
          gdk_seat_get_keyboard(gdk_display_get_default_seat(gdk_display_get_default())));
}

static void QueueMove(GdkWindow* window, int x)
{
    GdkEvent* const event = gdk_event_new(GDK_MOTION_NOTIFY);
    event->motion.x = x;
    Queue(event, window, gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
}

TEST(PaintingDiskWaiter, TheWindowIsPaintedAndEverythingElseComesAfterwards)
{
    SetDiskWaiter(PaintWhileReading);
    wxFrame frame(nullptr, wxID_ANY, L"Review");
    auto* const panel = new wxPanel(&frame);
    panel->SetFocus();
    ShowWindow(frame);

    std::vector<std::string> events;
    std::string keys;
    std::atomic<int> paintsBesideTheBox = 0;
    panel->Bind(wxEVT_PAINT, [&](wxPaintEvent&) {
        const wxPaintDC painted(panel);
        paintsBesideTheBox += IsBusyBoxShown();
        if (paintsBesideTheBox < 6)
            panel->Refresh();
    });
    frame.Bind(wxEVT_CHAR_HOOK, [&](wxKeyEvent& event) { keys += static_cast<char>(event.GetKeyCode()); });
    wxTimer timer;
    timer.Bind(wxEVT_TIMER, [&](wxTimerEvent&) { events.push_back("timer"); });

    panel->Refresh();
    timer.StartOnce(1);
    RunLater([&] { events.push_back("posted"); });
    for (const char key : {'a', 'b', 'c'})
        QueueKey(frame, key);
    for (const int paints : {3, 6}) // the second reading must not change the order of the keys
        EXPECT_TRUE(WaitForDisk([&] {
            return GuiQueue::RunUntil([&] { return paintsBesideTheBox >= paints; }, std::chrono::seconds(30));
        }));
    EXPECT_THAT(events, testing::IsEmpty());
    EXPECT_EQ(keys, "");

    WaitFor([&] { return events.size() == 2 && !IsBusyBoxShown(); });
    EXPECT_EQ(keys, "ABC");
}

/// One that came too early would draw a line across the picture.
TEST(PaintingDiskWaiter, MovesOfThePenStayInTheirOrder)
{
    wxFrame frame(nullptr, wxID_ANY, L"Review");
    auto* const panel = new wxPanel(&frame);
    ShowWindow(frame);
    MoveTo(*panel, {5, 5});
    GdkWindow* const window = gtk_widget_get_window(panel->m_wxwindow);
    gdk_window_set_event_compression(window, FALSE);
    std::vector<int> moves;
    panel->Bind(wxEVT_MOTION, [&](wxMouseEvent& event) { moves.push_back(event.GetX()); });
    for (const int x : {10, 20, 30})
        QueueMove(window, x);
    QueueKey(frame, 'a'); // the toolkit holds the newest move back until something follows it
    const wxPoint last = panel->ClientToScreen(wxPoint(50, 5));
    const std::string move = FormatText("xdotool mousemove --sync %d %d", last.x, last.y);
    int turns = 0;
    PaintWhileReading({"Reading...", [&](std::chrono::milliseconds limit) {
                           std::this_thread::sleep_for(limit);
                           if (++turns != 20)
                               return turns > 20;
                           QueueMove(window, 40);
                           EXPECT_EQ(std::system(move.c_str()), 0);
                           gdk_display_sync(gdk_display_get_default()); // it has come, and nobody has read it
                           return true;
                       }});
    EXPECT_THAT(moves, testing::IsEmpty());
    QueueKey(frame, 'b');
    WaitFor([&] { return moves.size() >= 5; });
    EXPECT_THAT(moves, testing::ElementsAre(10, 20, 30, 40, 50));
}

TEST(PaintingDiskWaiter, ManyQuickReadingsShareOneBox)
{
    SetDiskWaiter(PaintWhileReading);
    wxFrame frame(nullptr, wxID_ANY, L"Review");
    ShowWindow(frame);
    while (!IsBusyBoxShown())
        WaitForDisk([] { std::this_thread::sleep_for(std::chrono::milliseconds(20)); });
    const wxWeakRef<wxWindow> box = FindBusyBox();
    for (int item = 0; item < 3; ++item) {
        WaitForDisk([] {}, "Saving frames...");
        WaitForDisk([] {});
    }
    EXPECT_TRUE(box && box->IsShown()) << "one that comes anew for each is black and flashes";
    WaitFor([] { return !IsBusyBoxShown(); });
}

TEST(PaintingDiskWaiter, ADiskThatNeverAnswersLeavesAWayOut)
{
    std::string done;
    std::atomic<bool> hasQuit = false;
    SetDiskWaiter(PaintWhileReading);
    SetReadingWayOut({.getFolder = [] { return "/home/anna/copies"; },
                      .prepareSaving =
                          [&done] {
                              done += "taken ";
                              return [] { return false; }; // that disk is full
                          },
                      .quit = [&hasQuit] { hasQuit = true; },
                      .after = 1500});
    wxFrame frame(nullptr, wxID_ANY, L"Review");
    auto* const panel = new wxPanel(&frame);
    ShowWindow(frame);
    gtk_grab_add(frame.GetHandle()); // as a modal dialog does
    std::mutex mutex;
    std::string texts;
    wxPoint button;
    panel->Bind(wxEVT_PAINT, [&](wxPaintEvent&) {
        const wxPaintDC painted(panel);
        panel->Refresh();
        const std::lock_guard guard(mutex);
        texts.clear();
        for (wxWindow* const window : wxTopLevelWindows)
            if (dynamic_cast<QuorvaneBusyMessageBox*>(window) && window->IsShown()) {
                texts = GetShownTexts(*window);
                for (wxWindow* const found : FindControls(*window, [](wxWindow& control) {
                         return dynamic_cast<wxButton*>(&control) && control.IsShown();
                     })) {
                    texts += "[" + FromWx(found->GetLabel()) + "]";
                    button = found->GetScreenRect().GetPosition() + found->GetSize() / 2;
                }
            }
    });
    panel->Refresh();

    // The user, who sees the box while the disk is silent. A window that has just come may still move.
    const auto click = [&](const std::string& wanted) {
        const auto isShown = [&] {
            const std::lock_guard guard(mutex);
            return texts.find(wanted) != std::string::npos;
        };
        EXPECT_TRUE(GuiQueue::RunUntil(isShown, std::chrono::seconds(30))) << wanted;
        for (int turn = 0; turn < 100 && isShown() && !hasQuit; ++turn) {
            std::unique_lock guard(mutex);
            const std::string place = FormatText("%d %d", button.x, button.y);
            guard.unlock();
            EXPECT_EQ(std::system(("xdotool mousemove " + place + " sleep 0.1 click 1 sleep 0.1").c_str()),
                      0);
        }
    };
    const auto readFilm = [] {
        return GuiQueue::RunUntil(Worker::IsCallerStopped, std::chrono::seconds(30));
    };
    EXPECT_TRUE(WaitForFilms([&] {
        click("[Stop Waiting]");
        return readFilm();
    }));
    EXPECT_TRUE(WaitForFilms(readFilm)) << "the user has said so already";
    for (int frame = 0; frame < 4; ++frame) // of many that are saved one after the other
        WaitForDisk([] { std::this_thread::sleep_for(std::chrono::milliseconds(500)); });
    EXPECT_THAT(texts, testing::HasSubstr("Reading media files..."));
    EXPECT_THAT(texts, testing::Not(testing::HasSubstr("[Save and Quit]"))) << "this disk answers";
    WaitForDisk(
        [&] {
            click("[Save and Quit]");
            click("[Quit]");
        },
        "Saving the session...");
    EXPECT_TRUE(hasQuit);
    EXPECT_EQ(done, "taken ");
    gtk_grab_remove(frame.GetHandle());
    WaitFor([] { return !IsBusyBoxShown(); });
}
