#pragma once

#include "tests/support/CommandOutput.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include <X11/Xlib.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

/// Looks again and again, for as long as the slowest machine may need.
inline bool WaitUntil(const std::function<bool()>& done,
                      std::chrono::seconds limit = std::chrono::seconds(120))
{
    const auto end = std::chrono::steady_clock::now() + limit;
    while (!done()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    return true;
}

/// A started copy of the program. It uses the home folder and the display that the environment names.
class Program
{
public:
    explicit Program(std::vector<std::string> options = {}, const char* path = PROGRAM)
    {
        options.insert(options.begin(), path);
        std::vector<char*> list;
        for (std::string& option : options)
            list.push_back(option.data());
        list.push_back(nullptr);
        process = fork();
        if (process != 0)
            return;
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        const rlimit noCore{0, 0};
        setrlimit(RLIMIT_CORE, &noCore);
        execv(list[0], list.data());
        _exit(127);
    }
    ~Program()
    {
        if (status)
            return;
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    void Signal(int signal) const { kill(process, signal); }

    bool HasEnded()
    {
        int result = 0;
        if (!status && waitpid(process, &result, WNOHANG) == process)
            status = result;
        return status.has_value();
    }
    /// Its exit code, or the negative number of the signal that ended it.
    int WaitForEnd()
    {
        if (!WaitUntil([this] { return HasEnded(); })) {
            ADD_FAILURE() << "the program does not end";
            return -1000;
        }
        return WIFSIGNALED(*status) ? -WTERMSIG(*status) : WEXITSTATUS(*status);
    }

private:
    pid_t process;
    std::optional<int> status;
};

/// The session that the program has saved by itself, into the folder that is set for it; empty without one.
inline std::string ReadOwnCopy(const std::string& folder)
{
    std::error_code missing;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder, missing))
        if (file.path().extension() == ".qvj")
            return TestHome::Slurp(file.path());
    return "";
}

/// The windows on the screen whose title fits the regular expression.
inline std::vector<unsigned long> FindWindows(const std::string& title)
{
    std::vector<unsigned long> windows;
    FILE* search = popen(("xdotool search --onlyvisible --name '" + title + "' 2>/dev/null").c_str(), "r");
    for (unsigned long window; std::fscanf(search, "%lu", &window) == 1;)
        windows.push_back(window);
    pclose(search);
    return windows;
}

inline bool IsShown(const std::string& title)
{
    return !FindWindows(title).empty();
}

/// The titles of all windows on the screen, to tell why a wait has failed.
inline std::string GetShownTitles()
{
    return GetCommandOutput("xdotool search --onlyvisible --name . getwindowname %@ 2>&1");
}

/// Gives the window the keyboard and types with xdotool. By a call of its own: after a search it would send
/// keys to the window that was found, and one that opens another window would stay down for ever.
inline void TypeInto(const std::string& title, const std::string& keys)
{
    (void)!std::system(("xdotool search --onlyvisible --name '" + title +
                        "' windowfocus --sync >/dev/null 2>&1 && xdotool " + keys)
                           .c_str());
}

/// On a slow machine the key may reach what comes after the window, so use none that does harm there.
inline void Press(const std::string& title, const std::string& key)
{
    TypeInto(title, "key " + key);
}

/// What a click on the close box does.
inline void CloseWindows(const std::string& title)
{
    Display* display = XOpenDisplay(nullptr);
    for (const unsigned long window : FindWindows(title)) {
        XEvent event{};
        event.xclient.type = ClientMessage;
        event.xclient.window = window;
        event.xclient.format = 32;
        event.xclient.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
        event.xclient.data.l[0] = static_cast<long>(XInternAtom(display, "WM_DELETE_WINDOW", False));
        event.xclient.data.l[1] = CurrentTime;
        XSendEvent(display, window, False, NoEventMask, &event);
    }
    XCloseDisplay(display);
}
