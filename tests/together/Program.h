#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include <csignal>
#include <cstdlib>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

/// Looks again and again, for as long as the slowest machine may need.
inline bool WaitUntil(const std::function<bool()>& done)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(120);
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
    explicit Program(std::vector<std::string> options = {})
    {
        options.insert(options.begin(), PROGRAM);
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

/// A window with this title, a regular expression, is on the screen.
inline bool IsShown(const std::string& title)
{
    return std::system(("xdotool search --onlyvisible --name '" + title + "' >/dev/null 2>&1").c_str()) == 0;
}

/// Presses a key in the window until something has happened: the first press may come before the window has
/// the keyboard.
inline bool PressUntil(const std::string& title, const std::string& key, const std::function<bool()>& done)
{
    const std::string press = "xdotool search --onlyvisible --name '" + title +
                              "' windowfocus key --clearmodifiers " + key + " >/dev/null 2>&1";
    return WaitUntil([&] {
        if (done())
            return true;
        (void)!std::system(press.c_str());
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        return done();
    });
}
