#include "common/foundations/Text.h"
#include "tests/common/transfer/TransferFixture.h"
#include "tests/support/LocalServer.h"

#include <atomic>
#include <cstring>
#include <dlfcn.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

/// How far libcurl's clock is ahead of everybody else's.
static std::atomic<int> secondsAhead = 0;

/// Called in place of the system's.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept
{
    const auto result = static_cast<int>(syscall(SYS_clock_gettime, clock, time));
    Dl_info caller{};
    if (secondsAhead > 0 && dladdr(__builtin_return_address(0), &caller) &&
        std::strstr(caller.dli_fname, "libcurl"))
        time->tv_sec += secondsAhead;
    return result;
}

namespace
{

class LateConfirmation : public TransferFixture
{
protected:
    /// Uploads, and lets minutes pass between the film's last byte and the server's word.
    std::string UploadTo(const LocalServer& server, const std::string& scheme)
    {
        home.Put("here/film.mov", "film");
        const Account account = CreateAccountForURL(
            URL(scheme + "://anna:red@127.0.0.1:" + std::to_string(server.GetPort()) + "/film.mov"));
        if (auto* const ftp = dynamic_cast<FTPAccount*>(account.get()))
            ftp->passive = true;
        const Stream stream = Upload(account);
        Until([&] { return isReceived || stream->IsFinished(); });
        for (int minute = 1; minute <= 4 && !stream->IsFinished(); ++minute) {
            secondsAhead = minute * 65;
            std::this_thread::sleep_for(std::chrono::milliseconds(1100)); // libcurl looks once a second
        }
        isConfirmed = true;
        isConfirmed.notify_all();
        return End(stream);
    }

    std::atomic<bool> isReceived = false, isConfirmed = false;
};

TEST_F(LateConfirmation, Http)
{
    LocalServer server([this](LocalServer::Peer& peer) {
        peer.ReadRequest();
        isReceived = true;
        isConfirmed.wait(false);
        peer.Write(MakeAnswer("", "201 Created"));
    });
    EXPECT_EQ(UploadTo(server, "http"), "Finished");
}

TEST_F(LateConfirmation, Ftp)
{
    LocalServer data([this](LocalServer::Peer& peer) { isReceived = peer.ReadUntil("film") == "film"; });
    LocalServer server([&](LocalServer::Peer& peer) {
        peer.Write("220 Films\r\n");
        int files = 0; // an empty one comes before the film
        for (std::string line; !(line = peer.ReadUntil("\r\n")).empty();) {
            if (line.starts_with("EPSV")) {
                secondsAhead = 40; // it has been slow from the beginning
                std::this_thread::sleep_for(std::chrono::milliseconds(1100));
                peer.Write(FormatText("229 Here (|||%d|)\r\n", data.GetPort()));
            } else if (line.starts_with("STOR")) {
                peer.Write("150 Go on\r\n");
                if (++files > 1)
                    isConfirmed.wait(false);
                peer.Write("226 Copied\r\n");
            } else {
                peer.Write(line.starts_with("PWD") ? "257 \"/\"\r\n" : "230 Yes\r\n");
            }
        }
    });
    EXPECT_EQ(UploadTo(server, "ftp"), "Finished");
}

/// Routers forget a connection that was quiet while a long film travelled.
TEST_F(LateConfirmation, AForgottenFtpConnectionCostsNobodyTheFilm)
{
    for (const bool isUpload : {true, false}) {
        LocalServer data([&](LocalServer::Peer& peer) { isUpload ? peer.WaitForEnd() : peer.Write("film"); });
        std::atomic<int> films = 0, connections = 0;
        LocalServer server([&](LocalServer::Peer& peer) {
            ++connections;
            peer.Write("220 Films\r\n");
            for (std::string line; !(line = peer.ReadUntil("\r\n")).empty();) {
                const bool isEmptyOne = line.starts_with("STOR") && ++films == 1;
                if (line.starts_with("EPSV")) {
                    peer.Write(FormatText("229 Here (|||%d|)\r\n", data.GetPort()));
                } else if (isEmptyOne) {
                    peer.Write("150 Go on\r\n226 Done\r\n");
                } else if (line.starts_with("STOR") || line.starts_with("RETR")) {
                    peer.Write("150 Go on\r\n");
                    return peer.WaitForEnd();
                } else {
                    peer.Write(line.starts_with("PWD")    ? "257 \"/\"\r\n"
                               : line.starts_with("SIZE") ? "213 4\r\n"
                               : line.starts_with("RNFR") ? "350 And then?\r\n"
                                                          : "230 Yes\r\n");
                }
            }
        });
        home.Put("here/film.mov", "film");
        const Account account = CreateAccountForURL(
            URL("ftp://anna:red@127.0.0.1:" + std::to_string(server.GetPort()) + "/film.mov"));
        dynamic_cast<FTPAccount&>(*account).passive = true;
        const Stream stream = isUpload ? Upload(account) : Download(account);
        Until([&] { return stream->GetTransferredBytes() == 4; });
        for (; !stream->IsFinished() && connections < 2; secondsAhead += 700) // libcurl may not wait yet
            std::this_thread::sleep_for(std::chrono::seconds(2));
        EXPECT_EQ(End(stream), "Finished") << isUpload;
    }
}

/// A firewall lets the commands through and swallows everything else.
TEST_F(LateConfirmation, AnFtpServerWhoseOtherPortsAreShutIsNotWaitedForLong)
{
    const int shut = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    auto* const place = reinterpret_cast<sockaddr*>(&address);
    ASSERT_EQ(bind(shut, place, size), 0);
    ASSERT_EQ(listen(shut, 0), 0);
    getsockname(shut, place, &size);
    const int only = socket(AF_INET, SOCK_STREAM, 0);
    ASSERT_EQ(connect(only, place, size), 0); // who comes after it gets no answer

    const int port = ntohs(address.sin_port);
    LocalServer server([&](LocalServer::Peer& peer) {
        peer.Write("220 Films\r\n");
        for (std::string line; !(line = peer.ReadUntil("\r\n")).empty();) {
            isReceived = line.starts_with("EPSV") || line.starts_with("PASV");
            if (line.starts_with("EPSV"))
                peer.Write(FormatText("229 Here (|||%d|)\r\n", port));
            else if (line.starts_with("PASV"))
                peer.Write(FormatText("227 Here (127,0,0,1,%d,%d)\r\n", port / 256, port % 256));
            else
                peer.Write(line.starts_with("PWD") ? "257 \"/\"\r\n" : "230 Yes\r\n");
        }
    });
    EXPECT_THAT(UploadTo(server, "ftp"), testing::StartsWith("Error"));
    close(only);
    close(shut);
}

} // namespace
