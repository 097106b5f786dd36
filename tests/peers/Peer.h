#pragma once

#include <gtest/gtest.h>

#include <map>
#include <sstream>
#include <string>
#include <vector>

#include <csignal>
#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

/// A stand-in of a server, running as long as this object, and also ended when the test crashes. It has to
/// print "ready name=value ..." on its first line, and to end when its standard input is closed.
class Peer
{
public:
    /// `arguments`: the program's name in tests/peers, and its options.
    explicit Peer(std::vector<std::string> arguments)
    {
        arguments[0] = SOURCE_FOLDER "/tests/peers/" + arguments[0];
        int input[2], output[2];
        if (pipe2(input, O_CLOEXEC) != 0 || pipe2(output, O_CLOEXEC) != 0)
            return;
        std::vector<char*> list;
        for (std::string& argument : arguments)
            list.push_back(argument.data());
        list.push_back(nullptr);
        process = fork();
        if (process == 0) {
            dup2(input[0], 0);
            dup2(output[1], 1);
            execv(list[0], list.data());
            _exit(127);
        }
        close(input[0]);
        close(output[1]);
        keepsRunning = input[1];
        ReadAnswer(output[0]);
        close(output[0]);
        EXPECT_FALSE(values.empty()) << arguments[0] << " did not start";
    }
    ~Peer()
    {
        close(keepsRunning);
        if (process > 0)
            waitpid(process, nullptr, 0);
    }
    Peer(const Peer&) = delete;
    Peer& operator=(const Peer&) = delete;

    const std::string& operator[](const std::string& name) { return values[name]; }

private:
    void ReadAnswer(int output)
    {
        std::string line, word;
        for (char byte = 0; read(output, &byte, 1) == 1 && byte != '\n';)
            line += byte;
        for (std::istringstream words(line); words >> word;)
            if (const size_t equals = word.find('='); equals != std::string::npos)
                values[word.substr(0, equals)] = word.substr(equals + 1);
    }

    std::map<std::string, std::string> values;
    pid_t process = -1;
    int keepsRunning = -1;
};
