#pragma once

#include "tests/peers/Peer.h"

#include <cstdlib>

/// The stand-in of the session service (tests/peers/session-server), run for one test.
class SessionServer
{
public:
    /// The accounts are "NAME PASSWORD". Throws when the server does not start.
    explicit SessionServer(const std::vector<std::string>& accounts, const std::string& transcript = "")
        : peer(MakeArguments(accounts, transcript))
    {
    }

    int GetPort(const std::string& name) const { return std::atoi(peer[name].c_str()); }

    std::string GetCaFile() const { return peer["ca"]; }

    /// What the command tells, without its "ok". Throws when the server refuses it.
    std::string Command(const std::string& line)
    {
        const std::string answer = peer.Ask(line);
        if (answer.rfind("ok", 0) != 0)
            throw std::runtime_error(line + ": " + answer);
        return answer.size() > 3 ? answer.substr(3) : "";
    }

private:
    static std::vector<std::string> MakeArguments(const std::vector<std::string>& accounts,
                                                  const std::string& transcript)
    {
        std::vector<std::string> arguments = {"session-server", "--end-with-parent"};
        for (const std::string& account : accounts)
            arguments.insert(arguments.end(), {"--account", account});
        if (!transcript.empty())
            arguments.insert(arguments.end(), {"--transcript", transcript});
        return arguments;
    }

    Peer peer;
};
