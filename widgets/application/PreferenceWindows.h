#pragma once

class SessionFrame;

/// Attaches the commands of the preferences and feedback dialogs, and has the session window act on changed
/// settings.
void AttachPreferenceWindows(SessionFrame& frame);
