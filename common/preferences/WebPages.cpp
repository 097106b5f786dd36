#include "common/preferences/WebPages.h"

#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"

#include <sys/wait.h>
#include <unistd.h>

namespace
{

std::string GetPage(const char* path)
{
    return Preferences::GetInstance()->ServiceWebUrl + path;
}

/// "4.2" of the version "4.2.0": each has a manual of its own.
std::string GetManual()
{
    const std::vector<std::string> version = SplitString(QUORVANE_VERSION, '.');
    return Preferences::GetInstance()->ServiceManualUrl + "/manual/" + version[0] + "." + version[1] + "/";
}

/// Starts a program that has no further tie to this one, so that nobody has to wait for its end.
void StartDetached(const char* const arguments[])
{
    const pid_t child = fork();
    if (child == 0) {
        if (fork() != 0)
            _exit(0);
        setsid();
        execvp(arguments[0], const_cast<char* const*>(arguments));
        _exit(127);
    }
    if (child > 0)
        waitpid(child, nullptr, 0);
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

std::string GetTroubleshootingUrl()
{
    return GetManual() + "Troubleshooting.html";
}

void OpenHelp()
{
    OpenUrlInBrowser(GetManual());
}

void OpenUrlInBrowser(const std::string& url)
{
    const std::string scheme = StringToLower(url.substr(0, url.find(':')));
    if (scheme != "http" && scheme != "https" && scheme != "mailto") {
        LogLine("Not an address for the browser: " + scheme);
        return;
    }
    const char* const arguments[] = {"xdg-open", url.c_str(), nullptr};
    StartDetached(arguments);
}
