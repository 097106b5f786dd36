/*
 * Drives one client of a review session by lines from the standard input, with a real probe for
 * the media it adds. A worker thread reads the lines and hands them to Run, while the main thread
 * serves the GUI queue, so a long command does not hold up what arrives there. Joining is passed
 * to that queue and waited for; adding files and counting the playlist happen on the worker. The
 * end of the input sets a flag through the queue, which lets the main thread stop, join the worker
 * and clear up.
 */
#include "common/foundations/AppPaths.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/SessionOperations.h"
#include "tests/support/ReviewClient.h"
#include "tests/support/StoredItem.h"
#include "widgets/media/IsolatedDecoding.h"
#include "widgets/media/MediaProbe.h"

#include <chrono>
#include <iostream>
#include <sstream>
#include <thread>

namespace
{

constexpr char usage[] =
    R"(media-client: a participant of a review session who has real media. Each line of the input
is a command; the answer is what it tells, and a line "." at its end.

join USER ROOM [SUBJECT]   with a subject the session is new. Before it the client is off line
add PATH                   a file, or a folder with all below it
playlist                   how many items there are, and how many of them have a file here

The log-in server is $QUORVANE_LOGIN_SERVER:$QUORVANE_LOGIN_PORT. Passwords are the account's name.
)";

std::string Join(ReviewClient& client, std::istream& words)
{
    std::string user, room, subject;
    // The subject takes the rest of the line, blanks included. If the line ends after the room it
    // stays empty, which asks for an existing session.
    std::getline(words >> user >> room >> std::ws, subject);
    bool isJoined = false;
    // isJoined is a local that the closure writes by reference, so this relies on RunAndWait
    // coming back only after the closure has run.
    RunAndWait([&] { isJoined = client.Join(user, room, subject); });
    return isJoined ? "joined" : "failed";
}

/// On the thread that calls it, as the window's worker does it.
std::string Add(ReviewClient& client, std::istream& words)
{
    std::string path;
    std::getline(words >> std::ws, path);
    const auto start = std::chrono::steady_clock::now();
    const AddMoviesResult result = client.controller->GetOperations().AddMovieFiles({path}, false, true, {});
    // The answer and the time include this wait. It has no limit of its own: the command lasts
    // until no entry is pending.
    while (client.controller->GetState()->playList.HasPendingEntries()) // the server numbers them
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    // The time goes to stderr, so that stdout carries nothing but answers for the program that
    // reads them.
    std::cerr << "added in " << taken.count() << " s" << std::endl;
    return "added " + std::to_string(result.addedEntries.size()) + ", present " +
           std::to_string(result.alreadyPresentFiles.size()) + ", refused " +
           std::to_string(result.notAddedFiles.size());
}

std::string DescribePlaylist(SessionState& state)
{
    // Held to the end of the function, so that the list and the entries looked up one by one
    // belong to the same state.
    const PlaylistLockHandle lock = state.playList.GetLock();
    const std::vector<MovieIndex> movies = state.playList.GetPlayList();
    int located = 0;
    for (const MovieIndex movie : movies)
        located += !state.playList.GetEntry(movie).fullPathFileName.empty();
    return std::to_string(movies.size()) + " items, " + std::to_string(located) + " with a file";
}

std::string Run(ReviewClient& client, const std::string& line)
{
    std::istringstream words(line);
    std::string command;
    words >> command;
    if (command == "join")
        return Join(client, words);
    if (command == "add")
        return Add(client, words);
    return command == "playlist" ? DescribePlaylist(*client.controller->GetState()) : "unknown command";
}

} // namespace

int main(int argc, char**)
{
    if (argc > 1) {
        std::cout << usage;
        return 2;
    }
    PrepareIsolation();
    GuiQueue::Start([] {});
    ReviewClient client;
    // The two refer to each other: the probe asks the client for its keys when it needs them, and
    // the client keeps a plain pointer to the probe. Both must outlive the worker, which is joined
    // before main returns.
    MediaProbe probe([&client] { return client.controller->GetState()->encryptionKeys.Copy(); });
    client.probe.realProbe = &probe;
    bool isOver = false;
    std::thread worker([&] {
        for (std::string line; std::getline(std::cin, line);)
            std::cout << Run(client, line) << "\n." << std::endl;
        // Set by way of the queue and not by the worker itself, so that the flag changes on the
        // thread that tests it and a plain bool is enough.
        RunLater([&] { isOver = true; });
    });
    GuiQueue::RunUntil([&] { return isOver; }, std::chrono::hours(24));
    worker.join();
    DeleteTempDirectory();
    return 0;
}
