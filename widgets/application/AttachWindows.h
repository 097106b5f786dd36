#pragma once

class SessionFrame;

/// Attaches the windows of all other folders, and their commands, to the session window. Once, at start-up;
/// after it every command has its entry.
void AttachWindows(SessionFrame& frame);
