#pragma once

#include <string>

class wxWindow;

enum class NewFolders { No, Yes };

/// Lets the user choose a folder that is there and can be read. With new ones the dialog has a button that
/// makes them; a misspelt path never becomes one. It begins at `start`, or at the nearest folder above that
/// is still there. Empty when they cancel.
std::string AskForFolder(wxWindow* parent, const char* message, const std::string& start,
                         NewFolders newFolders = NewFolders::No);
