// The program's own folders. Any thread.
#pragma once

#include <string>

/// A new random UUID for this run, in lower case, never with "0" in front: the prefix of drawings' ids.
const std::string& GetClientId();

/// The run's own temporary folder, for this user only, without a trailing "/". Made at the first call, in the
/// folder that TMPDIR names or else in /var/tmp. It has room for films and stays as long as the program runs.
std::string GetTempDirectory();
/// Removes the temporary folders that this user's earlier runs left behind after a signal or a crash, since
/// they hold pictures of films.
void DeleteAbandonedTempDirectories();
void DeleteTempDirectory(); ///< at the end; links are not followed

std::string GetHomeDirectory(); ///< no trailing "/"
std::string GetExecutableDirectory();
std::string GetResourceFolder();     ///< the installed files: demo media, certificates; with a trailing "/"
std::string GetDesktopDirectory();   ///< the home folder when there is none; no trailing "/"
std::string GetUserDataFolder();     ///< reports and feedback; made for this user only
std::string GetUserConfigFolder();   ///< settings and the key of the saved passwords; made for this user only
std::string GetSystemConfigFolder(); ///< settings for all users, read only
/// The certificates that servers are checked against: `setting` when it is not empty, else "cacert.pem" among
/// the installed files, else the system's own.
std::string GetCaCertificatePath(const std::string& setting = "");
