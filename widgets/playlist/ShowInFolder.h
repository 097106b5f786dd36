#pragma once

#include <string>
#include <vector>

/// Has the desktop's file manager show the files, each selected in its folder. Where no file manager offers
/// that, the folders are opened. Returns at once.
void ShowInFolder(const std::vector<std::string>& paths);
