#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

/// A running review-client. It ends with this object.
class Participant
{
public:
    explicit Participant(std::string user) : user(std::move(user))
    {
        int toClient[2], fromClient[2];
        if (pipe2(toClient, O_CLOEXEC) != 0 || pipe2(fromClient, O_CLOEXEC) != 0)
            std::abort();
        process = fork();
        if (process == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            dup2(toClient[0], STDIN_FILENO);
            dup2(fromClient[1], STDOUT_FILENO);
            execl(REVIEW_CLIENT, REVIEW_CLIENT, nullptr);
            _exit(127);
        }
        close(toClient[0]);
        close(fromClient[1]);
        input = fdopen(toClient[1], "w");
        output = fdopen(fromClient[0], "r");
    }
    ~Participant()
    {
        std::fclose(input);
        std::fclose(output);
        int status = 0;
        waitpid(process, &status, 0);
        EXPECT_EQ(status, 0) << user << " has failed";
    }
    Participant(const Participant&) = delete;
    Participant& operator=(const Participant&) = delete;

    /// Runs the command and returns what it tells.
    std::string operator()(const std::string& command)
    {
        std::fprintf(input, "%s\n", command.c_str());
        std::fflush(input);
        std::string answer;
        for (int c; (c = std::fgetc(output)) != EOF;) {
            answer += static_cast<char>(c);
            if (answer == ".\n" || answer.ends_with("\n.\n"))
                return answer.substr(0, answer.size() - 2);
        }
        ADD_FAILURE() << user << " has ended at: " << command;
        return "";
    }

    const std::string user;

private:
    pid_t process;
    FILE* input;
    FILE* output;
};
