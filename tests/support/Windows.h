// Tools for tests with windows. They run inside the toolkit's main loop, on a display of their own
// (WindowMain.cpp).
#pragma once

#include <wx/event.h>
#include <wx/image.h>
#include <wx/timer.h>

#include <functional>
#include <string>

class wxButton;
class wxDialog;
class wxTopLevelWindow;
class wxWindow;

/// Runs events until the condition holds. False, and a failed test, when that takes unreasonably long.
bool WaitFor(const std::function<bool()>& condition);

/// Runs the events of that time: for what must not happen.
void RunFor(int milliseconds);

/// Shows the window, and returns when it stands in its place and has the focus.
void ShowWindow(wxTopLevelWindow& window);

/// Puts the next modal dialog through something: `act` is called inside its modal run, as soon as it has the
/// focus. A dialog that is still there afterwards is ended with wxID_ABORT. The test fails when there was
/// none.
class InDialog
{
public:
    explicit InDialog(std::function<void(wxDialog&)> act);
    ~InDialog();

private:
    wxTimer timer;
    bool done = false;
};

/// A key, with wxMOD_..., to the window that has the focus.
void Type(int key, int modifiers = 0);
void TypeText(const std::string& text);

/// Moves the pointer there, in the window's own coordinates; its middle when not given.
void MoveTo(wxWindow& window, wxPoint place = wxDefaultPosition);
void Click(wxWindow& window, wxPoint place = wxDefaultPosition, int button = 1);

/// The window's button with that text.
wxButton& FindButton(wxWindow& window, const std::string& label);
/// All texts that are shown somewhere in the window, one a line.
std::string GetShownTexts(wxWindow& window);

/// What the window looks like on the screen.
wxImage Grab(wxWindow& window);
