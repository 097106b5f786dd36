#include "common/foundations/TcpStream.h"
#include "common/foundations/TlsStream.h"
#include "tests/support/LocalServer.h"
#include "tests/support/TestFolder.h"

#include <array>
#include <chrono>
#include <future>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace
{

constexpr std::chrono::milliseconds generous = 60s;

TcpStream Connect(const LocalServer& server)
{
    TcpStream stream;
    EXPECT_EQ(stream.Connect("127.0.0.1", server.GetPort(), generous), "");
    return stream;
}

/// Reads until the stream gives something else than data, in small steps.
template <class Stream> std::string ReadAll(Stream& stream, ReadState& state)
{
    std::string all;
    std::array<char, 100> buffer;
    size_t count;
    while ((state = stream.Read(buffer.data(), buffer.size(), count, generous)) == ReadState::Data)
        all.append(buffer.data(), count);
    return all;
}

} // namespace

TEST(TcpStream, WritesAllAndReadsToTheEnd)
{
    const std::string data(3'000'000, 'x');
    size_t received = 0;
    ReadState state;
    {
        LocalServer server([&](LocalServer::Peer& peer) {
            received = peer.ReadUntil("end").size();
            peer.Write("thanks");
        });
        TcpStream stream = Connect(server);
        EXPECT_FALSE(stream.WaitForData(0us));
        size_t count = 7;
        char byte;
        EXPECT_EQ(stream.Read(&byte, 1, count, 5us), ReadState::Idle);
        EXPECT_EQ(count, 0u);
        EXPECT_TRUE(stream.WriteAll((data + "end").data(), data.size() + 3, generous));
        EXPECT_TRUE(stream.WaitForData(generous));
        EXPECT_EQ(ReadAll(stream, state), "thanks");
    }
    EXPECT_EQ(state, ReadState::Closed);
    EXPECT_EQ(received, data.size() + 3);
}

TEST(TcpStream, WritingToAServerThatDoesNotReadEndsAtTheLimit)
{
    std::promise<void> gate;
    LocalServer server([&](LocalServer::Peer&) { gate.get_future().wait(); });
    TcpStream stream = Connect(server);
    const std::string data(50'000'000, 'x');
    EXPECT_FALSE(stream.WriteAll(data.data(), data.size(), 50ms));
    gate.set_value();
}

TEST(TcpStream, WhereNobodyListens)
{
    const UnusedPort port;
    TcpStream stream;
    EXPECT_NE(stream.Connect("127.0.0.1", port.number, generous), "");
    EXPECT_NE(stream.Connect("no..name", port.number, generous), "");
    size_t count;
    char byte = 0;
    EXPECT_EQ(stream.Read(&byte, 1, count, 1us), ReadState::Failed);
    EXPECT_FALSE(stream.WriteAll(&byte, 1, 1ms));
}

/// "localhost" often has an IPv6 address as well, at which this server does not listen.
TEST(TcpStream, AllAddressesOfAHostAreTried)
{
    LocalServer server([](LocalServer::Peer& peer) { peer.WaitForEnd(); });
    TcpStream stream;
    EXPECT_EQ(stream.Connect("localhost", server.GetPort(), generous), "");
}

TEST(TlsStream, DecipheredDataIsFoundThoughTheSocketIsEmpty)
{
    const TestFolder folder;
    const LocalServer::Certificate certificate(folder / "ca.pem");
    LocalServer server(
        [](LocalServer::Peer& peer) {
            peer.Write("0123456789"); // arrives as one piece
            peer.WaitForEnd();
        },
        &certificate);
    TlsStream stream;
    ASSERT_EQ(
        stream.Open(Connect(server), "localhost", {folder / "ca.pem", "AES256+aRSA:AES256+aECDSA"}, generous),
        "");
    for (char expected = '0'; expected <= '9'; ++expected) {
        char byte = 0;
        size_t count;
        EXPECT_EQ(stream.Read(&byte, 1, count, expected == '0' ? generous : 0ms), ReadState::Data);
        EXPECT_EQ(byte, expected);
    }
    char byte;
    size_t count;
    EXPECT_EQ(stream.Read(&byte, 1, count, 5us), ReadState::Idle);
}

TEST(TlsStream, WritesAllAndTakesASilentEndAsTheEnd)
{
    const TestFolder folder;
    const LocalServer::Certificate certificate(folder / "ca.pem");
    const std::string data(1'000'000, 'x');
    size_t received = 0;
    {
        LocalServer server(
            [&](LocalServer::Peer& peer) {
                received = peer.ReadUntil("end").size();
                peer.Write(data);
            },
            &certificate); // closes without a notice
        TlsStream stream;
        ASSERT_EQ(stream.Open(Connect(server), "localhost", {}, generous), "");
        EXPECT_TRUE(stream.WriteAll((data + "end").data(), data.size() + 3, generous));
        ReadState state;
        EXPECT_EQ(ReadAll(stream, state).size(), data.size());
        EXPECT_EQ(state, ReadState::Closed);
    }
    EXPECT_EQ(received, data.size() + 3);
}

TEST(TlsStream, HandshakesThatFailSayWhy)
{
    const TestFolder folder;
    const LocalServer::Certificate certificate(folder / "ca.pem"), other(folder / "other.pem");
    LocalServer server([](LocalServer::Peer& peer) { peer.WaitForEnd(); }, &certificate);
    TlsStream stream;
    EXPECT_NE(stream.Open(Connect(server), "localhost", {folder / "other.pem", ""}, generous), "");
    EXPECT_FALSE(stream.GetSsl());
    EXPECT_NE(stream.Open(Connect(server), "localhost", {folder / "none.pem", ""}, generous), "");
    EXPECT_EQ(stream.Open(Connect(server), "localhost", {"", "NOSUCHCIPHER"}, generous),
              "can't set cipher list");

    LocalServer silent([](LocalServer::Peer& peer) { peer.WaitForEnd(); });
    EXPECT_EQ(stream.Open(Connect(silent), "localhost", {}, 20ms), "The handshake took too long");
}
