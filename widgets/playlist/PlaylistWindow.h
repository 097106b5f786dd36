// What the media manager and the compact playlist have in common.
#pragma once

class SessionFrame;
class wxWindow;

/// The session window's shortcuts for the two playlist windows and the demo film work in this window too.
void BindPlaylistShortcuts(wxWindow& window, SessionFrame& frame);
