#pragma once

#include <deque>
#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

struct Keyword;

/// What this client has said in each room and not yet heard back, for the settings that are applied here at
/// once.
///
/// An own line that repeats the oldest of them only confirms what is shown already. Any other line counts,
/// and then nothing that is still under way is waited for any longer: the server's order decides, and all
/// clients end with the same value.
class PendingEchoes
{
public:
    using Tokens = std::vector<std::string>; ///< of a line as it travels: the keyword, then the fields

    enum class Certainty { Sure, Possible };
    /// Before the line is sent; any thread. A possible one is a line that the server may say in this client's
    /// name: when it does not come, the next one is waited for all the same.
    void Expect(const std::string& room, const Keyword& keyword, Tokens tokens,
                Certainty certainty = Certainty::Sure);
    /// Whether a line that came in is just such an echo. Ask once for each line: it changes the queue.
    bool IsEcho(const std::string& room, const Keyword& keyword, const Tokens& tokens, bool isOwn);
    /// Own lines about the same thing as this one are still under way.
    bool IsWaiting(const std::string& room, const Keyword& keyword, const Tokens& tokens);

    void Forget(const std::string& room);

private:
    struct Expected {
        Tokens tokens;
        Certainty certainty;
    };
    using Queue = std::deque<Expected>;

    std::mutex mutex;
    std::map<std::pair<std::string, std::string>, Queue> queues; ///< none is empty
};
