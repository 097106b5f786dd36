#include "widgets/application/Program.h"

#include "common/application/ApplicationInterface.h"
#include "common/application/CommandLine.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/Log.h"
#include "widgets/application/CrashHandler.h"
#include "widgets/application/CrashReports.h"
#include "widgets/application/QuorvaneApp.h"
#include "widgets/controls/Texts.h"
#include "widgets/media/IsolatedDecoding.h"
#include "widgets/media/PictureMemory.h"

#include <curl/curl.h>
#include <wx/init.h>
#include <wx/log.h>

#include <csignal>
#include <fcntl.h>
#include <iostream>
#include <unistd.h>

extern "C" void gdk_set_allowed_backends(const char*);

namespace
{

/// The toolkit's own messages would each open a box.
class ToolkitLog : public wxLog
{
    void DoLogText(const wxString& message) override { LogLine("toolkit: " + FromWx(message)); }
};

/// Some launchers close the standard streams. What is opened next would take their places, and the log would
/// go there: into the connection to the display, which then hangs.
void OpenClosedStandardStreams()
{
    int file;
    do
        file = open("/dev/null", O_RDWR);
    while (file >= 0 && file <= STDERR_FILENO);
    close(file);
}

} // namespace

int RunProgram(int argc, char** argv)
{
    OpenClosedStandardStreams();
    std::signal(SIGPIPE, SIG_IGN);
    SetUpPictureMemory();
    CommandLine commandLine;
    if (const int code = commandLine.Parse(argc, argv, std::cout, std::cerr); code != CommandLine::GoOn)
        return code;
    if (!commandLine.uri.empty() && HandOverUri(commandLine.uri))
        return 0;
    PrepareIsolation();
    curl_global_init(CURL_GLOBAL_DEFAULT);
    InstallCrashHandler(GetCrashFolder());
    DeleteAbandonedTempDirectories();

    delete wxLog::SetActiveTarget(new ToolkitLog);
    wxLog::DisableTimestamp(); // the log has its own
    wxApp::SetInstance(new QuorvaneApp(std::move(commandLine)));
    gdk_set_allowed_backends("x11"); // the pictures are drawn through GLX
    int toolkitArgc = 1;             // the rest has been read, and is not the toolkit's
    const int result = wxEntry(toolkitArgc, argv);
    DeleteTempDirectory();
    return result == 0 ? 0 : 1;
}
