// A download of 1 GB on loopback, against the curl program followed by sha1sum, which do the same work.
#include "benchmarks/Figure.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Timing.h"
#include "common/transfer/IDataStream.h"
#include "common/transfer/TransferKinds.h"
#include "tests/support/TestHome.h"
#include "tests/support/TransferServers.h"

#include <algorithm>
#include <stdexcept>
#include <sys/resource.h>
#include <utility>

namespace
{

// Measures how fast FTP-like transfers come in: first a file of one byte is fetched over each
// protocol, so that what a first use loads is in memory before the peak is read. Then Download and
// DownloadWithTools take turns on the large file, three times for each protocol, and the best time
// of each side counts. Every download also reports its longest pause, and the largest of them is
// kept across both protocols for the last figure.
double GetPeakMegabytes()
{
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives ru_maxrss in kilobytes. It is a high-water mark, so a later difference shows
    // just what went beyond the earlier peak.
    return static_cast<double>(usage.ru_maxrss) / 1024;
}

/// The longest time for which the stream has kept the calling thread, as the GUI thread, from its other work.
double Download(const std::shared_ptr<FileTransferAccount>& account, const std::string& path)
{
    const std::shared_ptr<IDataStream> stream = MakeReceiveDataStream(account);
    stream->AddFile(path);
    double longest = 0, last = Stopwatch::NowMs();
    stream->Start();
    GuiQueue::RunUntil(
        [&] {
            const double now = Stopwatch::NowMs();
            // The gap since the check before: checks at 0, 5 and 45 ms give 40. As the first gap
            // begins before Start, the time of that call counts too.
            longest = std::max(longest, now - std::exchange(last, now));
            return stream->IsFinished();
        },
        std::chrono::minutes(10));
    if (stream->GetStatus() != DataStreamStatus::Finished)
        throw std::runtime_error(stream->GetErrorText());
    std::filesystem::remove(path);
    return longest;
}

void DownloadWithTools(const URL& url, const std::string& path)
{
    const std::string command = "curl -sSfk --noproxy '*' -o " + path + " " + url.ToString(true) +
                                " && sha1sum " + path + " >/dev/null";
    if (std::system(command.c_str()) != 0)
        throw std::runtime_error("curl has failed");
    std::filesystem::remove(path);
}

} // namespace

int main()
{
    const TestHome home;
    const FileServers servers(home / "server");
    home.Put("server/small.mov", "x");
    home.Put("server/film.mov", "");
    // Grows the empty file to 1,073,741,824 bytes, which read as zeros.
    std::filesystem::resize_file(home / "server/film.mov", 1 << 30);
    for (const char* kind : {"http", "sftp"})
        Download(servers.MakeAccount(kind, "small.mov"), home / "copy.mov");

    const double memoryBefore = GetPeakMegabytes();
    double longestWait = 0;
    for (const std::string kind : {"http", "sftp"}) {
        const std::shared_ptr<FileTransferAccount> account = servers.MakeAccount(kind, "film.mov");
        const auto download = [&] {
            longestWait = std::max(longestWait, Download(account, home / "copy.mov"));
        };
        const auto useTools = [&] { DownloadWithTools(account->url, home / "copy.mov"); };
        double ours = 1e300, theirs = 1e300;
        for (int run = 0; run < 3; ++run) { // in turn, so that both meet the same load
            ours = std::min(ours, BestMilliseconds(1, download));
            theirs = std::min(theirs, BestMilliseconds(1, useTools));
        }
        // With 900 ms for the tools and 1000 ms for the stream this is 90, just enough.
        PrintAtLeast(("transfer." + kind).c_str(), 100 * theirs / ours, "%", 90);
    }
    PrintAtMost("transfer.memory_growth", GetPeakMegabytes() - memoryBefore, "MB", 16);
    PrintAtMost("transfer.gui_wait", longestWait, "ms", 100);
}
