// The stand-in of the session service (tests/peers/session-server), run for one test.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <map>
#include <sstream>
#include <stdexcept>
#include <string>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

class SessionServer
{
public:
    /// The accounts are "NAME PASSWORD". Throws when the server does not start.
    explicit SessionServer(const std::vector<std::string>& accounts, const std::string& transcript = "")
    {
        std::vector<std::string> words = {SOURCE_FOLDER "/tests/peers/session-server", "--end-with-parent"};
        for (const std::string& account : accounts)
            words.insert(words.end(), {"--account", account});
        if (!transcript.empty())
            words.insert(words.end(), {"--transcript", transcript});
        Start(words);

        std::istringstream ready(ReadLine());
        std::string word;
        if (!(ready >> word) || word != "ready")
            throw std::runtime_error("the session server does not start");
        while (ready >> word)
            ports[word.substr(0, word.find('='))] = word.substr(word.find('=') + 1);
    }
    ~SessionServer()
    {
        std::fclose(input); // it ends with its input
        std::fclose(output);
        waitpid(process, nullptr, 0);
    }
    SessionServer(const SessionServer&) = delete;
    SessionServer& operator=(const SessionServer&) = delete;

    int GetPort(const std::string& name) const { return std::atoi(ports.at(name).c_str()); }

    /// What the command tells, without its "ok". Throws when the server refuses it.
    std::string Command(const std::string& line)
    {
        std::fprintf(input, "%s\n", line.c_str());
        std::fflush(input);
        const std::string answer = ReadLine();
        if (answer.rfind("ok", 0) != 0)
            throw std::runtime_error(line + ": " + answer);
        return answer.size() > 3 ? answer.substr(3) : "";
    }

private:
    void Start(std::vector<std::string>& words)
    {
        std::vector<char*> arguments;
        for (std::string& word : words)
            arguments.push_back(word.data());
        arguments.push_back(nullptr);
        int toServer[2], fromServer[2];
        if (pipe2(toServer, O_CLOEXEC) != 0 || pipe2(fromServer, O_CLOEXEC) != 0)
            throw std::runtime_error("no pipe");
        process = fork();
        if (process == 0) {
            dup2(toServer[0], STDIN_FILENO);
            dup2(fromServer[1], STDOUT_FILENO);
            execv(arguments[0], arguments.data());
            _exit(127);
        }
        close(toServer[0]);
        close(fromServer[1]);
        input = fdopen(toServer[1], "w");
        output = fdopen(fromServer[0], "r");
    }

    std::string ReadLine()
    {
        std::string line;
        for (int c; (c = std::fgetc(output)) != EOF && c != '\n';)
            line += static_cast<char>(c);
        return line;
    }

    pid_t process = -1;
    FILE* input = nullptr;
    FILE* output = nullptr;
    std::map<std::string, std::string> ports;
};
