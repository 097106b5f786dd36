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
#include <glib.h>
#include <wx/init.h>
#include <wx/log.h>

#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <iostream>
#include <string>
#include <sys/stat.h>
#include <sys/statvfs.h>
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

/// Mesa writes its index of compiled shaders through memory, into a file with holes. On a full disk the next
/// new shader would end the program. So the holes are filled while there is plenty of room; else it goes
/// without: the last room is for the user's work.
void MakeRoomForShaders()
{
    constexpr off_t size = 1310728; // in all versions that have this file
    const std::string folder = std::string(g_get_user_cache_dir()) + "/mesa_shader_cache";
    const std::string path = folder + "/index";
    g_mkdir_with_parents(folder.c_str(), 0700); // what lies there is run: nobody else may put it there
    const int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
    struct stat found;
    struct statvfs disk;
    bool isWhole = file >= 0 && fstat(file, &found) == 0 && found.st_blocks * 512 >= size;
    if (!isWhole && fstatvfs(file, &disk) == 0 && disk.f_bavail * disk.f_frsize > 16 * size) {
        isWhole = posix_fallocate(file, 0, size) == 0;
        if (!isWhole)
            unlink(path.c_str()); // a quota: gives back what was taken
    }
    if (!isWhole)
        setenv("MESA_SHADER_CACHE_DISABLE", "true", 0);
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
    MakeRoomForShaders();
    gdk_set_allowed_backends("x11"); // the pictures are drawn through GLX
    int toolkitArgc = 1;             // the rest has been read, and is not the toolkit's
    const int result = wxEntry(toolkitArgc, argv);
    DeleteTempDirectory();
    return result == 0 ? 0 : 1;
}
