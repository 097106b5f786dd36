/*
 * Opens the connection to the log-in server directly or through an HTTP tunnel. Each way first
 * gets a TcpStream that reaches the server, then hands it to Use, which starts the ConnectionData
 * on it; a failure on the way comes back as text in the result. The setting useProxy divides the
 * ways: with it only the user's proxy is tried, without it only the direct way and the relay.
 * ConnectByMode merely gives the order, and the caller counts the attempts.
 */
#include "common/connection/ConnectPaths.h"

#include "common/connection/ConnectionData.h"
#include "common/connection/ConnectionSettings.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"

#include <cstdio>

namespace
{
using namespace std::chrono_literals;

// Connecting, sending the request and reading the answer are each given this limit anew, so one
// tunnel may take about 15 seconds, and twice that when the user's proxy is asked again with
// credentials.
constexpr auto connectLimit = 5s;
constexpr size_t headerLimit = 64 * 1024;

/// The proxy's answer up to its empty line. Not a byte more is read: what follows belongs to the server.
std::string ReadHeader(TcpStream& stream)
{
    const auto end = std::chrono::steady_clock::now() + connectLimit;
    std::string header;
    while (!header.ends_with("\r\n\r\n") && !header.ends_with("\n\n") && header.size() < headerLimit) {
        char c = 0;
        size_t count = 0;
        // Worked out again for every byte, so that an answer trickling in slowly still has to end
        // within the one limit.
        const auto left =
            std::chrono::duration_cast<std::chrono::microseconds>(end - std::chrono::steady_clock::now());
        // A timeout or closed stream drops what was read so far; OpenTunnel then finds no status
        // line in the empty text and returns 0.
        if (left.count() <= 0 || stream.Read(&c, 1, count, left) != ReadState::Data)
            return "";
        header += c;
    }
    return header;
}

/// The service's relay speaks HTTP/1.0 and nothing else: another answer comes from somebody in between.
enum class Proxy { Relay, OfUser };

/// Asks an HTTP proxy for a tunnel to the log-in server. The status of its answer, 0 for none that is
/// understood.
int OpenTunnel(Proxy kind, TcpStream& stream, const std::string& host, int port, const std::string& request,
               std::string& failure)
{
    failure = stream.Connect(host, port, connectLimit);
    if (!failure.empty())
        return 0;
    // Set in advance for everything that can still go wrong, including a status that the caller
    // does not accept. It remains set after a success too, so callers must go by the status and
    // not by this text.
    failure = "Unexpected response";
    if (!stream.WriteAll(request.data(), request.size(), connectLimit))
        return 0;
    const std::string header = ReadHeader(stream);
    int minorVersion = 0, status = 0;
    // "HTTP/1.0 200 OK" gives 0 and 200. Both numbers are needed, so a bare "HTTP/1.0" counts as
    // not understood.
    if (std::sscanf(header.c_str(), "HTTP/1.%1d %d", &minorVersion, &status) != 2)
        return 0;
    return kind == Proxy::Relay && minorVersion != 0 ? 0 : status;
}

// Extra header lines must bring their own line end, because the last "\r\n" here is the empty line
// that ends the request.
std::string MakeRequest(const ConnectionSettings& settings, int minorVersion, const std::string& header)
{
    const std::string server =
        FormatText("%s:%d", settings.GetLoginServerHost().c_str(), settings.GetLoginServerPort());
    const std::string host = minorVersion == 0 ? "" : "Host: " + server + "\r\n"; // without it many refuse
    return FormatText("CONNECT %s HTTP/1.%d\r\n", server.c_str(), minorVersion) + host + header + "\r\n";
}

// Takes over the stream. The connection goes into the result only once Open has given no reason
// against it, so a result holds either a connection or a failure.
ConnectResult Use(TcpStream stream, const ConnectionSettings& settings)
{
    ConnectResult result;
    const auto connection = std::make_shared<ConnectionData>();
    const std::string reason = connection->Open(std::move(stream), settings);
    if (reason.empty())
        result.connection = connection;
    else
        result.failure = "Connection not active: " + reason;
    return result;
}

ConnectResult Fail(const std::string& reason)
{
    ConnectResult result;
    result.failure = reason;
    return result;
}

ConnectResult OpenDirect(const ConnectionSettings& settings)
{
    if (settings.useProxy)
        return Fail("Connecting via proxy");
    TcpStream stream;
    const std::string failure =
        stream.Connect(settings.GetLoginServerHost(), settings.GetLoginServerPort(), connectLimit);
    return failure.empty() ? Use(std::move(stream), settings) : Fail(failure);
}

ConnectResult OpenViaProxy(const ConnectionSettings& settings)
{
    if (settings.useProxy)
        return Fail("Connecting via proxy");
    if (settings.relay.empty())
        return Fail("No Quorvane HTTP Proxy server set");
    // "relay.example:8080" is split into host and port 8080. Without a colon the port is 80, and
    // substr up to npos below keeps the whole text as host.
    const size_t colon = settings.relay.rfind(':');
    const int port = colon == std::string::npos ? 80 : ParseInt(settings.relay.substr(colon + 1));
    TcpStream stream;
    std::string failure;
    const int status = OpenTunnel(Proxy::Relay, stream, settings.relay.substr(0, colon), port,
                                  MakeRequest(settings, 0, ""), failure);
    return status == 200 ? Use(std::move(stream), settings) : Fail(failure);
}

ConnectResult OpenViaLocalProxy(const ConnectionSettings& settings)
{
    const ProxySettings& proxy = settings.localProxy;
    if (proxy.host.empty())
        return Fail("No localProxy Information set");
    if (!settings.useProxy)
        return Fail("localProxy not enabled");
    // 401 is what some proxies say to wrong credentials.
    const auto isRefusal = [](int status) { return status == 401 || status == 403 || status == 407; };
    TcpStream stream;
    std::string failure;
    int status =
        OpenTunnel(Proxy::OfUser, stream, proxy.host, proxy.port, MakeRequest(settings, 0, ""), failure);
    // The credentials are sent only after a refusal. OpenTunnel then connects the same stream
    // object again and overwrites status and failure, so what follows judges the last answer.
    if (isRefusal(status)) {
        const std::string credentials = Base64Encode(proxy.user + ":" + proxy.password);
        status = OpenTunnel(Proxy::OfUser, stream, proxy.host, proxy.port,
                            MakeRequest(settings, 1, "Proxy-Authorization: Basic " + credentials + "\r\n"),
                            failure);
    }
    if (status == 200)
        return Use(std::move(stream), settings);
    ConnectResult result = Fail(FormatText("the proxy %s:%d: ", proxy.host.c_str(), proxy.port) + failure);
    // A first refusal always leads to the second request, so a refusal still standing here was the
    // answer to the credentials.
    result.proxyLoginRequired = isRefusal(status);
    return result;
}
} // namespace

ConnectMethod ConnectByMode(int preferredMethod, int attempt)
{
    // The row is the preferred method, the column the attempt: preferred 2 at attempt 1 gives
    // ConnectDirect. Each row holds all three methods once, so three attempts repeat none.
    constexpr ConnectMethod methods[3][3] = {{ConnectDirect, ConnectViaProxy, ConnectViaLocalProxy},
                                             {ConnectViaProxy, ConnectDirect, ConnectViaLocalProxy},
                                             {ConnectViaLocalProxy, ConnectDirect, ConnectViaProxy}};
    // An unknown preference, such as -1 or 3, counts as direct first.
    if (preferredMethod < 0 || preferredMethod > 2)
        preferredMethod = 0;
    return CHECK_THAT(attempt >= 0 && attempt < 3) ? methods[preferredMethod][attempt] : ConnectDirect;
}

ConnectResult OpenConnection(ConnectMethod method, const ConnectionSettings& settings)
{
    switch (method) {
    case ConnectViaProxy:
        return OpenViaProxy(settings);
    case ConnectViaLocalProxy:
        return OpenViaLocalProxy(settings);
    default:
        return OpenDirect(settings);
    }
}
