#include "common/preferences/WebPages.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/preferences/ServiceAddresses.h"

#include <filesystem>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

std::string GetPage(const char* path)
{
    return Preferences::GetInstance()->ServiceWebUrl + path;
}

/// Starts a program that has no further tie to this one, so that nobody has to wait for its end.
void StartDetached(const char* const arguments[])
{
    const pid_t child = fork();
    if (child == 0) {
        if (fork() != 0)
            _exit(0);
        setsid();
        close_range(3, ~0U, 0); // an FTP upload ends when nobody holds its connection any more
        execvp(arguments[0], const_cast<char* const*>(arguments));
        _exit(127);
    }
    if (child > 0)
        waitpid(child, nullptr, 0);
}

void OpenOnDesktop(const std::string& url)
{
    const char* const arguments[] = {"xdg-open", url.c_str(), nullptr};
    StartDetached(arguments);
}

/// "4.2" of the version "4.2.0": each has a manual of its own. As long as the settings name no site for it,
/// the guide that was installed with the program takes its place.
void OpenManual(const std::string& page, const std::string& guidePage)
{
    const std::string site = Preferences::GetInstance()->ServiceManualUrl;
    const std::filesystem::path guide = GetResourceFolder() + "../doc/quorvane/documentation/" + guidePage;
    if ((site.empty() || site == ServiceAddresses::ManualUrl) && FileExists(guide)) {
        OpenOnDesktop("file://" + UrlEncode(guide.lexically_normal().string()));
        return;
    }
    const std::vector<std::string> version = SplitString(QUORVANE_VERSION, '.');
    OpenUrlInBrowser(site + "/manual/" + version[0] + "." + version[1] + "/" + page);
}

} // namespace

std::string GetPasswordPage()
{
    return GetPage("/accounts/password");
}

std::string GetExpiredAccountPage()
{
    return GetPage("/accounts/expired");
}

std::string GetSessionLoginPage()
{
    return GetPage("/sessions/login");
}

std::string GetDownloadPage()
{
    return GetPage("/download");
}

void OpenServicePage(const std::string& page)
{
    page.starts_with('/') ? OpenHelp() : OpenUrlInBrowser(page);
}

void OpenHelp()
{
    OpenManual("", "README.html");
}

void OpenTroubleshooting()
{
    OpenManual("Troubleshooting.html", "lost-connection.html");
}

void OpenUrlInBrowser(const std::string& url)
{
    const std::string scheme = StringToLower(url.substr(0, url.find(':')));
    if (scheme != "http" && scheme != "https" && scheme != "mailto") {
        LogLine("Not an address for the browser: " + scheme);
        return;
    }
    OpenOnDesktop(url);
}
