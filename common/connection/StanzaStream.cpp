/*
 * Turns the bytes of a connection into whole stanzas, and the ways a stream can end into RunEnd
 * exceptions. Read alternates between taking tokens from the reader and feeding it what the
 * connection gives. Whenever no token is ready, CheckClosing looks at the shared `closing` flag,
 * sends the closing tag once and watches over the end.
 */
#include "common/connection/StanzaStream.h"

#include "common/connection/ConnectionData.h"
#include "common/foundations/Log.h"

#include <algorithm>
#include <utility>

namespace
{
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto closingLimit = 2s;
} // namespace

StanzaStream::StanzaStream(std::shared_ptr<ConnectionData> connection,
                           std::function<void(const std::string&)> received, const std::atomic<bool>& closing)
    : connection(std::move(connection)), received(std::move(received)), closing(closing)
{
    reader.onSkipped = [](const std::string& reason) { LogLine("A stanza is skipped: " + reason); };
}

StanzaReader::Token StanzaStream::Read(std::string& text, std::chrono::milliseconds limit)
{
    const auto end = Clock::now() + limit;
    std::string data;
    while (true) {
        // The reader is asked before the connection, as one piece of data may hold several
        // stanzas. Even with a limit of 0, Read gives those that have already arrived.
        const StanzaReader::Token token = reader.Next(text);
        if (token == StanzaReader::Token::Broken)
            throw RunEnd{RunEnd::Lost, reader.GetFault()};
        if (token == StanzaReader::Token::StreamEnd)
            throw RunEnd{RunEnd::Lost, "the server has ended the stream"};
        if (token != StanzaReader::Token::More) {
            if (received)
                received(text);
            return token;
        }
        CheckClosing();
        const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(end - Clock::now());
        if (left <= 0ms)
            return token;
        data.clear();
        // While closing, each wait is cut to 100 ms so that CheckClosing gets its turn often
        // enough to keep to its limit.
        const ReadState state =
            connection->Read(data, closing ? std::min<std::chrono::milliseconds>(left, 100ms) : left);
        if (state == ReadState::Closed)
            throw RunEnd{RunEnd::Lost, "End of stream"};
        if (state == ReadState::Failed)
            throw RunEnd{RunEnd::Lost, "the stream has failed"};
        hasArrived |= state == ReadState::Data;
        reader.Add(data);
    }
}

void StanzaStream::CheckClosing()
{
    if (!closing)
        return;
    if (!closingTagSent)
        connection->Send("</stream:stream>");
    closingTagSent = true;
    const auto now = Clock::now();
    // The two seconds count anew from each look that still finds unsent data, so a slow line is
    // not cut off while it is sending.
    if (connection->HasUnsentData())
        lastUnsent = now;
    else if (now - lastUnsent > closingLimit)
        throw RunEnd{RunEnd::Closed, "the server did not answer the end of the stream"};
}

std::string StanzaStream::ReadStanza(std::chrono::milliseconds limit)
{
    std::string text;
    const StanzaReader::Token token = Read(text, limit);
    if (token != StanzaReader::Token::Stanza)
        throw RunEnd{RunEnd::Lost, "the server did not answer as expected"};
    return text;
}

void StanzaStream::Send(const std::string& text)
{
    connection->Send(text);
}

void StanzaStream::StartCompression()
{
    connection->StartCompression();
}

bool StanzaStream::HasMoved()
{
    // The exchange stands first so that the flag is cleared even when unsent data alone would give
    // true.
    return std::exchange(hasArrived, false) || connection->HasUnsentData();
}
