#pragma once

#include <set>
#include <string>

/// Those that can be searched now. A network drive whose server is away would keep a search for ever, and
/// with it the files that lie elsewhere. Folders that are not there answer, too. A folder has ten seconds;
/// after two silent ones of a drive the others there are not waited for. Any thread but the GUI thread.
std::set<std::string> SelectAnsweringFolders(const std::set<std::string>& folders);
/// The same for the folder of one file, and for any thread.
bool IsFolderAnswering(const std::string& path);
