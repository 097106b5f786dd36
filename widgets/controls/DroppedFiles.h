#pragma once

#include <functional>
#include <string>
#include <vector>

class wxPoint;
class wxWindow;

/// `dropped` gets the paths of files that are dropped on the window, with shortcuts resolved, once the drop
/// is over.
void AcceptDroppedFiles(wxWindow& window,
                        std::function<void(const std::vector<std::string>&, const wxPoint&)> dropped);
