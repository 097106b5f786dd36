// A whole client without windows: it logs in, joins a session, keeps the playlist and notes what it hears.
#pragma once

#include "SignalRecord.h"

#include "tests/support/RecordingCommunication.h"

#include <functional>
#include <string>
#include <thread>
#include <vector>

class Participant : public SessionHolder
{
public:
    Participant(std::string account, int port);
    ~Participant() override; ///< logs out

    /// Logs in, with the account's name as the password, and enters the room; with a subject it creates the
    /// session. The nickname is the account and "-1". False when it takes more than a minute.
    bool Join(const std::string& room, const std::string& subject = "");

    /// Waits, at most a minute, for a signal that begins so, and takes it and all before it.
    bool WaitFor(const std::string& beginning);

    std::vector<std::string> heard;                                  ///< signals, without the room
    std::function<void(const std::string&)> onSignal = [](auto&) {}; ///< told each of them

private:
    /// All clients of a test share the one SignalCentre: each listens only while its own events are handled.
    class Communication : public QuorvaneClientCommunication
    {
    public:
        explicit Communication(Participant& participant)
            : QuorvaneClientCommunication(participant), participant(participant)
        {
        }
        void HandleServerEvent(const ServerEvent& event) override;

    private:
        Participant& participant;
    };

    void StartLoginThread() override;
    void Note(const std::string& signal);

    const std::string account;
    Communication communication{*this};
    std::thread loginThread;

public:
    SessionSender sender{communication};
};
