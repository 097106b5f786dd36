#include "widgets/application/CrashHandler.h"

#include "common/foundations/CrashStack.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/preferences/SystemVersion.h"

#include <csignal>
#include <cstring>
#include <ctime>

#include <execinfo.h>
#include <fcntl.h>
#include <unistd.h>

namespace
{

constexpr int crashSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

/// Made ready at start-up, for after a crash nothing can be trusted that takes memory or a lock.
struct Report {
    std::string path;
    std::string head;
    CrashStack stackOfThisThread;
};
Report* report = nullptr;

const char* GetSignalName(int signal)
{
    switch (signal) {
    case SIGSEGV:
        return "segmentation fault\n\n";
    case SIGBUS:
        return "bus error\n\n";
    case SIGFPE:
        return "arithmetic error\n\n";
    case SIGILL:
        return "illegal instruction\n\n";
    default:
        return "aborted\n\n";
    }
}

void Write(int file, const char* text)
{
    if (write(file, text, std::strlen(text)) < 0)
        return; // a full disk; there is nobody left to tell
}

/// Calls only what is safe in a handler.
void OnCrash(int signal)
{
    for (const int other : crashSignals)
        std::signal(other, SIG_DFL); // also for a crash in here
    const int file = open(report->path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (file >= 0) {
        Write(file, report->head.c_str());
        Write(file, GetSignalName(signal));
        void* calls[100];
        backtrace_symbols_fd(calls, backtrace(calls, 100), file);
        close(file);
    }
    raise(signal); // takes its default action when this returns
}

/// By the time of this start: no second crash can follow in the same run.
std::string GetReportName()
{
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char name[64];
    std::strftime(name, sizeof name, "%Y-%m-%d %H-%M-%S", &local);
    return FormatText("%s %d.txt", name, static_cast<int>(getpid()));
}

} // namespace

void InstallCrashHandler(const std::string& folder)
{
    if (!MakeDirectories(folder))
        return;
    report = new Report;
    report->path = JoinPath(folder, GetReportName());
    report->head = "Quorvane " QUORVANE_VERSION "\n" + GetOSVersionText() + "\n\n";
    void* call;
    backtrace(&call, 1); // the first call loads a library

    struct sigaction action {
    };
    action.sa_handler = OnCrash;
    action.sa_flags = SA_ONSTACK;
    for (const int signal : crashSignals)
        sigaction(signal, &action, nullptr);
}
