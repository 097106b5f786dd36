#include "TestServer.h"

#include "common/connection/DigestLogin.h"
#include "common/connection/Xml.h"
#include "common/connection/ZlibStreams.h"
#include "common/foundations/BrokenPipeGuard.h"
#include "common/foundations/Encodings.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <openssl/ssl.h>
#include <poll.h>
#include <sys/socket.h>
#include <tinyxml.h>
#include <unistd.h>

namespace
{
constexpr int patience = 30'000;

sockaddr_in LocalAddress(int port)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}
} // namespace

ServerSide::ServerSide(int socket, ssl_ctx_st* tls) : socket(socket)
{
    const int on = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    const timeval limit{patience / 1000, 0};
    setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    setsockopt(socket, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
    if (!tls)
        return;
    ssl = SSL_new(tls);
    SSL_set_fd(ssl, socket);
    if (SSL_accept(ssl) != 1) {
        SSL_free(ssl);
        close(socket);
        throw Ended{};
    }
}

ServerSide::~ServerSide()
{
    if (ssl)
        SSL_free(ssl);
    shutdown(socket, SHUT_RDWR);
    close(socket);
}

void ServerSide::Write(const char* data, size_t size)
{
    while (size > 0) {
        const ssize_t written =
            ssl ? SSL_write(ssl, data, static_cast<int>(size)) : send(socket, data, size, MSG_NOSIGNAL);
        if (written <= 0)
            throw Ended{};
        data += written;
        size -= static_cast<size_t>(written);
    }
}

void ServerSide::Send(const std::string& text)
{
    std::string data = text;
    if (compression) {
        data.clear();
        compression->Deflate(text, true, data);
        for (char& c : data)
            c = static_cast<char>(c ^ mask);
    }
    Write(data.data(), data.size());
}

void ServerSide::SendBytewise(const std::string& text)
{
    for (const char c : text)
        Send(std::string(1, c));
}

bool ServerSide::Fill()
{
    char buffer[16 * 1024];
    const ssize_t count = ssl ? SSL_read(ssl, buffer, sizeof buffer) : recv(socket, buffer, sizeof buffer, 0);
    if (count <= 0)
        return false;
    const std::string_view data(buffer, static_cast<size_t>(count));
    if (!compression) {
        received += data;
        return true;
    }
    std::string text;
    if (!compression->Inflate(data, text))
        return false;
    for (const char c : text)
        received += static_cast<char>(c ^ mask);
    return true;
}

static bool IsPing(const std::string& stanza)
{
    return stanza.find("urn:xmpp:ping") != std::string::npos;
}

std::string ServerSide::ReadStanza()
{
    std::string text = ReadAnyStanza();
    while (IsPing(text))
        text = ReadAnyStanza();
    return text;
}

void ServerSide::ReadPing()
{
    while (!IsPing(ReadAnyStanza())) {
    }
}

std::string ServerSide::ReadAnyStanza()
{
    std::string text;
    while (true) {
        reader.Add(received);
        received.clear();
        const StanzaReader::Token token = reader.Next(text);
        if (token == StanzaReader::Token::Broken) {
            ADD_FAILURE() << "The client sent broken XML: " << reader.GetFault();
            throw Ended{};
        }
        if (token != StanzaReader::Token::More)
            return text;
        if (!Fill())
            throw Ended{};
    }
}

std::string ServerSide::ReadUntil(const std::string& end)
{
    size_t place;
    while ((place = received.find(end)) == std::string::npos)
        if (!Fill())
            throw Ended{};
    const std::string text = received.substr(0, place + end.size());
    received.erase(0, text.size());
    return text;
}

size_t ServerSide::Count(size_t limit)
{
    size_t count = 0;
    while (count < limit && (!received.empty() || Fill())) {
        count += received.size();
        received.clear();
    }
    return count;
}

bool ServerSide::WaitForEnd()
{
    char buffer[4096];
    ssize_t count;
    while ((count = recv(socket, buffer, sizeof buffer, 0)) > 0) {
    }
    return count == 0 || errno == ECONNRESET;
}

void ServerSide::Reset()
{
    const sockaddr none{.sa_family = AF_UNSPEC, .sa_data = {}};
    connect(socket, &none, sizeof none); // to nowhere: the system tells the other side at once
}

void ServerSide::Forward(int port)
{
    const int other = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const sockaddr_in address = LocalAddress(port);
    if (connect(other, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) {
        send(other, received.data(), received.size(), MSG_NOSIGNAL);
        pollfd events[] = {{socket, POLLIN, 0}, {other, POLLIN, 0}};
        char buffer[4096];
        ssize_t count = 1;
        while (count > 0 && poll(events, 2, patience) > 0) {
            const bool fromClient = events[0].revents;
            count = recv(fromClient ? socket : other, buffer, sizeof buffer, 0);
            if (count > 0)
                send(fromClient ? other : socket, buffer, static_cast<size_t>(count), MSG_NOSIGNAL);
        }
    }
    close(other);
}

void ServerSide::StartCompression(unsigned char wantedMask)
{
    compression = std::make_unique<ZlibStreams>();
    mask = wantedMask;
}

void ServerSide::OpenStream(const std::string& features)
{
    ReadStanza();
    Send("<?xml version='1.0'?><stream:stream xmlns='jabber:client' "
         "xmlns:stream='http://etherx.jabber.org/streams' id='17' version='1.0'><stream:features>" +
         features + "</stream:features>");
}

std::string ServerSide::Authenticate(const std::string& user, const std::string& password, bool knowsPassword)
{
    ReadStanza();
    const std::string challenge =
        "realm=\"localhost\",nonce=\"271828\",qop=\"auth\",charset=utf-8,algorithm=md5-sess";
    Send("<challenge xmlns='urn:ietf:params:xml:ns:xmpp-sasl'>" + Base64Encode(challenge) + "</challenge>");
    const std::string text = Base64Decode(FindText(ReadStanza(), "response"));
    const DigestAnswer expected =
        MakeDigestAnswer(challenge, user, password, "localhost", DigestChallengeValue(text, "cnonce"));
    if (text != expected.text) {
        Send("<failure xmlns='urn:ietf:params:xml:ns:xmpp-sasl'><not-authorized/></failure>");
        return text;
    }
    const std::string proof = knowsPassword ? expected.serverProof : std::string(32, '0');
    Send("<challenge xmlns='urn:ietf:params:xml:ns:xmpp-sasl'>" + Base64Encode("rspauth=" + proof) +
         "</challenge>");
    ReadStanza();
    Send("<success xmlns='urn:ietf:params:xml:ns:xmpp-sasl'/>");
    return text;
}

void ServerSide::Bind()
{
    OpenStream();
    for (int answer = 0; answer < 2; ++answer) // the resource, the session
        Send("<iq type='result' id='" + FindAttribute(ReadStanza(), "id") + "'/>");
}

void ServerSide::LogIn(const std::string& user, const std::string& password)
{
    OpenStream();
    Authenticate(user, password);
    Bind();
}

TestServer::TestServer(std::vector<Script> scripts, ssl_ctx_st* tls)
{
    listener = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address = LocalAddress(0);
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(listener, reinterpret_cast<const sockaddr*>(&address), size), 0);
    EXPECT_EQ(listen(listener, 16), 0);
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    port = ntohs(address.sin_port);
    thread = std::thread([this, scripts = std::move(scripts), tls] { Serve(scripts, tls); });
}

void TestServer::Stop()
{
    if (!thread.joinable())
        return;
    shutdown(listener, SHUT_RDWR); // ends the accept
    thread.join();
    close(listener);
}

void TestServer::Serve(const std::vector<Script>& scripts, ssl_ctx_st* tls)
{
    const BrokenPipeGuard guard;
    while (true) {
        const int socket = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
        if (socket < 0)
            return;
        const size_t client = static_cast<size_t>(clients++);
        try {
            ServerSide side(socket, tls);
            scripts[std::min(client, scripts.size() - 1)](side);
        } catch (const ServerSide::Ended&) {
        }
    }
}

std::string FindAttribute(const std::string& stanza, const std::string& name)
{
    const auto document = ParseXmlString(stanza);
    return document ? TextOrEmpty(document->RootElement()->Attribute(name.c_str())) : "";
}

std::string FindText(const std::string& stanza, const std::string& element)
{
    const auto document = ParseXmlString(stanza);
    if (!document)
        return "";
    const TiXmlElement* root = document->RootElement();
    return root->ValueStr() == element ? ElementText(root) : ChildElementText(root, element.c_str());
}
