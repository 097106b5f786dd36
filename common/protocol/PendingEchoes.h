#pragma once

#include <deque>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

using EchoValue = std::variant<double, std::string>;

/// What this client has said in each room and not yet heard back, for the settings that are sent often and
/// applied here at once.
///
/// An own line that repeats the oldest of them only confirms what is shown already. Any other line counts,
/// and then nothing that is still under way is waited for any longer: the server's order decides, and all
/// clients end with the same value.
class PendingEchoes
{
public:
    using Values = std::vector<EchoValue>;

    /// Before the line is sent; any thread. `queue` names the keyword, where needed with the thing that it is
    /// about.
    void Expect(const std::string& room, const std::string& queue, Values values);

    /// Whether a line that came in is just such an echo. `isEqual` compares with the values that were sent.
    template <class Test>
    bool IsEcho(const std::string& room, const std::string& queue, bool ownLine, Test isEqual)
    {
        const std::lock_guard lock(mutex);
        const auto found = queues.find({room, queue});
        if (found == queues.end())
            return false;
        const bool isEcho = ownLine && isEqual(found->second.front());
        if (isEcho)
            found->second.pop_front();
        if (!isEcho || found->second.empty())
            queues.erase(found);
        return isEcho;
    }

    void Forget(const std::string& room);

private:
    std::mutex mutex;
    std::map<std::pair<std::string, std::string>, std::deque<Values>> queues; ///< none is empty
};
