// The colours of windows, for the light theme and the dark one. Write down the colour that is meant for light
// ground, and ask here what to paint with:
//
//     SetTextColour(*message, wxColour(200, 0, 0));            // a label
//
//     const wxColour fill = ThemedFill(wxColour(237, 243, 254)); // in a paint handler
//     dc.SetBrush(fill);
//     dc.SetTextForeground(ReadableOn(fill, *wxBLACK));
//
// Links (ClickableStaticText) and icons (ResourceBase::BitmapFromResource) follow the theme by themselves.
// ThemeChanges.h tells what happens when the theme changes while windows are open.
#pragma once

#include <wx/colour.h>

class wxWindow;

bool IsDarkTheme();
bool IsDark(const wxColour& ground);

/// What lies behind the window: its own background colour, else that of the nearest parent, else the theme's.
wxColour GetGround(const wxWindow& window);

/// Gives a frame the ground of dialogs, now and in later themes. On some themes its own is darker.
void KeepDialogGround(wxWindow& frame);

/// The text colour for that ground: the hue of `colour`, with a contrast of at least 4.5:1. On light ground a
/// colour that has this contrast stays as it is. On dark ground black becomes light, and grey stays dimmer.
wxColour ReadableOn(const wxColour& ground, const wxColour& colour);

/// Gives a label the readable form of the colour.
void SetTextColour(wxWindow& window, const wxColour& colour);

/// Fits the colour of the last `SetTextColour` to the present ground. Other windows stay as they are.
void RenewTextColour(wxWindow& window);

/// The colour of an area or a line: a row, a highlight, a border. It stays as it is in the light theme. In
/// the dark theme white becomes the ground of lists, and other light colours stand out from that in their own
/// hue.
wxColour ThemedFill(const wxColour& colour);

/// `part` (0 to 1) of the way from one colour to the other.
wxColour Mix(const wxColour& from, const wxColour& to, double part);

/// From 1 (none) to 21 (black and white), as the accessibility guidelines for the web define it.
double GetContrast(const wxColour& one, const wxColour& other);
