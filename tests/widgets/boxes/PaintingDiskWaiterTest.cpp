#include "widgets/boxes/PaintingDiskWaiter.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/GuiQueue.h"
#include "tests/support/Windows.h"
#include "widgets/boxes/QuorvaneBusyMessageBox.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <wx/dcclient.h>
#include <wx/frame.h>
#include <wx/panel.h>
#include <wx/timer.h>

#include <gtk/gtk.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <string>
#include <vector>

static bool IsBusyBoxShown()
{
    return std::any_of(wxTopLevelWindows.begin(), wxTopLevelWindows.end(), [](wxWindow* window) {
        return dynamic_cast<QuorvaneBusyMessageBox*>(window) && window->IsShown();
    });
}

/// The key waits in the toolkit's queue. `Type` would work it off at once.
static void QueueKey(wxFrame& frame, char key)
{
    GdkEvent* const event = gdk_event_new(GDK_KEY_PRESS);
    event->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(frame.GetHandle())));
    event->key.keyval = gdk_unicode_to_keyval(key);
    gdk_event_set_device(event,
                         gdk_seat_get_keyboard(gdk_display_get_default_seat(gdk_display_get_default())));
    gdk_event_put(event);
    gdk_event_free(event);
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
