#include "Reviewer.h"

#include "tests/support/SessionServer.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <optional>
#include <regex>
#include <sstream>
#include <thread>

namespace
{

/// The lines that only one of the two texts has.
std::string GetDifferences(const std::string& one, const std::string& other)
{
    const auto hasLine = [](const std::string& text, const std::string& line) {
        return ("\n" + text).find("\n" + line + "\n") != std::string::npos;
    };
    std::string differences;
    for (const auto& [text, missingIn, mark] : {std::tuple(one, other, "- "), std::tuple(other, one, "+ ")}) {
        std::istringstream lines(text);
        for (std::string line; std::getline(lines, line);)
            if (!hasLine(missingIn, line))
                differences += mark + line + "\n";
    }
    if (differences.empty() && one != other) {
        const auto place = std::mismatch(one.begin(), one.end(), other.begin(), other.end()).first;
        const size_t start = one.rfind('\n', static_cast<size_t>(place - one.begin()));
        differences = "Another order from here on: " + one.substr(start + 1, 300);
    }
    return differences;
}

/// What the dump tells of these items, whoever has done it: drawings without their ids and authors.
std::string GetWorkOn(const std::vector<int>& items, const std::string& dump)
{
    static const std::regex idsAndAuthors("[-0-9a-f]{36}:[0-9]+| offline | [^ ]+@[^ ]+ ");
    std::istringstream lines(dump);
    std::string work;
    bool isWanted = false;
    for (std::string line; std::getline(lines, line);) {
        if (!line.starts_with("  ")) {
            std::istringstream words(line);
            std::string kind;
            int item = -1;
            words >> kind >> item;
            const bool isAboutItem = kind != "session" && kind != "view" && kind != "participant";
            isWanted = isAboutItem && std::count(items.begin(), items.end(), item) > 0;
        }
        if (isWanted && !line.starts_with("  located"))
            work += std::regex_replace(line, idsAndAuthors, "") + "\n";
    }
    return work;
}

class Review : public testing::Test
{
protected:
    Review()
    {
        setenv("QUORVANE_LOGIN_SERVER", "localhost", 1);
        setenv("QUORVANE_LOGIN_PORT", std::to_string(server->GetPort("plain")).c_str(), 1);
    }

    void Join(Participant& participant, const std::string& subject = "")
    {
        ASSERT_EQ(participant("join " + participant.user + " " + room + " " + subject), "joined\n");
        ASSERT_EQ(participant("name " + participant.user + " " + std::to_string(participant.user[0])), "");
    }
    /// Everybody has heard everything that anybody has said.
    void Meet(const std::vector<Participant*>& participants)
    {
        const std::string word = "meeting" + std::to_string(++meetings);
        for (Participant* const participant : participants)
            (*participant)("say " + word + participant->user);
        for (Participant* const participant : participants)
            for (const Participant* const other : participants)
                ASSERT_EQ((*participant)("hear " + word + other->user), "") << participant->user;
    }
    void ExpectSameSession(const std::vector<Participant*>& participants)
    {
        Meet(participants);
        const std::string first = (*participants[0])("dump");
        for (Participant* const participant : participants)
            EXPECT_EQ(GetDifferences(first, (*participant)("dump")), "") << participant->user;
    }

    const TestHome home;
    std::optional<SessionServer> server{std::in_place,
                                        std::vector<std::string>{"ann ann", "ben ben", "eve eve"}};
    const std::string room = "abc@conference.localhost";
    int meetings = 0;
};

} // namespace

/// An hour of two people at work, of a third one who comes late, and of one who leaves and comes back.
TEST_F(Review, EndsTheSameForEverybody)
{
    Participant ann("ann"), ben("ben"), eve("eve");
    for (int item = 0; item < 8; ++item)
        ann("add clip" + std::to_string(item) + ".mov h" + std::to_string(item));
    Join(ann, "Reel 1");
    Join(ben);
    const char* const seedText = std::getenv("REVIEW_SEED");
    const unsigned seed = seedText ? static_cast<unsigned>(std::atoi(seedText)) : 1;
    Reviewer annWorks(ann, seed), benWorks(ben, seed + 1000);
    std::vector<Participant*> present = {&ann, &ben};
    const std::vector<int> halves[] = {{0, 1, 2, 3}, {4, 5, 6, 7}};
    server->Command("delay 0-0.01");
    for (int round = 0; round < 12; ++round) {
        SCOPED_TRACE("round " + std::to_string(round));
        const bool isAnnAway = round == 8;
        std::thread other([&] {
            if (!isAnnAway)
                annWorks.Work(60, halves[round % 2], round % 2 == 0);
        });
        benWorks.Work(60, halves[1 - round % 2], round % 2 == 1);
        if (round == 5) { // while Ann is at work
            Join(eve);
            present.push_back(&eve);
        }
        other.join();
        if (isAnnAway)
            Join(ann);
        ExpectSameSession(present);
        if (round == 7)
            ann("leave");
        if (HasFailure())
            break;
    }
    EXPECT_THAT(ann("dump"), testing::HasSubstr("line "));
}

/// The server ends while somebody is at work. Everybody goes on alone, and keeps their work.
TEST_F(Review, LosesNothingWithTheServer)
{
    Participant ann("ann"), ben("ben"), alone("alone");
    for (int item = 0; item < 2; ++item)
        for (Participant* const participant : {&ann, &alone})
            (*participant)("add clip" + std::to_string(item) + ".mov h" + std::to_string(item));
    Join(ann, "Reel 1");
    Join(ben);
    alone("name ann 97");
    Reviewer annWorks(ann, 1), aloneWorks(alone, 1), benWorks(ben, 2);
    annWorks.Work(100, {0, 1}, false);
    ExpectSameSession({&ann, &ben});

    ann("add before.mov h");
    std::thread serversEnd([&] { server.reset(); });
    annWorks.Work(300, {0, 1}, false);
    ann("add after.mov h");
    serversEnd.join();
    for (Participant* const participant : {&ann, &ben})
        while ((*participant)("state") != "off line\n")
            ASSERT_FALSE(HasFailure());
    annWorks.Work(100, {0, 1}, false);
    benWorks.Work(100, {0, 1}, false);

    for (const int actions : {100, 300, 100})
        aloneWorks.Work(actions, {0, 1}, false);
    const std::string annsDump = ann("dump"), annsWork = GetWorkOn({0, 1}, annsDump);
    EXPECT_THAT(annsDump, testing::HasSubstr(" before.mov h"));
    EXPECT_THAT(annsDump, testing::HasSubstr(" after.mov h"));
    EXPECT_THAT(annsWork, testing::HasSubstr("\nline 1 "));
    EXPECT_EQ(GetDifferences(GetWorkOn({0, 1}, alone("dump")), annsWork), "");
}
