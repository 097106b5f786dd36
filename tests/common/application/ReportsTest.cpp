#include "common/application/Reports.h"

#include "common/foundations/CurlHandle.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Text.h"
#include "tests/peers/Peer.h"
#include "tests/support/StubApplication.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

namespace
{

class ReportsTest : public testing::Test
{
protected:
    ReportsTest()
    {
        GuiQueue::Start(nullptr);
        *App().preferences.operator->() = ApplicationPreferences();
    }

    void SetUpMail(Peer& server, const char* password = "secret")
    {
        CurlHandle::SetCaFile(server["ca"]);
        Preferences& preferences = App().preferences;
        preferences->MailServer = "localhost";
        preferences->MailPort = ParseInt(server["port"]);
        preferences->MailUsername = "anna";
        preferences->MailPassword = password;
        preferences->MailSender = "anna@localhost";
        preferences->MailRecipient = "makers@localhost";
    }

    const TestHome home;
    StubApplication application;
};

} // namespace

TEST_F(ReportsTest, MailArrivesWhole)
{
    std::filesystem::create_directory(home / "mail");
    Peer server({"mail-server", home / "mail", "--account", "anna secret"});
    SetUpMail(server);
    home.Put("report.zip", std::string("PK\0\xFF", 4));
    const std::string subject = "Fehler: größer als ein Wort, das in einer Zeile Platz hat, und noch länger";
    ASSERT_EQ(Reports::SendMail({subject, "Grüße\n.\n.hidden\n", home / "report.zip"}), MailResult::Sent);

    const std::string mail = home.Slurp(home / "mail/1.eml");
    EXPECT_TRUE(mail.starts_with("X-MAIL: FROM:<anna@localhost>\r\nX-RCPT: TO:<makers@localhost>\r\n"))
        << mail;
    EXPECT_NE(mail.find("\r\nTo: makers@localhost\r\n"), std::string::npos) << mail;
    EXPECT_NE(mail.find("\r\nGr=C3=BC=C3=9Fe\r\n.\r\n.hidden\r\n"), std::string::npos) << mail;
    EXPECT_NE(mail.find(Base64Encode(std::string("PK\0\xFF", 4))), std::string::npos) << mail;

    const size_t begin = mail.find("\r\nSubject: ") + 11;
    std::string words;
    for (const std::string& word : SplitString(mail.substr(begin, mail.find("\r\n", begin) - begin), ' ')) {
        EXPECT_LE(word.size(), 75u);
        words += Base64Decode(word.substr(10, word.size() - 12));
    }
    EXPECT_EQ(words, subject);
}

TEST_F(ReportsTest, MailNeedsTheRightPasswordAndATrustedServer)
{
    EXPECT_EQ(Reports::SendMail({"subject", "body", ""}), MailResult::NotSetUp);
    std::filesystem::create_directory(home / "mail");
    Peer server({"mail-server", home / "mail", "--account", "anna secret"});
    SetUpMail(server, "wrong");
    EXPECT_EQ(Reports::SendMail({"subject", "body", ""}), MailResult::Failed);
    SetUpMail(server);
    EXPECT_EQ(Reports::SendMail({"subject", "body", home / "missing"}), MailResult::Failed);
    CurlHandle::SetCaFile("/etc/ssl/certs/ca-certificates.crt");
    EXPECT_EQ(Reports::SendMail({"subject", "body", ""}), MailResult::Failed);
    EXPECT_TRUE(std::filesystem::is_empty(home / "mail"));
}

TEST_F(ReportsTest, FeedbackIsStoredWithoutAMailAccount)
{
    MailResult result = MailResult::Sent;
    std::string path;
    App().reports.SendFeedback({"subject", "Type: bug\n", ""}, [&](MailResult how, const std::string& where) {
        EXPECT_TRUE(IsGuiThread());
        result = how;
        path = where;
    });
    EXPECT_TRUE(GuiQueue::RunUntil([&] { return !path.empty(); }, std::chrono::seconds(60)));
    EXPECT_EQ(result, MailResult::NotSetUp);
    EXPECT_TRUE(path.starts_with(home / "data/quorvane/feedback/")) << path;
    EXPECT_EQ(home.Slurp(path), "Type: bug\n");
}

TEST_F(ReportsTest, UpdatesAreToldToWhomTheyConcern)
{
    Peer server({"page-server", home / ""});
    CurlHandle::SetCaFile(server["ca"]);
    App().preferences->IgnoredVersion = "99.1.0";
    const std::string upToDate =
        "The latest version is Quorvane 1.10.0.\nYou are currently running Quorvane " +
        std::string(QUORVANE_VERSION) + ".";
    const std::string failed = "Quorvane: Unable to check for updates.";
    const struct {
        const char* page;
        const char* interactive;
        const char* atStart;
    } cases[] = {
        {"<releases><release name='99.10.0'/></releases>", "new: 99.10.0", ""},
        {"<releases><release name='99.1.0'/></releases>", "new: 99.1.0", nullptr},
        {"<release name='1.10.0'/>", upToDate.c_str(), nullptr},
        {"<html>", failed.c_str(), nullptr},
    };
    for (const auto& [page, interactive, atStart] : cases) {
        home.Put("latest.xml", page);
        App().preferences->ServiceUpdateUrl = "https://localhost:" + server["port"] + "/latest.xml";
        App().reports.CheckForUpdates(true);
        EXPECT_TRUE(GuiQueue::RunUntil([&] { return !application.shown.empty(); }, std::chrono::seconds(60)));
        EXPECT_EQ(application.shown, std::vector<std::string>{interactive});
        application.shown.clear();

        // What follows in the queue tells that the answer has been handled.
        App().reports.CheckForUpdates(false);
        bool handled = false;
        App().reports.queue.Add([&] { RunLater([&] { handled = true; }); });
        EXPECT_TRUE(GuiQueue::RunUntil([&] { return handled; }, std::chrono::seconds(60)));
        EXPECT_EQ(application.shown.size(), atStart ? 1u : 0u) << page;
        application.shown.clear();
    }
    App().preferences->ServiceUpdateUrl = "http://localhost/latest.xml";
    App().reports.CheckForUpdates(true);
    EXPECT_EQ(application.shown, std::vector<std::string>{failed}) << "only https is asked";
}
