#include "widgets/boxes/ShowWhenUsable.h"

#include <type_traits> // which weakref.h forgets to include

#include <wx/weakref.h>
#include <wx/window.h>

#include <gtk/gtk.h>

#include <utility>

namespace
{

/// The timer of a window that waits is kept with it under this name.
constexpr char timerName[] = "quorvane-waits-to-be-shown";

struct Waiting {
    wxWindowRef window;
    Keyboard keyboard;
    std::function<void()> shown;
};

/// False when the window has to wait.
bool TryToShow(const Waiting& waiting)
{
    if (gtk_grab_get_current()) // a modal dialog, or a menu, perhaps one of such a dialog
        return false;
    wxWindow& window = *waiting.window;
    const bool takesKeyboard = waiting.keyboard == Keyboard::GoesThere;
    gtk_window_set_focus_on_map(GTK_WINDOW(window.GetHandle()), takesKeyboard);
    window.Show();
    if (takesKeyboard)
        window.Raise();
    else
        gdk_window_raise(gtk_widget_get_window(window.GetHandle()));
    if (waiting.shown)
        waiting.shown();
    return true;
}

} // namespace

void ShowWhenUsable(wxWindow& window, Keyboard keyboard, std::function<void()> shown)
{
    StopWaitingToShow(window);
    Waiting waiting{wxWindowRef(&window), keyboard, std::move(shown)};
    if (TryToShow(waiting))
        return;
    constexpr int milliseconds = 200;
    const auto tryAgain = [](gpointer data) -> gboolean {
        const auto& waiting = *static_cast<Waiting*>(data);
        return waiting.window && !waiting.window->IsBeingDeleted() && !TryToShow(waiting);
    };
    GSource* const timer = g_timeout_source_new(milliseconds);
    g_source_set_priority(timer, G_PRIORITY_LOW);
    g_source_set_callback(timer, tryAgain, new Waiting(std::move(waiting)),
                          [](gpointer data) { delete static_cast<Waiting*>(data); });
    g_source_attach(timer, nullptr);
    g_object_set_data_full(G_OBJECT(window.GetHandle()), timerName, timer, [](gpointer data) {
        g_source_destroy(static_cast<GSource*>(data));
        g_source_unref(static_cast<GSource*>(data));
    });
}

void StopWaitingToShow(wxWindow& window)
{
    g_object_set_data(G_OBJECT(window.GetHandle()), timerName, nullptr);
}
