#pragma once

#include "common/foundations/GuiQueue.h"
#include "common/ftrack/FtrackClient.h"
#include "common/ftrack/FtrackLogin.h"
#include "common/ftrack/IFtrackOwner.h"
#include "common/trackers/ReplyValues.h"
#include "tests/peers/Peer.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <chrono>
#include <optional>

/// The stand-in, and a client that is logged in to it.
class FtrackFixture : public testing::Test, public IFtrackOwner
{
protected:
    static constexpr char apiKey[] = "0b5e55ed-moth-4000-8000-0000000000a1";

    FtrackFixture()
    {
        GuiQueue::Start([] {});
        CurlHandle::SetCaFile(server["ca"]);
        server.Ask("set films false");
        EXPECT_TRUE(LogIn({server["url"], "ida", apiKey}));
    }

    void LoginDone(LoginResult result) override { loginResult = result == LoginResult::Succeeded; }
    void ListsChanged() override { ++changes; }
    void NextPageStartsAt(int offset) override { nextOffset = offset; }

    static bool Until(const std::function<bool()>& done)
    {
        return GuiQueue::RunUntil(done, std::chrono::seconds(60));
    }
    bool LogIn(const FtrackConnection& connection)
    {
        loginResult.reset();
        client.Login(connection);
        EXPECT_TRUE(Until([&] { return loginResult.has_value(); }));
        return loginResult.value_or(false);
    }
    void Settle()
    {
        EXPECT_TRUE(Until([&] { return !client.IsUpdating(); }));
    }
    JSONValue Ask(const std::string& command) { return ParseReply(server.Ask(command)); }
    JSONValue::Array Query(const std::string& expression)
    {
        return Ask("query '" + expression + "'").GetArray();
    }
    std::string IdOf(const std::string& type, const std::string& name)
    {
        return MemberText(Query("select id from " + type + " where name is \"" + name + "\"").at(0), "id");
    }
    /// sh010, which has notes, sh020 and sh030.
    std::vector<FtrackVersion> GetDailies()
    {
        client.RequestVersions(FtrackQueries::ListVersions(IdOf("AssetVersionList", "Dailies"), {}));
        Settle();
        return client.versions;
    }

    TestHome home;
    Peer server{{"ftrack-server"}};
    FtrackClient client{*this};
    std::optional<bool> loginResult;
    int changes = 0, nextOffset = -1;
};
