// The project's web pages, and showing a page in the user's browser.
#pragma once

#include <string>

// The pages of the web service. When the settings name none, these are paths alone.
std::string GetPasswordPage(); ///< where a forgotten password is reset
std::string GetExpiredAccountPage();
std::string GetSessionLoginPage();
std::string GetDownloadPage();

void OpenServicePage(const std::string& page); ///< one of these, or the manual in its place

// The manual of this version: the installed guide, or the site that the settings name
void OpenHelp();
void OpenTroubleshooting();

/// Hands an http, https or mailto address to the desktop; any other is refused. Whether a browser opened is
/// not known.
void OpenUrlInBrowser(const std::string& url);
