// Tools for tests with windows. The tests run inside the toolkit's main loop, on a display of their own
// (WindowMain.cpp), and use real pointer and key events:
//
//     ExampleFrame window;
//     ShowWindow(window);
//     ChooseItem(Find<wxChoice>(window, "format"), "PDF");
//     const AnswerDialog replace("Replace the file?", "Yes");
//     Click(FindButton(window, "Export"));
//     WaitFor([&] { return FileExists(path); });
//
// What cannot be found or waited for fails at the caller's line and ends the test program; each case is a
// process of its own. A modal dialog that no InDialog or AnswerDialog waits for fails the case and is
// cancelled. Only a box without buttons, such as the busy box, may come and go unannounced.
#pragma once

#include "tests/support/ThreadSanitizer.h"

#include <wx/event.h>
#include <wx/image.h>
#include <wx/timer.h>
#include <wx/window.h>

#include <functional>
#include <source_location>
#include <string>
#include <string_view>
#include <vector>

class wxButton;
class wxDialog;
class wxFrame;
class wxTopLevelWindow;

using Caller = std::source_location;

/// Reports the failure at the caller's line, lists the windows that are shown, and ends the test program.
[[noreturn]] void FailAndEnd(const std::string& why, Caller caller = Caller::current());

// -- Waiting

/// How long a wait may take before it fails.
inline double patienceInSeconds = hasThreadSanitizer ? 300 : 60;

/// Runs events until the condition holds. The result is always true.
bool WaitFor(const std::function<bool()>& condition, Caller caller = Caller::current());

/// Runs the events of that time. Only for what must not happen: wait for everything else with WaitFor.
void RunFor(int milliseconds);

/// Shows the window, and returns when it stands in its place and has the focus.
void ShowWindow(wxTopLevelWindow& window, Caller caller = Caller::current());

// -- Finding

/// The controls at any depth that `fits` accepts: first those that are shown, then the hidden ones.
std::vector<wxWindow*> FindControls(wxWindow& window, const std::function<bool(wxWindow&)>& fits);

/// Whether the text is the control's label (without "&"), its name or its tool tip.
bool IsCalled(wxWindow& control, std::string_view text);

/// The first control of that class, at any depth, that is called `text`; without a text, the first of all.
template <class Control = wxWindow>
Control& Find(wxWindow& window, std::string_view text = "", Caller caller = Caller::current())
{
    const std::vector<wxWindow*> found = FindControls(window, [&](wxWindow& control) {
        const auto* const ofThatClass = dynamic_cast<Control*>(&control);
        return ofThatClass && (text.empty() || IsCalled(control, text));
    });
    if (found.empty())
        FailAndEnd("there is no such control: \"" + std::string(text) + "\"", caller);
    return dynamic_cast<Control&>(*found.front());
}

wxButton& FindButton(wxWindow& window, std::string_view label, Caller caller = Caller::current());

/// Waits until a frame or dialog with that title is shown.
wxTopLevelWindow& WaitForWindow(std::string_view title, Caller caller = Caller::current());

/// All static texts that are shown somewhere in the window, one a line.
std::string GetShownTexts(wxWindow& window);

/// What the window looks like on the screen. ScreenPicture.h has the same for single pixels.
wxImage Grab(wxWindow& window);

// -- Keys

/// A key, with wxMOD_..., to the window that has the focus.
void Type(int key, int modifiers = 0);
void TypeText(const std::string& text);

// -- The pointer. Places are in the window's own coordinates, its middle when not given. Button 1 is the left
// one, 3 the right one. Each function returns when the program has received the events.

void MoveTo(wxWindow& window, wxPoint place = wxDefaultPosition, Caller caller = Caller::current());
void PressButton(int button = 1);
void ReleaseButton(int button = 1);

/// Two clicks in a row never count as a double click, and a double click always does, however slow the
/// machine.
void Click(wxWindow& window, wxPoint place = wxDefaultPosition, int button = 1, int modifiers = 0,
           Caller caller = Caller::current());
void DoubleClick(wxWindow& window, wxPoint place = wxDefaultPosition, Caller caller = Caller::current());

/// Presses the left button at the first place, moves through the others and releases it at the last.
void Drag(wxWindow& window, const std::vector<wxPoint>& places, Caller caller = Caller::current());

// -- Menus and lists

/// Chooses from the frame's menu bar: {"File", "Export", "Notes..."}. The entry must be enabled.
void ChooseFromMenuBar(wxFrame& frame, const std::vector<std::string>& path,
                       Caller caller = Caller::current());

/// Chooses the entry or page with that text in a choice, combo box, list box, radio box or notebook.
void ChooseItem(wxWindow& list, const std::string& text, Caller caller = Caller::current());

/// Chooses from the next pop-up menu: {"Compare", "Side by Side"}. The entry must be enabled. With an empty
/// path the menu is only closed. The test fails when no menu has opened by the end of this object's life.
class InPopupMenu
{
public:
    explicit InPopupMenu(std::vector<std::string> path, Caller caller = Caller::current());
    ~InPopupMenu();

    bool IsDone() const { return done; }

    /// The entries of the menu's first level; disabled ones stand in round brackets.
    std::vector<std::string> entries;

private:
    const Caller caller;
    wxTimer timer;
    bool done = false;
};

// -- Modal dialogs

/// Puts the next modal dialog through something: `act` is called inside its modal run, as soon as it has the
/// focus. A dialog that is still there afterwards is ended with wxID_ABORT. Several of these take the dialogs
/// in the order in which they were made. The test fails when no dialog has come by the end of this object's
/// life.
class InDialog
{
public:
    explicit InDialog(std::function<void(wxDialog&)> act, Caller caller = Caller::current());
    ~InDialog();

    bool IsDone() const { return done; } ///< the dialog has come

protected:
    bool takesBusyBoxes = true;

private:
    const Caller caller;
    wxTimer timer;
    bool done = false;
};

/// Expects a modal dialog whose title or texts hold `text`, and presses its button. Passes over busy boxes.
class AnswerDialog : public InDialog
{
public:
    AnswerDialog(const std::string& text, const std::string& button, Caller caller = Caller::current());
};

/// Expects the toolkit's dialog for a file or a folder, and chooses that path in it.
class AnswerFileDialog : public InDialog
{
public:
    explicit AnswerFileDialog(const std::string& path, Caller caller = Caller::current());
};

/// While it lives, modal dialogs need no InDialog: for those that the program ends itself, such as a progress
/// dialog with a button to cancel.
struct DialogsEndByThemselves {
    DialogsEndByThemselves();
    ~DialogsEndByThemselves();
};

/// Starts to fail the cases that show a dialog which nobody expects. The main function calls it.
void WatchForUnexpectedDialogs();
