// Waiting, finding, keys and the pointer. Menus and dialogs are in WindowAnswers.cpp.

#include "tests/support/Windows.h"

#include "common/foundations/Timing.h"
#include "tests/support/ScreenPicture.h"

#include <gtest/gtest.h>
#include <wx/app.h>
#include <wx/button.h>
#include <wx/stattext.h>
#include <wx/toplevel.h>
#include <wx/uiaction.h>
#include <wx/utils.h>

#include <gtk/gtk.h>

#include <algorithm>
#include <cstdio>
#include <unistd.h>

namespace
{

void RunWaitingEvents()
{
    while (gtk_events_pending())
        gtk_main_iteration();
    // The toolkit's own idle work does not run by itself below an event handler.
    wxTheApp->ProcessPendingEvents();
    wxTheApp->ProcessIdle();
    wxMilliSleep(2);
}

/// The X server has handed over all that it had for this program.
void RunSentEvents()
{
    gdk_display_sync(gdk_display_get_default());
    RunWaitingEvents();
}

/// Sends something and waits for its event. The window manager passes buttons on when it gets round to it. A
/// disabled control hears nothing, so the wait also ends, without a failure, after a while.
void SendAndWaitFor(GdkEventType type, const std::function<void()>& send)
{
    struct Watch {
        GdkEventType type;
        bool seen = false;
    } watch{type};
    const guint signal = g_signal_lookup("event", GTK_TYPE_WIDGET);
    const GSignalEmissionHook look = [](GSignalInvocationHint*, guint, const GValue* values, gpointer data) {
        auto& watch = *static_cast<Watch*>(data);
        watch.seen |= static_cast<GdkEvent*>(g_value_get_boxed(&values[1]))->type == watch.type;
        return gboolean{TRUE};
    };
    const gulong hook = g_signal_add_emission_hook(signal, 0, look, &watch, nullptr);
    send();
    const Stopwatch waited;
    do
        RunSentEvents();
    while (!watch.seen && waited.ElapsedSeconds() < 1);
    g_signal_remove_emission_hook(signal, hook);
}

/// For a press that is to count as the second of a double click, or as a first one, whenever it comes.
void PressAndWaitFor(GdkEventType type, bool isSecond, const std::function<void()>& send)
{
    constexpr int usualTime = 400, longTime = 60000;
    const auto setDoubleClickTime = [](int time) {
        g_object_set(gtk_settings_get_default(), "gtk-double-click-time", time, nullptr);
    };
    setDoubleClickTime(isSecond ? longTime : 0);
    SendAndWaitFor(type, send);
    setDoubleClickTime(usualTime);
}

void HoldModifiers(int modifiers, bool down)
{
    wxUIActionSimulator keys;
    for (const auto& [modifier, key] :
         {std::pair(wxMOD_SHIFT, WXK_SHIFT), std::pair(wxMOD_CONTROL, WXK_CONTROL),
          std::pair(wxMOD_ALT, WXK_ALT)}) {
        if (modifiers & modifier)
            down ? keys.KeyDown(key) : keys.KeyUp(key);
    }
}

void CollectControls(wxWindow& window, const std::function<bool(wxWindow&)>& fits,
                     std::vector<wxWindow*>& found)
{
    for (wxWindow* child : window.GetChildren()) {
        if (fits(*child))
            found.push_back(child);
        CollectControls(*child, fits, found);
    }
}

} // namespace

void FailAndEnd(const std::string& why, Caller caller)
{
    std::string shown;
    for (wxWindow* window : wxTopLevelWindows) {
        if (window->IsShown())
            shown += "\nshown: \"" + window->GetLabel().utf8_string() + "\"\n" + GetShownTexts(*window);
    }
    ADD_FAILURE_AT(caller.file_name(), static_cast<int>(caller.line())) << why << shown;
    std::fprintf(stderr, "[  FAILED  ] at %s:%u: %s\n", caller.file_name(), caller.line(), why.c_str());
    std::fflush(nullptr);
    // An exception could not pass through the toolkit's event loops.
    _exit(1);
}

bool WaitFor(const std::function<bool()>& condition, Caller caller)
{
    const Stopwatch waited;
    while (!condition()) {
        if (waited.ElapsedSeconds() > patienceInSeconds)
            FailAndEnd("waited in vain", caller);
        RunWaitingEvents();
    }
    return true;
}

void RunFor(int milliseconds)
{
    const Stopwatch waited;
    while (waited.GetElapsedMs() < milliseconds)
        RunWaitingEvents();
}

void ShowWindow(wxTopLevelWindow& window, Caller caller)
{
    // Without a place of its own the window manager moves it once more while the test goes on.
    window.Move(100, 100);
    window.Show();
    WaitFor([&] { return gtk_window_has_toplevel_focus(GTK_WINDOW(window.GetHandle())); }, caller);
}

std::vector<wxWindow*> FindControls(wxWindow& window, const std::function<bool(wxWindow&)>& fits)
{
    std::vector<wxWindow*> found;
    CollectControls(window, fits, found);
    std::ranges::stable_partition(found, [](const wxWindow* control) { return control->IsShownOnScreen(); });
    return found;
}

bool IsCalled(wxWindow& control, std::string_view text)
{
    const wxString wanted = wxString::FromUTF8(text.data(), text.size());
    return wxControl::GetLabelText(control.GetLabel()) == wanted || control.GetName() == wanted ||
           control.GetToolTipText() == wanted;
}

wxButton& FindButton(wxWindow& window, std::string_view label, Caller caller)
{
    return Find<wxButton>(window, label, caller);
}

wxTopLevelWindow& WaitForWindow(std::string_view title, Caller caller)
{
    wxWindow* found = nullptr;
    const auto isThere = [&] {
        for (wxWindow* window : wxTopLevelWindows) {
            if (window->IsShown() && window->GetLabel().utf8_string() == title &&
                gtk_widget_get_mapped(window->GetHandle()))
                found = window;
        }
        return found != nullptr;
    };
    WaitFor(isThere, caller);
    return dynamic_cast<wxTopLevelWindow&>(*found);
}

std::string GetShownTexts(wxWindow& window)
{
    std::string texts;
    for (wxWindow* child : window.GetChildren()) {
        if (!child->IsShown())
            continue;
        if (const auto* text = dynamic_cast<wxStaticText*>(child))
            texts += text->GetLabelText().utf8_string() + "\n";
        texts += GetShownTexts(*child);
    }
    return texts;
}

wxImage Grab(wxWindow& window)
{
    RunSentEvents();
    return ScreenPicture(window).ToImage();
}

void Type(int key, int modifiers)
{
    wxUIActionSimulator().Char(key, modifiers);
    RunSentEvents();
}

void TypeText(const std::string& text)
{
    wxUIActionSimulator().Text(text.c_str());
    RunSentEvents();
}

void MoveTo(wxWindow& window, wxPoint place, Caller caller)
{
    const wxSize size = window.GetSize();
    const wxPoint inside = place == wxDefaultPosition ? wxPoint(size.x / 2, size.y / 2) : place;
    // A window that has just come may still be moved by the window manager.
    const auto isThere = [&] {
        const wxPoint target = window.ClientToScreen(inside);
        if (wxGetMousePosition() == target)
            return true;
        wxUIActionSimulator().MouseMove(target * window.GetContentScaleFactor());
        return false;
    };
    WaitFor(isThere, caller);
    RunSentEvents();
}

void PressButton(int button)
{
    PressAndWaitFor(GDK_BUTTON_PRESS, false, [button] { wxUIActionSimulator().MouseDown(button); });
}

void ReleaseButton(int button)
{
    SendAndWaitFor(GDK_BUTTON_RELEASE, [button] { wxUIActionSimulator().MouseUp(button); });
}

void Click(wxWindow& window, wxPoint place, int button, int modifiers, Caller caller)
{
    MoveTo(window, place, caller);
    HoldModifiers(modifiers, true);
    PressAndWaitFor(GDK_BUTTON_RELEASE, false, [button] { wxUIActionSimulator().MouseClick(button); });
    HoldModifiers(modifiers, false);
}

void DoubleClick(wxWindow& window, wxPoint place, Caller caller)
{
    Click(window, place, 1, 0, caller);
    PressAndWaitFor(GDK_BUTTON_RELEASE, true, [] { wxUIActionSimulator().MouseClick(); });
}

void Drag(wxWindow& window, const std::vector<wxPoint>& places, Caller caller)
{
    MoveTo(window, places.front(), caller);
    PressButton();
    for (const wxPoint& place : places)
        MoveTo(window, place, caller);
    ReleaseButton();
}
