// The main function of every test program with windows: a virtual display with a window manager of its own,
// and the test cases inside the toolkit's running main loop, so that modal boxes, timers and posted work
// behave as in the program. Nothing starts when the cases are only listed. KEEP_DISPLAY=1 uses the display
// that is there.

#include "common/foundations/GuiQueue.h"
#include "common/foundations/Timing.h"
#include "tests/support/Windows.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <wx/uiaction.h>
#include <wx/wx.h>

#include <gtk/gtk.h>

#include <X11/Xatom.h>
#include <X11/Xlib.h>

#include <csignal>
#include <cstdlib>
#include <cstring>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

/// Starts a program that ends with this one, whatever happens here.
pid_t Start(const std::vector<std::string>& arguments, int keepOpen = -1)
{
    const pid_t child = fork();
    if (child != 0)
        return child;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (keepOpen >= 0)
        dup2(keepOpen, 3);
    std::vector<char*> list;
    for (const std::string& argument : arguments)
        list.push_back(const_cast<char*>(argument.c_str()));
    list.push_back(nullptr);
    freopen("/dev/null", "w", stdout);
    freopen("/dev/null", "w", stderr);
    execvp(list[0], list.data());
    _exit(127);
}

/// An X server of our own on a free display number, which it reports when it is ready.
pid_t StartDisplay()
{
    int ends[2];
    if (pipe(ends) != 0)
        return -1;
    const pid_t server =
        Start({"Xvfb", "-displayfd", "3", "-screen", "0", "1600x1000x24", "-nolisten", "tcp"}, ends[1]);
    close(ends[1]);
    std::string number;
    char byte = 0;
    while (read(ends[0], &byte, 1) == 1 && byte != '\n')
        number += byte;
    close(ends[0]);
    if (number.empty())
        return -1;
    setenv("DISPLAY", (":" + number).c_str(), 1);
    return server;
}

/// Windows that are there before the manager get no focus.
void WaitForManager()
{
    Display* display = XOpenDisplay(nullptr);
    const Atom name = XInternAtom(display, "_NET_SUPPORTING_WM_CHECK", False);
    for (unsigned long count = 0; count == 0; usleep(10000)) {
        Atom type;
        int format;
        unsigned long left;
        unsigned char* value = nullptr;
        XGetWindowProperty(display, DefaultRootWindow(display), name, 0, 1, False, XA_WINDOW, &type, &format,
                           &count, &left, &value);
        XFree(value);
    }
    XCloseDisplay(display);
}

class TestApp : public wxApp
{
public:
    bool OnInit() override
    {
        SetExitOnFrameDelete(false);
        wxInitAllImageHandlers();
        GuiQueue::Start([] { wxTheApp->CallAfter([] { GuiQueue::RunNext(); }); });
        CallAfter([this] {
            result = RUN_ALL_TESTS();
            ExitMainLoop();
        });
        return true;
    }
    void OnAssertFailure(const wxChar* file, int line, const wxChar* function, const wxChar* condition,
                         const wxChar* message) override
    {
        ADD_FAILURE() << "toolkit assertion: " << wxString(file).utf8_string() << ":" << line << " "
                      << wxString(condition).utf8_string() << " "
                      << wxString(message ? message : L"").utf8_string();
    }
    int OnRun() override
    {
        wxApp::OnRun();
        return result;
    }

private:
    int result = 1;
};

void RunWaitingEvents()
{
    while (gtk_events_pending())
        gtk_main_iteration();
    // The toolkit's own idle work does not run by itself below an event handler.
    wxTheApp->ProcessPendingEvents();
    wxTheApp->ProcessIdle();
    wxMilliSleep(2);
}

bool IsReady(const wxDialog& dialog)
{
    return dialog.IsModal() && gtk_window_has_toplevel_focus(GTK_WINDOW(dialog.GetHandle()));
}

wxPoint GetPlace(wxWindow& window, wxPoint place)
{
    const wxSize size = window.GetSize();
    return window.ClientToScreen(place == wxDefaultPosition ? wxPoint(size.x / 2, size.y / 2) : place);
}

} // namespace

void ShowWindow(wxTopLevelWindow& window)
{
    // Without a place of its own the window manager moves it once more while the test goes on.
    window.Move(100, 100);
    window.Show();
    WaitFor([&] { return gtk_window_has_toplevel_focus(GTK_WINDOW(window.GetHandle())); });
}

bool WaitFor(const std::function<bool()>& condition)
{
    const Stopwatch waited;
    while (!condition()) {
        if (waited.ElapsedSeconds() > 60) {
            ADD_FAILURE() << "waited in vain";
            return false;
        }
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

InDialog::InDialog(std::function<void(wxDialog&)> act)
{
    timer.Bind(wxEVT_TIMER, [this, act = std::move(act)](wxTimerEvent&) {
        for (auto* node = wxTopLevelWindows.GetLast(); node; node = node->GetPrevious()) {
            auto* dialog = dynamic_cast<wxDialog*>(node->GetData());
            if (!dialog || !IsReady(*dialog))
                continue;
            timer.Stop();
            done = true;
            act(*dialog);
            if (dialog->IsModal())
                dialog->EndModal(wxID_ABORT);
            return;
        }
    });
    timer.Start(10);
}

InDialog::~InDialog()
{
    EXPECT_TRUE(done) << "no dialog was shown";
}

void Type(int key, int modifiers)
{
    wxUIActionSimulator().Char(key, modifiers);
    RunWaitingEvents();
}

void TypeText(const std::string& text)
{
    wxUIActionSimulator().Text(text.c_str());
    RunWaitingEvents();
}

void MoveTo(wxWindow& window, wxPoint place)
{
    const wxPoint target = GetPlace(window, place);
    wxUIActionSimulator().MouseMove(target);
    WaitFor([target] { return wxGetMousePosition() == target; });
}

void Click(wxWindow& window, wxPoint place, int button)
{
    MoveTo(window, place);
    wxUIActionSimulator().MouseClick(button);
    RunWaitingEvents();
}

wxButton& FindButton(wxWindow& window, const std::string& label)
{
    for (wxWindow* child : window.GetChildren()) {
        auto* button = dynamic_cast<wxButton*>(child);
        if (button && button->GetLabelText().utf8_string() == label)
            return *button;
    }
    throw std::runtime_error("no button \"" + label + "\"");
}

std::string GetShownTexts(wxWindow& window)
{
    std::string texts;
    for (wxWindow* child : window.GetChildren()) {
        if (child->IsShown() && dynamic_cast<wxStaticText*>(child))
            texts += dynamic_cast<wxStaticText*>(child)->GetLabelText().utf8_string() + "\n";
        texts += GetShownTexts(*child);
    }
    return texts;
}

wxImage Grab(wxWindow& window)
{
    RunWaitingEvents();
    GtkWidget* top = gtk_widget_get_toplevel(window.GetHandle());
    int x = 0, y = 0;
    gtk_widget_translate_coordinates(window.GetHandle(), top, 0, 0, &x, &y);
    const wxSize size = window.GetSize();
    return wxBitmap(gdk_pixbuf_get_from_window(gtk_widget_get_window(top), x, y, size.x, size.y))
        .ConvertToImage();
}

wxIMPLEMENT_APP_NO_MAIN(TestApp);

int main(int argc, char** argv)
{
    testing::InitGoogleMock(&argc, argv);
    if (GTEST_FLAG_GET(list_tests))
        return RUN_ALL_TESTS();
    pid_t server = 0;
    pid_t manager = 0;
    if (!std::getenv("KEEP_DISPLAY")) {
        server = StartDisplay();
        if (server < 0) {
            std::fprintf(stderr, "The virtual display did not start.\n");
            return 1;
        }
        manager = Start({"openbox"});
        WaitForManager();
    }
    unsetenv("WAYLAND_DISPLAY");
    gdk_set_allowed_backends("x11");
    const int result = wxEntry(argc, argv);
    std::fflush(nullptr);
    for (const pid_t child : {manager, server}) {
        if (child > 0) {
            kill(child, SIGKILL);
            waitpid(child, nullptr, 0);
        }
    }
    return result;
}
