#include "common/connection/GuestAuthenticationManager.h"

#include "TestCertificates.h"
#include "TestServer.h"

#include "common/foundations/CurlHandle.h"
#include "common/foundations/GuiQueue.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{
struct Case {
    int request; ///< 0 create, 1 join, 2 check, 3 get the keys
    std::string reply, code, value;
    std::string initialisationVector = "";
};

/// The request's path and form.
std::string Serve(ServerSide& client, const std::string& reply)
{
    const std::string header = client.ReadUntil("\r\n\r\n");
    const std::string form = client.ReadUntil("=end");
    client.Send("HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " + std::to_string(reply.size()) +
                "\r\n\r\n" + reply);
    return header.substr(0, header.find(" HTTP")) + " " + form;
}
} // namespace

TEST(GuestAuthenticationManager, ReadsTheServicesAnswers)
{
    GuiQueue::Start([] {});
    const std::string keys = R"("session_ckey":"c","session_ivec":"i")";
    const Case cases[] = {
        {2, R"({"response_code":"ok","response":"true"})", "ok", "true"},
        {2, R"({"response_code":"ok","response":"false"})", "ok", "false"},
        {2, R"({"response_code":"error","response":"true"})", "error", "false"},
        {1, R"({"response_code":"ok","quorvane_session_key":"k"})", "ok", "k"},
        {1, R"({"response_code":"error","response":"Invalid session key"})", "error", "Invalid session key"},
        {1, R"({"response":"Busy","quorvane_session_key":"k"})", "", "Busy"},
        {1, "<html>", "error", ""},
        {0, R"({"response_code":"ok","managed_session_key":"m",)" + keys + "}", "ok", "m", "i"},
        {0, R"({"response_code":"no","managed_session_key":"m",)" + keys + "}", "no", ""},
        {3, R"({"response_code":"ok","managed_session_key":"m",)" + keys + "}", "ok", "m", "i"},
    };
    const std::string user = "jo+1&x=end";
    const std::string requests[] = {
        "POST /api/createmanagedsession/ username=jo%2B1%26x%3Dend&password=a+b%26&quorvane_session_key=end",
        "POST /api/joinsession/ username=jo%2B1%26x%3Dend&password=a+b%26&managed_session_key=end",
        "POST /api/ismanaged/ session_key=end", "POST /api/getkeys/ username=jo%2B1%26x%3Dend&password=end"};

    TestCertificates certificates;
    CurlHandle::SetCaFile(certificates.GetCaFile());
    for (const Case& test : cases) {
        std::string request;
        TestServer server({[&](ServerSide& client) { request = Serve(client, test.reply); }},
                          certificates.MakeServer({"localhost", {"localhost"}}));
        auto& manager = GuestAuthenticationManager::GetInstance();
        manager.SetService("https://localhost:" + std::to_string(server.GetPort()), {});
        std::vector<ManagedSessionAnswer> answers;
        const auto handler = [&](const ManagedSessionAnswer& answer) { answers.push_back(answer); };
        if (test.request == 0)
            manager.CreateManagedSession(user, "a b&", "end", handler);
        else if (test.request == 1)
            manager.JoinManagedSession(user, "a b&", "end", handler);
        else if (test.request == 2)
            manager.CheckManagedSession("end", handler);
        else
            manager.GetSessionKeys(user, "end", handler);
        ASSERT_TRUE(GuiQueue::RunUntil([&] { return !answers.empty(); }, std::chrono::seconds(60)));
        server.Stop();
        EXPECT_EQ(request, requests[test.request]);
        EXPECT_EQ(answers[0].kind, test.request % 3);
        EXPECT_EQ(answers[0].code, test.code) << test.reply;
        EXPECT_EQ(answers[0].value, test.value) << test.reply;
        EXPECT_EQ(answers[0].keys ? answers[0].keys->initialisationVector : "", test.initialisationVector);
        EXPECT_EQ(manager.GetResult(), test.value);
        EXPECT_EQ(manager.GetResponse(), test.request == 2 ? "" : test.code);
    }
}

TEST(GuestAuthenticationManager, AServiceThatCannotBeReachedOrTrustedIsAnError)
{
    GuiQueue::Start([] {});
    TestCertificates known, unknown;
    CurlHandle::SetCaFile(known.GetCaFile());
    TestServer plain({[](ServerSide&) {}});
    TestServer foreign(
        {[](ServerSide& client) { Serve(client, R"({"response_code":"ok","response":"true"})"); }},
        unknown.MakeServer({"localhost", {"localhost"}}));
    for (const std::string& url : {"http://localhost:" + std::to_string(plain.GetPort()),
                                   "https://localhost:" + std::to_string(plain.GetPort()),
                                   "https://localhost:" + std::to_string(foreign.GetPort()), std::string()}) {
        auto& manager = GuestAuthenticationManager::GetInstance();
        manager.SetService(url, {});
        std::vector<std::string> answers;
        manager.CheckManagedSession("end", [&](const ManagedSessionAnswer& answer) {
            answers.push_back(answer.code + " " + answer.value);
        });
        ASSERT_TRUE(GuiQueue::RunUntil([&] { return !answers.empty(); }, std::chrono::seconds(60)));
        EXPECT_EQ(answers[0], "error false") << url;
    }
}
