#pragma once

/// From now on, open windows follow when the desktop changes between a light theme and a dark one: labels
/// that got their colour from `SetTextColour`, the toolkit's lists and grids, and the built-in pictures of
/// buttons, tool bars and static bitmaps. What paints itself asks Theme.h and `ResourceBase::InCurrentTheme`
/// each time; whatever else keeps a colour of the theme handles wxEVT_SYS_COLOUR_CHANGED. Call it once, at
/// start-up.
void FollowThemeChanges();
