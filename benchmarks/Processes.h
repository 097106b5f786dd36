// Other programs that a benchmark needs. They end with it at the latest.
#pragma once

#include <csignal>
#include <cstdlib>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

/// `third` becomes its descriptor 3.
inline pid_t Start(const char* const arguments[], int third = -1)
{
    const pid_t child = fork();
    if (child != 0)
        return child;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (third >= 0)
        dup2(third, 3);
    execvp(arguments[0], const_cast<char* const*>(arguments));
    _exit(127);
}

inline void End(pid_t child)
{
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
}

/// A virtual screen, which is this process's display from now on.
inline pid_t StartDisplay()
{
    int ends[2];
    if (pipe(ends) != 0)
        return -1;
    const char* const arguments[] = {"Xvfb",         "-displayfd", "3",   "-screen", "0",
                                     "1600x1000x24", "-nolisten",  "tcp", nullptr};
    const pid_t server = Start(arguments, ends[1]);
    close(ends[1]);
    std::string name = ":";
    for (char byte = 0; read(ends[0], &byte, 1) == 1 && byte != '\n';)
        name += byte;
    close(ends[0]);
    setenv("DISPLAY", name.c_str(), 1);
    return server;
}
