/*
 * A WebSocket client on top of a libcurl connection. fromUrl connects and shakes hands, and blocks
 * until that is done or given up. After that the owner calls poll to move bytes between the
 * connection and the buffers `received` and `toSend`, and dispatch to cut whole frames out of
 * `received` and hand on finished messages. send and close merely queue a frame, so nothing leaves
 * until the next poll.
 */
#include "common/ftrack/WebSocket.h"

#include "common/foundations/BrokenPipeGuard.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <poll.h>
#include <utility>

namespace
{

enum Opcode { Continuation = 0, Text = 1, Binary = 2, Close = 8, Ping = 9, Pong = 10 };

// The same value in different bytes: finalBit belongs to the first byte of a frame, maskBit to the
// second.
constexpr int finalBit = 0x80, maskBit = 0x80;
constexpr size_t longestMessage = 16 << 20, longestHandshake = 64 << 10;

struct FrameHeader {
    bool isFinal;
    int opcode;
    uint64_t length;
    std::string mask; ///< empty: the payload is plain
    size_t size;      ///< of the header itself
};

/// Nothing while it has not arrived whole.
std::optional<FrameHeader> ReadHeader(std::string_view bytes)
{
    if (bytes.size() < 2)
        return std::nullopt;
    const auto byte = [&](size_t index) { return static_cast<unsigned char>(bytes[index]); };
    const unsigned shortLength = byte(1) & 0x7f;
    // Short lengths stand in the second byte itself; 126 and 127 announce 2 or 8 more bytes,
    // highest first. A second byte of 0xFE means masked and 126, so the header takes 2 + 2 + 4 = 8
    // bytes, and length bytes 0x01 0x2C give 300.
    const size_t lengthSize = shortLength == 127 ? 8 : shortLength == 126 ? 2 : 0;
    const size_t maskSize = byte(1) & maskBit ? 4 : 0;
    if (bytes.size() < 2 + lengthSize + maskSize)
        return std::nullopt;
    uint64_t length = lengthSize == 0 ? shortLength : 0;
    for (size_t i = 0; i < lengthSize; ++i)
        length = length << 8 | byte(2 + i);
    return FrameHeader{(byte(0) & finalBit) != 0, byte(0) & 0x0f, length,
                       std::string(bytes.substr(2 + lengthSize, maskSize)), 2 + lengthSize + maskSize};
}

// XOR undoes itself, so the same function masks what is sent and unmasks what arrives.
std::string Masked(std::string_view payload, const std::string& mask)
{
    std::string bytes(payload);
    for (size_t i = 0; !mask.empty() && i < bytes.size(); ++i)
        bytes[i] ^= mask[i % 4];
    return bytes;
}

std::string RandomBytes(size_t count)
{
    std::string bytes(count, '\0');
    std::ranges::generate(bytes, [] { return static_cast<char>(RandomNumber(256)); });
    return bytes;
}

} // namespace

std::unique_ptr<WebSocket> WebSocket::fromUrl(const std::string& url, std::function<bool()> giveUp)
{
    // The address goes into the request as it is, where a blank or line break would split the
    // request line or add headers.
    const bool hasBlank = std::ranges::any_of(url, [](unsigned char character) { return character <= ' '; });
    if (hasBlank || !(url.starts_with("ws://") || url.starts_with("wss://")))
        return nullptr;
    const size_t hostStart = url.find("//") + 2, hostEnd = std::min(url.find('/', hostStart), url.size());

    // libcurl only makes the connection, with its checks, and then carries the bytes.
    std::unique_ptr<WebSocket> socket(new WebSocket);
    CurlHandle& connection = socket->connection;
    connection.SetUrl("http" + url.substr(2, hostEnd - 2));
    connection.Set(CURLOPT_CONNECT_ONLY, 1L);
    connection.Set(CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));
    connection.GiveUpWhen(giveUp);
    const std::string target = hostEnd == url.size() ? "/" : url.substr(hostEnd);
    if (!connection.Perform().Ok() ||
        !socket->ShakeHands(url.substr(hostStart, hostEnd - hostStart), target, giveUp))
        return nullptr;
    return socket;
}

bool WebSocket::ShakeHands(const std::string& host, const std::string& target,
                           const std::function<bool()>& giveUp)
{
    toSend = "GET " + target + " HTTP/1.1\r\nHost: " + host +
             "\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Key: " +
             Base64Encode(RandomBytes(16)) + "\r\nSec-WebSocket-Version: 13\r\n\r\n";
    size_t end;
    while ((end = received.find("\r\n\r\n")) == std::string::npos) {
        if (state == State::Closed || received.size() > longestHandshake || giveUp())
            return false;
        poll(std::chrono::milliseconds(100));
    }
    const bool isAccepted = received.starts_with("HTTP/1.1 ") && ParseInt(received.substr(9, 8)) == 101;
    // Bytes after the blank line stay: the server's first frames may have come along with its
    // reply.
    received.erase(0, end + 4);
    return isAccepted;
}

void WebSocket::poll(std::chrono::milliseconds limit)
{
    if (state == State::Closed)
        return;
    curl_socket_t socket = CURL_SOCKET_BAD;
    curl_easy_getinfo(connection.Get(), CURLINFO_ACTIVESOCKET, &socket);
    // Writability is asked for only when something is to be sent; an idle socket is nearly always
    // writable, and the wait would end at once.
    pollfd wanted{socket, static_cast<short>(toSend.empty() ? POLLIN : POLLIN | POLLOUT), 0};
    ::poll(&wanted, 1, static_cast<int>(limit.count()));

    const BrokenPipeGuard guard;
    Read();
    Write();
    if (state == State::Closing && toSend.empty())
        state = State::Closed;
    if (state == State::Closed)
        connection = CurlHandle();
}

void WebSocket::Read()
{
    std::array<char, 16384> buffer;
    // Stops at about 32 MiB that dispatch has not taken yet; the rest waits in the connection.
    while (received.size() <= 2 * longestMessage) {
        size_t count = 0;
        const CURLcode code = curl_easy_recv(connection.Get(), buffer.data(), buffer.size(), &count);
        // CURLE_AGAIN just means that there is no more for now, while success with no bytes means
        // that the other side has closed.
        if (code != CURLE_AGAIN && (code != CURLE_OK || count == 0)) {
            LogLine(code == CURLE_OK ? "WebSocket: Connection closed!" : "WebSocket: Connection error!");
            state = State::Closed;
        }
        if (code != CURLE_OK || count == 0)
            return;
        received.append(buffer.data(), count);
    }
}

void WebSocket::Write()
{
    while (state != State::Closed && !toSend.empty()) {
        size_t count = 0;
        const CURLcode code = curl_easy_send(connection.Get(), toSend.data(), toSend.size(), &count);
        if (code == CURLE_AGAIN)
            return;
        if (code != CURLE_OK)
            state = State::Closed;
        toSend.erase(0, count);
    }
}

void WebSocket::dispatch(const std::function<void(const std::string&)>& onMessage)
{
    while (const std::optional<FrameHeader> header = ReadHeader(received)) {
        // The limit is for the whole message, not the frame: with 10 MiB gathered, a frame of 7
        // MiB is too long. Since every part passes this test before it is appended, the
        // subtraction cannot wrap.
        if (header->length > longestMessage - message.size()) {
            received.clear();
            return close();
        }
        if (header->length > received.size() - header->size)
            return;
        const std::string payload =
            Masked(std::string_view(received).substr(header->size, header->length), header->mask);
        received.erase(0, header->size + header->length);
        if (header->opcode <= Binary) {
            message += payload;
            if (header->isFinal)
                onMessage(std::exchange(message, {}));
        } else if (header->opcode == Ping) {
            Queue(Pong, payload);
        } else if (header->opcode != Pong) {
            // A Close frame or an unknown opcode. Doing this twice does no harm, as Queue ignores
            // frames once the socket is no longer open.
            close();
        }
    }
}

void WebSocket::send(std::string_view text)
{
    Queue(Text, text);
}

void WebSocket::close()
{
    // Queued before the state changes, because Queue takes frames only while the socket is open.
    Queue(Close, "");
    if (state == State::Open)
        state = State::Closing;
}

void WebSocket::Queue(int opcode, std::string_view payload)
{
    if (state != State::Open)
        return;
    const uint64_t length = payload.size();
    // A length of 125 fits the second byte, 300 is sent as 126 and two bytes, and 65536 as 127 and
    // eight bytes.
    const int lengthSize = length > 65535 ? 8 : length > 125 ? 2 : 0;
    toSend += static_cast<char>(finalBit | opcode);
    toSend += static_cast<char>(maskBit | (lengthSize == 8 ? 127 : lengthSize == 2 ? 126 : length));
    for (int i = lengthSize - 1; i >= 0; --i)
        toSend += static_cast<char>(length >> 8 * i);
    // The protocol wants a client's frames masked, each with a fresh mask.
    const std::string mask = RandomBytes(4);
    toSend += mask + Masked(payload, mask);
}
