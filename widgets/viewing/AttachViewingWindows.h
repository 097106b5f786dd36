#pragma once

class SessionFrame;

/// Adds the windows that set how the picture is looked at, and their commands.
void AttachViewingWindows(SessionFrame& frame);
