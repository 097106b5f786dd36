#pragma once

#include <cstdio>
#include <fcntl.h>
#include <map>
#include <sstream>
#include <stdexcept>
#include <string>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

/// A stand-in of a server, running as long as this object, and also ended when the test crashes. It has to
/// print "ready name=value ..." on its first line, and to end when its standard input is closed.
class Peer
{
public:
    /// `arguments`: the program's name in tests/peers, and its options. Throws when it does not start.
    explicit Peer(std::vector<std::string> arguments)
    {
        arguments[0] = SOURCE_FOLDER "/tests/peers/" + arguments[0];
        Start(arguments);
        std::istringstream ready(ReadLine());
        std::string word;
        if (!(ready >> word) || word != "ready") {
            End();
            throw std::runtime_error(arguments[0] + " does not start");
        }
        while (ready >> word)
            values[word.substr(0, word.find('='))] = word.substr(word.find('=') + 1);
    }
    ~Peer() { End(); }
    Peer(const Peer&) = delete;
    Peer& operator=(const Peer&) = delete;

    const std::string& operator[](const std::string& name) const { return values.at(name); }

    /// Writes the line to its standard input; what it answers, in one line too.
    std::string Ask(const std::string& line)
    {
        std::fprintf(input, "%s\n", line.c_str());
        std::fflush(input);
        return ReadLine();
    }

private:
    void Start(std::vector<std::string>& words)
    {
        std::vector<char*> arguments;
        for (std::string& word : words)
            arguments.push_back(word.data());
        arguments.push_back(nullptr);
        int toPeer[2], fromPeer[2];
        if (pipe2(toPeer, O_CLOEXEC) != 0 || pipe2(fromPeer, O_CLOEXEC) != 0)
            throw std::runtime_error("no pipe");
        process = fork();
        if (process == 0) {
            dup2(toPeer[0], STDIN_FILENO);
            dup2(fromPeer[1], STDOUT_FILENO);
            execv(arguments[0], arguments.data());
            _exit(127);
        }
        close(toPeer[0]);
        close(fromPeer[1]);
        input = fdopen(toPeer[1], "w");
        output = fdopen(fromPeer[0], "r");
    }

    void End()
    {
        std::fclose(input); // it ends with its input
        std::fclose(output);
        if (process > 0)
            waitpid(process, nullptr, 0);
    }

    std::string ReadLine()
    {
        std::string line;
        for (int c; (c = std::fgetc(output)) != EOF && c != '\n';)
            line += static_cast<char>(c);
        return line;
    }

    pid_t process = -1;
    std::FILE* input = nullptr;
    std::FILE* output = nullptr;
    std::map<std::string, std::string> values;
};
