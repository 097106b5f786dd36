#include "widgets/boxes/PaintingDiskWaiter.h"

#include "common/foundations/JobQueue.h"
#include "common/foundations/LastCatch.h"
#include "common/foundations/Timing.h"
#include "widgets/boxes/QuorvaneBusyMessageBox.h"

#include <wx/eventfilter.h>
#include <wx/timer.h>
#include <wx/toplevel.h>
#include <wx/weakref.h>

#include <gtk/gtk.h>

#include <algorithm>
#include <memory>
#include <optional>
#include <vector>

namespace
{

// Milliseconds since the main loop had its last turn
constexpr int paintAfter = 50, boxAfter = 500;
constexpr int savingLimit = 10'000;

/// The toolkit's idle work and the GUI queue run at this priority.
constexpr int postedWork = G_PRIORITY_LOW;

std::optional<Stopwatch> held; ///< since the first reading after the main loop's last turn
bool isLeft = false;           ///< the user has stopped waiting since then
ReadingWayOut wayOut;

wxWeakRef<wxWindow> box;
std::string boxHeader;        ///< what it was shown for
const char* boxButton;        ///< null when it has none
std::function<void()> chosen; ///< by its button

void CloseBox()
{
    if (box) {
        box->Hide();
        box->Destroy();
    }
    box = nullptr;
    chosen = nullptr;
}

gboolean OnTurnOfMainLoop(gpointer)
{
    held.reset();
    isLeft = false;
    CloseBox();
    return G_SOURCE_REMOVE;
}

/// In place of the one before. It leaves the focus where it is, so that keys typed meanwhile reach the window
/// that they were meant for.
void ShowBox(const std::string& header, const std::string& message, const char* button = nullptr,
             std::function<void()> action = nullptr)
{
    wxWindow* const parent = box ? box->GetParent() : wxGetTopLevelParent(wxGetActiveWindow());
    CloseBox();
    auto* const busy = new QuorvaneBusyMessageBox(message, header, parent);
    busy->SetExtraStyle(busy->GetExtraStyle() | wxWS_EX_TRANSIENT); // no parent for the next dialog
    if (button)
        busy->AddWayOut(button, [action = std::move(action)] { chosen = action; });
    GtkWindow* const window = GTK_WINDOW(busy->GetHandle());
    gtk_window_set_accept_focus(window, button != nullptr);
    GtkWindowGroup* const own = gtk_window_group_new(); // else a modal dialog would take the clicks
    gtk_window_group_add_window(own, window);
    g_object_unref(own);
    busy->Centre();
    busy->ShowWithoutActivating();
    box = busy;
}

/// Into a folder that may be on a silent disk as well.
void SaveAndQuit()
{
    ShowBox("Saving the session...", "Please wait.");
    bool isSaved = false;
    TryAndLog("Saving the session", [&isSaved] {
        static JobQueue& queue = *new JobQueue(8);
        const auto writing = std::make_shared<std::packaged_task<bool()>>(wayOut.prepareSaving());
        std::future<bool> written = writing->get_future();
        queue.Add([writing] { (*writing)(); });
        const auto isDone = [&written] {
            return written.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        };
        for (const Stopwatch watch; !isDone() && watch.GetElapsedMs() < savingLimit;)
            g_main_context_iteration(nullptr, FALSE);
        isSaved = isDone() && written.get();
    });
    if (isSaved)
        wayOut.quit();
    else
        ShowBox("The session could not be saved.", "You can go on waiting, or quit without saving it.",
                "Quit", wayOut.quit);
}

constexpr char stopWaiting[] = "Stop Waiting", saveAndQuit[] = "Save and Quit";

/// Once there is a box, or when it is time for one. `waited`: for this reading alone. Many quick ones may
/// take long together, and need neither a way out nor a box each.
void UpdateBox(const AwaitReading& await, double waited)
{
    const std::string header = await.text;
    const bool isSilent = wayOut.quit && waited > wayOut.after;
    const char* const button = await.leave && !isLeft ? stopWaiting : isSilent ? saveAndQuit : nullptr;
    const bool isFitting =
        waited < boxAfter ? boxButton != saveAndQuit : boxHeader == header && boxButton == button;
    if (held->GetElapsedMs() < boxAfter || (box && isFitting))
        return;
    boxHeader = header;
    boxButton = button;
    if (button == stopWaiting)
        ShowBox(header, "Please wait.", button, [] { isLeft = true; });
    else if (button)
        ShowBox(header,
                "This takes long. You can go on waiting, or save the session in this folder and quit:\n\n" +
                    wayOut.getFolder(),
                button, SaveAndQuit);
    else
        ShowBox(header, "Please wait.");
}

/// While it lives, the main loop runs only what keeps the windows painted, and the box.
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
        // Those that are kept must stay in front. The toolkit holds the newest move of the pointer back until
        // something comes behind it. Past the mark it would fetch new events, and hold back one of those.
        GdkEvent* const mark = gdk_event_new(GDK_NOTHING);
        gdk_event_put(mark);
        gdk_event_free(mark);
        while (GdkEvent* const event = gdk_event_get()) {
            const bool isMark = event->type == GDK_NOTHING;
            PaintOrKeep(event, this);
            gdk_event_free(event);
            if (isMark)
                break;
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
                                             GDK_WINDOW_STATE, GDK_PROPERTY_NOTIFY, GDK_SELECTION_REQUEST,
                                             GDK_NOTHING}; // the mark
        if (std::ranges::find(painting, event->type) != std::end(painting) || IsForBox(*event))
            gtk_main_do_event(event);
        else
            static_cast<OnlyPainting*>(self)->kept.push_back(gdk_event_copy(event));
    }

    static bool IsForBox(const GdkEvent& event)
    {
        return box && event.any.window &&
               gdk_window_get_toplevel(event.any.window) == gtk_widget_get_window(box->GetHandle());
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

void SetReadingWayOut(ReadingWayOut newWayOut)
{
    wayOut = std::move(newWayOut);
}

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
    const Stopwatch reading;
    do {
        if (isLeft && await.leave)
            await.leave();
        UpdateBox(await, reading.GetElapsedMs());
        g_main_context_iteration(nullptr, FALSE);
        if (const std::function<void()> leave = std::exchange(chosen, nullptr))
            leave();
    } while (!await(milliseconds(0)));
}
