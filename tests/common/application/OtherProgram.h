#pragma once

#include <cstdio>
#include <functional>
#include <string>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

/// A second copy of the program, since one process has one session. It answers each line with one line. Make
/// it before anything that starts threads.
class OtherProgram
{
public:
    using Answer = std::function<std::string(const std::string& line)>;

    /// `start` is called in the other process, with the first question.
    explicit OtherProgram(const std::function<Answer()>& start)
    {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0)
            std::abort();
        process = fork();
        close(ends[process == 0 ? 0 : 1]);
        stream = fdopen(ends[process == 0 ? 1 : 0], "r+");
        if (process != 0)
            return;
        Answer answer;
        for (std::string line = ReadLine(); !line.empty(); line = ReadLine()) {
            if (!answer)
                answer = start();
            std::fprintf(stream, "%s\n", answer(line).c_str());
            std::fflush(stream);
        }
        answer = nullptr;
        _exit(0);
    }
    ~OtherProgram()
    {
        std::fclose(stream); // it ends with it
        waitpid(process, nullptr, 0);
    }
    OtherProgram(const OtherProgram&) = delete;
    OtherProgram& operator=(const OtherProgram&) = delete;

    std::string Ask(const std::string& line)
    {
        std::fprintf(stream, "%s\n", line.c_str());
        std::fflush(stream);
        return ReadLine();
    }

private:
    std::string ReadLine()
    {
        std::string line;
        for (int c; (c = std::fgetc(stream)) != EOF && c != '\n';)
            line += static_cast<char>(c);
        return line;
    }

    pid_t process = -1;
    FILE* stream = nullptr;
};
