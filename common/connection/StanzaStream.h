#pragma once

#include "common/connection/StanzaReader.h"

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <string>

class ConnectionData;

/// Why a run is over. Thrown where it is noticed, caught by QuorvaneClientConnection::Run.
struct RunEnd {
    enum Kind {
        Lost,   ///< by an error or by the server
        Closed, ///< on purpose
        Refused ///< the log-in
    };
    Kind kind;
    std::string reason; ///< for the log
};

/// The connection as a stream of stanzas, for the thread in Run.
class StanzaStream
{
public:
    /// `received` is told each stanza. Once `closing` is set, the stream is ended: Read throws when the
    /// server has ended it too, or two seconds after everything was sent.
    StanzaStream(std::shared_ptr<ConnectionData> connection, std::function<void(const std::string&)> received,
                 const std::atomic<bool>& closing);

    /// The next stanza. More when none came within the time; the end of the stream throws.
    StanzaReader::Token Read(std::string& text, std::chrono::milliseconds limit);
    /// A stanza that must come within the time.
    std::string ReadStanza(std::chrono::milliseconds limit);

    void Send(const std::string& text);
    void StartCompression();
    /// Whether the line has moved since the last call: something has arrived, if only a part of a stanza, or
    /// what was sent is still going out.
    bool HasMoved();

private:
    void CheckClosing();

    const std::shared_ptr<ConnectionData> connection;
    const std::function<void(const std::string&)> received;
    const std::atomic<bool>& closing;
    StanzaReader reader;
    bool hasArrived = false; ///< anything, since the last HasMoved
    bool closingTagSent = false;
    std::chrono::steady_clock::time_point lastUnsent;
};
