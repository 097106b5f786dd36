// What the media manager and the compact playlist have in common.
#pragma once

#include <functional>
#include <string>
#include <vector>

class SessionFrame;
class wxPoint;
class wxWindow;

/// The session window's shortcuts for the two playlist windows and the demo film work in this window too.
void BindPlaylistShortcuts(wxWindow& window, SessionFrame& frame);

/// `dropped` gets the paths of files that are dropped on the window, once the drop is over.
void AcceptDroppedFiles(wxWindow& window,
                        std::function<void(const std::vector<std::string>&, const wxPoint&)> dropped);
