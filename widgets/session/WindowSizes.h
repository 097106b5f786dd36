// The size of the session window on its display, and of the picture in it. Lengths are the toolkit's: on a
// screen of double scale each is two pixels.
#pragma once

#include <wx/gdicmn.h>

class SessionFrame;
class wxWindow;

/// The work area, without task bars, of the display that shows the window; else that of the first display.
wxSize GetDisplayClientSize(const wxWindow& window);

/// True when the display is too small for the window with a picture of that size.
bool IsViewTooSmall(const SessionFrame& frame, const wxSize& view);
/// The opposite, but false without media.
bool FitsOnDisplay(const SessionFrame& frame, const wxSize& view);

/// The commands that size the window for its media, at once or from item to item.
void AttachSizeCommands(SessionFrame& frame);
