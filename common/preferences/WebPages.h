// The project's web pages, and showing a page in the user's browser.
#pragma once

#include <string>

// Without a web service in the settings these are paths alone, for which the guide is opened.
std::string GetPasswordPage(); ///< where a forgotten password is reset
std::string GetExpiredAccountPage();
std::string GetSessionLoginPage();
std::string GetDownloadPage();

// The manual of this version: the installed guide, or the site that the settings name
void OpenHelp();
void OpenTroubleshooting();

/// Hands an http, https or mailto address to the desktop; any other is refused, but for the paths above.
/// Whether a browser opened is not known.
void OpenUrlInBrowser(const std::string& url);
