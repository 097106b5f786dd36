/*
 * Lets a test use asynchronous requests to a server peer as if they were plain calls. A request is
 * started, its callback stores the answer in the fixture or in a local variable, and the GUI queue
 * runs until the answer is there or 60 seconds have passed. The constructor depends on its order:
 * the queue and the certificate file come before the first login, and "forget" comes after it so
 * that it covers the login too.
 */
#pragma once

#include "common/foundations/GuiQueue.h"
#include "common/preferences/Preferences.h"
#include "common/shotgrid/ShotgunClient.h"
#include "common/shotgrid/ShotgunLogin.h"
#include "common/shotgrid/ShotgunSession.h"
#include "common/shotgrid/ShotgunSite.h"
#include "common/trackers/ReplyValues.h"
#include "tests/peers/Peer.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>

#include <chrono>
#include <optional>

/// The stand-in, and a client that is logged in to it.
class ShotgunFixture : public testing::Test
{
protected:
    using Result = ShotgunLogin::Result;

    ShotgunFixture()
    {
        GuiQueue::Start([] {});
        CurlHandle::SetCaFile(server["ca"]);
        server.Ask("set films false");
        EXPECT_EQ(LogIn("ida", "red"), Result::LoggedIn);
        server.Ask("forget");
    }

    static bool Until(const std::function<bool()>& done)
    {
        return GuiQueue::RunUntil(done, std::chrono::seconds(60));
    }
    Result TakeResult()
    {
        EXPECT_TRUE(Until([&] { return loginResult.has_value(); }));
        // After a timeout the expectation has failed and BadAddress takes the place of the result.
        // The reset makes the next login wait for its own answer.
        const Result result = loginResult.value_or(Result::BadAddress);
        loginResult.reset();
        return result;
    }
    Result LogIn(const std::string& user, const std::string& password)
    {
        login.LoginWithPassword(user, password, server["url"]);
        return TakeResult();
    }
    void Settle()
    {
        EXPECT_TRUE(Until([&] { return !client.IsUpdating() && !site.IsUpdating(); }));
    }
    std::string Download(const ShotgunPicture& picture)
    {
        // Empty bytes end the wait as well, since an optional tells them from no answer yet.
        std::optional<std::string> downloaded;
        client.DownloadThumbnail(picture, [&](const std::string& bytes) { downloaded = bytes; });
        EXPECT_TRUE(Until([&] { return downloaded.has_value(); }));
        return downloaded.value_or("");
    }
    JSONValue Ask(const std::string& command) { return ParseReply(server.Ask(command)); }
    int Count(const std::string& pattern) { return Ask("count '" + pattern + "'").GetInt(); }

    TestHome home;
    Peer server{{"shotgrid-server"}};
    Preferences& preferences = Preferences::GetInstance();
    // Declared before login, whose callback writes to it.
    std::optional<Result> loginResult;
    ShotgunLogin login{[this](Result result) { loginResult = result; }};
    ShotgunSite site;
    int changes = 0;
    ShotgunClient client{site, ShotgunPriority::Browser, [this] { ++changes; }};
};
