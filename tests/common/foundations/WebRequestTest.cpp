#include "common/foundations/WebRequest.h"
#include "common/foundations/Deadline.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Text.h"
#include "tests/support/LocalServer.h"
#include "tests/support/TestFolder.h"

#include <gmock/gmock.h>

#include <atomic>
#include <fstream>
#include <iterator>
#include <regex>
#include <thread>

using testing::HasSubstr;
using testing::Not;
using namespace std::chrono_literals;

namespace
{

constexpr std::chrono::milliseconds generous = 60s;

CurlHandle Prepare(const std::string& url)
{
    CurlHandle request;
    request.SetUrl(url);
    return request;
}

} // namespace

TEST(CurlHandle, SendsBodiesAndHeadersAndCollectsTheAnswer)
{
    std::string seen;
    CurlHandle::Result result;
    std::string body;
    {
        LocalServer server([&](LocalServer::Peer& peer) {
            seen = peer.ReadRequest();
            peer.Write(MakeAnswer(std::string("a\0b", 3), "201 Created"));
        });
        CurlHandle first = Prepare(server.GetAddress("/path?q=1"));
        first.AddHeader("X-Key: 1");
        first.AddHeader("Content-Type: application/json");
        first.SetBody(std::string("{\0}", 3));
        CurlHandle request = std::move(first);
        result = request.Fetch(body);
    }
    EXPECT_TRUE(result.Ok());
    EXPECT_EQ(result.status, 201);
    EXPECT_EQ(body, std::string("a\0b", 3));
    EXPECT_THAT(seen, HasSubstr("POST /path?q=1 HTTP"));
    EXPECT_THAT(seen, HasSubstr("X-Key: 1\r\n"));
    EXPECT_THAT(seen, HasSubstr("application/json\r\n"));
    EXPECT_TRUE(seen.ends_with(std::string("\r\n\r\n{\0}", 7)));
}

/// Routers forget a connection that is quiet for long. The kernel's list of connections shows which timer
/// runs.
TEST(CurlHandle, KeepsAQuietConnectionAlive)
{
    std::atomic<bool> isKeptAlive = false;
    LocalServer* self = nullptr;
    LocalServer server([&](LocalServer::Peer& peer) {
        peer.ReadRequest();
        const std::regex waiting(FormatText(":%04X 01 \\S+ 02:", self->GetPort()));
        for (const Deadline end(10s); !isKeptAlive && !end.IsOver(); std::this_thread::sleep_for(10ms)) {
            std::ifstream connections("/proc/self/net/tcp");
            const std::string list(std::istreambuf_iterator<char>(connections), {});
            isKeptAlive = std::regex_search(list, waiting);
        }
        peer.Write(MakeAnswer(""));
    });
    self = &server;
    EXPECT_TRUE(Prepare(server.GetAddress()).Perform().Ok());
    EXPECT_TRUE(isKeptAlive);
}

TEST(CurlHandle, Forms)
{
    const TestFolder folder;
    std::string seen;
    {
        LocalServer server([&](LocalServer::Peer& peer) {
            seen = peer.ReadRequest();
            peer.Write(MakeAnswer(""));
        });
        CurlHandle request = Prepare(server.GetAddress());
        request.AddFormField("field", "value");
        request.AddFormField("note", "text", "note.txt", "text/plain");
        request.AddFormFile("picture", folder.Put("a.png", "PNG"), "image/png");
        EXPECT_TRUE(request.Perform().Ok());
    }
    for (const char* part :
         {"name=\"field\"\r\n\r\nvalue\r\n", "name=\"note\"; filename=\"note.txt\"\r\n",
          "name=\"picture\"; filename=\"a.png\"\r\nContent-Type: image/png\r\n\r\nPNG\r\n"})
        EXPECT_THAT(seen, HasSubstr(part));

    CurlHandle incomplete = Prepare("http://127.0.0.1:1/");
    incomplete.AddFormFile("picture", folder / "none.png");
    EXPECT_EQ(incomplete.Perform().code, CURLE_READ_ERROR);
}

TEST(CurlHandle, AnswersThatAreNotWanted)
{
    const TestFolder folder;
    const std::string secret = folder.Put("secret", "x");
    LocalServer server([&](LocalServer::Peer& peer) {
        const std::string request = peer.ReadRequest();
        if (request.starts_with("GET /long"))
            peer.Write(MakeAnswer(std::string(1001, 'x')));
        else if (request.starts_with("GET /away"))
            peer.Write(MakeAnswer("", "302 Found", "Location: file://" + secret + "\r\n"));
        else
            peer.Write(MakeAnswer("gone", "404 Not Found"));
    });
    std::string body;
    const CurlHandle::Result missing = Prepare(server.GetAddress("/none")).Fetch(body);
    EXPECT_FALSE(missing.Ok());
    EXPECT_EQ(missing.status, 404);
    EXPECT_EQ(body, "gone");

    EXPECT_TRUE(Prepare(server.GetAddress("/long")).Fetch(body, 1001).Ok());
    EXPECT_EQ(Prepare(server.GetAddress("/long")).Fetch(body, 1000).code, CURLE_WRITE_ERROR);

    CurlHandle redirected = Prepare(server.GetAddress("/away?Signature=secret"));
    redirected.Set(CURLOPT_FOLLOWLOCATION, 1L);
    const CurlHandle::Result refused = redirected.Fetch(body);
    EXPECT_EQ(refused.code, CURLE_UNSUPPORTED_PROTOCOL);
    EXPECT_THAT(refused.errorText, Not(HasSubstr("secret")));
    EXPECT_EQ(body, "");
}

TEST(CurlHandle, OnlyTheGivenProxyCounts)
{
    std::string seen;
    LocalServer server([](LocalServer::Peer& peer) {
        peer.ReadRequest();
        peer.Write(MakeAnswer("server"));
    });
    LocalServer proxy([&](LocalServer::Peer& peer) {
        seen = peer.ReadRequest();
        peer.Write(MakeAnswer("proxy"));
    });
    setenv("http_proxy", proxy.GetAddress().c_str(), 1);
    setenv("no_proxy", "*", 1);
    std::string body;
    EXPECT_TRUE(Prepare(server.GetAddress()).Fetch(body).Ok());
    EXPECT_EQ(body, "server");

    CurlHandle request = Prepare("http://studio.example/path");
    request.UseProxy({"127.0.0.1", proxy.GetPort(), "user", "password"});
    EXPECT_TRUE(request.Fetch(body).Ok());
    EXPECT_EQ(body, "proxy");
    unsetenv("http_proxy");
    unsetenv("no_proxy");
    EXPECT_THAT(seen, HasSubstr("GET http://studio.example/path HTTP"));
    EXPECT_THAT(seen, HasSubstr("Proxy-Authorization: Basic dXNlcjpwYXNzd29yZA=="));
}

TEST(CurlHandle, CertificatesAreCheckedAgainstTheFile)
{
    const TestFolder folder;
    const LocalServer::Certificate certificate(folder / "ca.pem"), other(folder / "other.pem");
    LocalServer server(
        [](LocalServer::Peer& peer) {
            peer.ReadRequest();
            peer.Write(MakeAnswer("secure"));
        },
        &certificate);
    const auto fetch = [&](const std::string& caFile, const std::string& url) {
        CurlHandle::SetCaFile(caFile);
        std::string body;
        return Prepare(url).Fetch(body).code;
    };
    const std::string otherName = "https://localhost:" + std::to_string(server.GetPort()) + "/";
    EXPECT_EQ(fetch(folder / "ca.pem", server.GetAddress()), CURLE_OK);
    EXPECT_EQ(fetch(folder / "ca.pem", otherName), CURLE_PEER_FAILED_VERIFICATION);
    EXPECT_EQ(fetch(folder / "other.pem", server.GetAddress()), CURLE_PEER_FAILED_VERIFICATION);
    EXPECT_EQ(fetch("", server.GetAddress()), CURLE_PEER_FAILED_VERIFICATION);
}

/// Whatever becomes of a request, its handler is called once, on the GUI thread, and released there.
TEST(WebRequest, EveryRequestCallsBackOnce)
{
    const TestFolder folder;
    GuiQueue::Start({});
    LocalServer server([](LocalServer::Peer& peer) {
        const std::string request = peer.ReadRequest();
        if (request.starts_with("GET /away"))
            peer.Write(MakeAnswer("", "302 Found", "Location: /there\r\n"));
        else if (request.starts_with("GET /there"))
            peer.Write(MakeAnswer("there"));
        else if (request.starts_with("GET /long"))
            peer.Write(MakeAnswer(std::string(2000, 'x')));
        // anything else: the connection ends without an answer
    });
    std::vector<CurlHandle> requests;
    requests.push_back(Prepare(server.GetAddress("/away")));
    requests.back().Set(CURLOPT_FOLLOWLOCATION, 1L);
    for (const std::string& url : {server.GetAddress("/long"), server.GetAddress("/nothing"),
                                   std::string("http://no..name/"), std::string("no address"), std::string()})
        requests.push_back(Prepare(url));
    requests.push_back(Prepare(server.GetAddress("/there")));
    requests.back().AddFormFile("file", folder / "none");

    JobQueue queue(2);
    std::vector<int> calls(requests.size());
    std::vector<WebRequest::Reply> replies(requests.size());
    int released = 0;
    for (size_t i = 0; i < requests.size(); ++i) {
        const std::shared_ptr<int> owned(new int(0), [&](int* number) {
            EXPECT_TRUE(IsGuiThread());
            ++released;
            delete number;
        });
        WebRequest::Submit(
            queue, std::move(requests[i]),
            [&, i, owned](const WebRequest::Reply& reply) {
                EXPECT_TRUE(IsGuiThread());
                ++calls[i];
                replies[i] = reply;
            },
            1000);
    }
    const int count = static_cast<int>(calls.size());
    EXPECT_TRUE(GuiQueue::RunUntil([&] { return released == count; }, generous));
    EXPECT_THAT(calls, testing::Each(1));
    EXPECT_TRUE(replies[0].Ok());
    EXPECT_EQ(replies[0].body, "there");
    EXPECT_EQ(replies[0].contentType, "text/plain");
    EXPECT_EQ(replies[0].effectiveUrl, server.GetAddress("/there"));
    for (int i = 1; i < count; ++i)
        EXPECT_FALSE(replies[i].Ok()) << i;
}
