#pragma once

class wxPoint;
class wxWindow;

/// 0xrrggbb at a place of the window, as the X server has it: the toolkit does not know what GL has painted.
unsigned long GetScreenPixel(const wxWindow& window, const wxPoint& place);
