/*
 * Remembers lines that this client has sent, so that their return can be told from a change that
 * must be applied. Expect puts a line at the end of the queue for its room and subject; IsEcho
 * compares a received line with that queue and removes what it settles; Forget clears a room. The
 * queues are shared between threads under one mutex.
 */
#include "common/protocol/PendingEchoes.h"

#include "common/protocol/FieldValues.h"
#include "common/protocol/Keywords.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr double echoTolerance = 0.00001;

std::string GetQueueName(const Keyword& keyword, const PendingEchoes::Tokens& tokens)
{
    std::string name(keyword.queue.empty() ? keyword.newestName : keyword.queue);
    // `echo` has no sign for the keyword in tokens[0], hence the 1. With ".k" SET_PLAYLIST_GROUP
    // takes tokens[2], which gives "group;" and the group's name, the same queue as for
    // REMOVE_PLAYLIST_GROUP.
    if (const size_t key = keyword.echo.find('k'); key != std::string_view::npos)
        name.append(";").append(DecodeText(tokens[key + 1])); // no field is missing before it
    return name;
}

bool RepeatsField(char kind, char comparison, const std::string& heard, const std::string& sent)
{
    switch (kind) {
    case 't':
    case 'd':
    case 'h':
    case 'H':
        return DecodeText(heard) == DecodeText(sent);
    case 'b':
        return (heard == "1") == (sent == "1");
    case 'f':
    case 'c': {
        const double difference = std::abs(double(ParseFloat(heard)) - double(ParseFloat(sent)));
        return comparison == '~' ? difference < echoTolerance : difference == 0;
    }
    default:
        return ParseLongInt(heard) == ParseLongInt(sent);
    }
}

/// What was sent has the newest form of its keyword; what is heard may have an older one.
bool Repeats(const Keyword& keyword, const PendingEchoes::Tokens& heard, const PendingEchoes::Tokens& sent)
{
    if (sent.front() != keyword.newestName)
        return false;
    // A field that the heard form lacks moves on the index of the sent line alone: for
    // COLOUR_SETTINGS_V18, which begins with "mb-f", heard[3] meets sent[4].
    size_t place = 1;
    for (size_t field = 0; field < keyword.echo.size(); ++field) {
        const char kind = keyword.fields[field], comparison = keyword.echo[field];
        const bool isCompared = kind != '-' && (comparison == '=' || comparison == '~');
        if (isCompared && !RepeatsField(kind, comparison, heard[place], sent[field + 1]))
            return false;
        place += kind != '-';
    }
    return true;
}

} // namespace

void PendingEchoes::Expect(const std::string& room, const Keyword& keyword, Tokens tokens,
                           Certainty certainty)
{
    // The name has to be made before the tokens are moved away.
    const std::string name = GetQueueName(keyword, tokens);
    const std::lock_guard lock(mutex);
    queues[{room, name}].push_back({std::move(tokens), certainty});
}

bool PendingEchoes::IsEcho(const std::string& room, const Keyword& keyword, const Tokens& tokens, bool isOwn)
{
    const std::lock_guard lock(mutex);
    const auto found = queues.empty() ? queues.end() : queues.find({room, GetQueueName(keyword, tokens)});
    if (found == queues.end())
        return false;
    Queue& queue = found->second;
    // A line of somebody else repeats nothing, so it empties the queue, and echoes that come later
    // are no longer taken for such.
    const auto repeats = [&](Queue::const_iterator expected) {
        return isOwn && expected != queue.end() && Repeats(keyword, tokens, expected->tokens);
    };
    // The first Sure entry is tried before the front of the queue, so entries ahead of it that
    // never come back do not block it.
    auto echoed = std::ranges::find(queue, Certainty::Sure, &Expected::certainty);
    if (!repeats(echoed))
        echoed = queue.begin();
    const bool isEcho = repeats(echoed);
    // With A not Sure and then B Sure in the queue, hearing B removes both, hearing A removes A
    // alone, and anything else removes both.
    queue.erase(queue.begin(), isEcho ? std::next(echoed) : queue.end());
    if (queue.empty())
        queues.erase(found);
    return isEcho;
}

bool PendingEchoes::IsWaiting(const std::string& room, const Keyword& keyword, const Tokens& tokens)
{
    const std::lock_guard lock(mutex);
    const auto found = queues.find({room, GetQueueName(keyword, tokens)});
    // Entries that are not Sure do not count as waiting.
    return found != queues.end() &&
           std::ranges::count(found->second, Certainty::Sure, &Expected::certainty) > 0;
}

void PendingEchoes::Forget(const std::string& room)
{
    const std::lock_guard lock(mutex);
    std::erase_if(queues, [&](const auto& queue) { return queue.first.first == room; });
}
