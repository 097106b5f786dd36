#include "widgets/boxes/PaintingDiskWaiter.h"

#include "common/foundations/Timing.h"
#include "widgets/boxes/QuorvaneBusyMessageBox.h"

#include <wx/eventfilter.h>
#include <wx/timer.h>
#include <wx/toplevel.h>
#include <wx/weakref.h>

#include <gtk/gtk.h>

#include <algorithm>
#include <optional>
#include <vector>

namespace
{

// Milliseconds since the main loop had its last turn
constexpr int paintAfter = 50, boxAfter = 500;

/// The toolkit's idle work and the GUI queue run at this priority.
constexpr int postedWork = G_PRIORITY_LOW;

std::optional<Stopwatch> held; ///< since the first reading after the main loop's last turn
wxWeakRef<wxWindow> box;

gboolean OnTurnOfMainLoop(gpointer)
{
    held.reset();
    if (box) {
        box->Hide();
        box->Destroy();
    }
    box = nullptr;
    return G_SOURCE_REMOVE;
}

/// It leaves the focus where it is, so that keys typed meanwhile reach the window that they were meant for.
void ShowBox()
{
    auto* const busy = new QuorvaneBusyMessageBox("Please wait.", "Reading media files...",
                                                  wxGetTopLevelParent(wxGetActiveWindow()));
    busy->SetExtraStyle(busy->GetExtraStyle() | wxWS_EX_TRANSIENT); // no parent for the next dialog
    gtk_window_set_accept_focus(GTK_WINDOW(busy->GetHandle()), FALSE);
    busy->Centre();
    busy->ShowWithoutActivating();
    box = busy;
}

/// While it lives, the main loop runs only what keeps the windows painted.
class OnlyPainting : public wxEventFilter
{
public:
    explicit OnlyPainting(const AwaitReading& await) : await(await)
    {
        // A source that is always ready keeps all of a lower priority from running.
        barrier = g_idle_add_full(postedWork - 1, Rest, this, nullptr);
        gdk_event_handler_set(PaintOrKeep, this, nullptr);
        wxEvtHandler::AddFilter(this);
    }

    ~OnlyPainting() override
    {
        while (GdkEvent* const event = gdk_event_get()) { // those that are kept must stay in front
            PaintOrKeep(event, this);
            gdk_event_free(event);
        }
        wxEvtHandler::RemoveFilter(this);
        gdk_event_handler_set([](GdkEvent* event, gpointer) { gtk_main_do_event(event); }, nullptr, nullptr);
        g_source_remove(barrier);
        for (GdkEvent* const event : kept) {
            gdk_event_put(event);
            gdk_event_free(event);
        }
    }

private:
    static gboolean Rest(gpointer self)
    {
        static_cast<OnlyPainting*>(self)->await(std::chrono::milliseconds(5));
        return G_SOURCE_CONTINUE;
    }

    static void PaintOrKeep(GdkEvent* event, gpointer self)
    {
        constexpr GdkEventType painting[] = {GDK_EXPOSE,       GDK_DAMAGE,          GDK_CONFIGURE,
                                             GDK_MAP,          GDK_UNMAP,           GDK_VISIBILITY_NOTIFY,
                                             GDK_WINDOW_STATE, GDK_PROPERTY_NOTIFY, GDK_SELECTION_REQUEST};
        if (std::ranges::find(painting, event->type) != std::end(painting))
            gtk_main_do_event(event);
        else
            static_cast<OnlyPainting*>(self)->kept.push_back(gdk_event_copy(event));
    }

    /// A timer that repeats leaves a beat out; any other comes again.
    int FilterEvent(wxEvent& event) override
    {
        if (event.GetEventType() != wxEVT_TIMER)
            return Event_Skip;
        wxTimer& timer = static_cast<wxTimerEvent&>(event).GetTimer();
        if (box && timer.GetOwner() == box.get())
            return Event_Skip;
        if (timer.IsOneShot())
            timer.StartOnce(paintAfter);
        return Event_Processed;
    }

    const AwaitReading& await;
    guint barrier = 0;
    std::vector<GdkEvent*> kept;
};

} // namespace

void PaintWhileReading(const AwaitReading& await)
{
    using std::chrono::milliseconds;
    if (!held) {
        held.emplace();
        g_idle_add_full(postedWork, OnTurnOfMainLoop, nullptr, nullptr);
    }
    if (const int rest = paintAfter - static_cast<int>(held->GetElapsedMs());
        rest > 0 && await(milliseconds(rest)))
        return;
    const OnlyPainting painting(await);
    do {
        if (!box && held->GetElapsedMs() > boxAfter)
            ShowBox();
        g_main_context_iteration(nullptr, FALSE);
    } while (!await(milliseconds(0)));
}
