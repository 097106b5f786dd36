#include "common/application/TransferHost.h"

#include "TestProgram.h"
#include "common/transfer/IDataStream.h"
#include "common/transfer/TransferKinds.h"
#include "tests/support/SavedPassword.h"
#include "tests/support/TransferServers.h"

#include <gmock/gmock.h>

namespace
{

/// The program with the real transfers, and a server that has three films.
class RealTransfers : public testing::Test
{
protected:
    RealTransfers()
    {
        App().preferences->DefaultDownloadFolder = program.home / "downloads";
        program.session.GetSessionController()->GetServices().makeReceiveStream = MakeReceiveDataStream;
        for (const std::string name : {"a", "b", "c"})
            program.home.Put("server/" + name, "10 10 5 " + name);
    }

    /// Adds the films from the server, and tells how their downloads have ended.
    std::string Fetch(const std::vector<std::string>& names)
    {
        program.state->downloads.clear();
        for (const std::string& name : names) {
            const std::shared_ptr<FileTransferAccount> account = servers.MakeAccount("ftp", name);
            account->url.password.clear();
            program.session.GetSessionController()->GetOperations().AddRemoteMovie(name, account, {});
        }
        std::string ends;
        for (const MovieListEntry& item : std::vector(program.state->downloads)) {
            TestProgram::WaitFor([&] { return item.transferStream->IsFinished(); });
            ends += item.transferStream->GetStatusText() + " ";
        }
        return ends;
    }

    std::optional<UserPassword> Ask(const URL& url)
    {
        refused.push_back(url.password);
        return refused.size() > answerCount ? std::nullopt : answer;
    }

    TestProgram program{1};
    FileServers servers{program.home / "server"};
    const std::string server = servers.MakeAccount("ftp", "")->url.GetServerAddress();
    std::optional<UserPassword> answer;
    size_t answerCount = 100;         ///< then the user declines
    std::vector<std::string> refused; ///< the password that each question has shown
    TransferHost host{{[this](const URL& url) { return Ask(url); }, {}, {}, {}}};
};

TEST_F(RealTransfers, AfterAChangeOfThePasswordOneQuestionServesAll)
{
    App().preferences->saveUsernamePassword = true;
    App().credentials.passwords.Set(server, "anna", "red");
    servers.Ask("password new");
    answer = {" anna ", "new "};
    EXPECT_EQ(Fetch({"a", "b"}), "Finished Finished ");
    EXPECT_THAT(refused, testing::ElementsAre("red"));
    EXPECT_EQ(GetSavedPassword(App().credentials.passwords, server), "new");
    EXPECT_TRUE(TestProgram::WaitFor([&] { return program.state->playList.GetPlayListSize() == 2; }));
}

TEST_F(RealTransfers, AnAnswerThatIsNotSavedServesForThisRun)
{
    answer = {"anna", "red"};
    EXPECT_EQ(Fetch({"a"}), "Finished ");
    EXPECT_EQ(Fetch({"b"}), "Finished ");
    EXPECT_EQ(refused.size(), 1u);
    EXPECT_TRUE(App().credentials.passwords.GetEntries().empty());

    App().credentials.ForgetRemembered(); // as after a restart
    answer.reset();
    EXPECT_EQ(Fetch({"c"}), "UnAuthorised ");
    EXPECT_EQ(refused.size(), 2u);
}

TEST_F(RealTransfers, AMistypedPasswordIsForgotten)
{
    for (const bool isToBeSaved : {true, false}) {
        App().preferences->saveUsernamePassword = isToBeSaved;
        refused.clear();
        answer = {"anna", "rde"};
        answerCount = 1;
        EXPECT_EQ(Fetch({"a"}), "UnAuthorised ");
        EXPECT_EQ(Fetch({"b"}), "UnAuthorised ");
        EXPECT_THAT(refused, testing::ElementsAre("", "rde", "")) << "the third question begins anew";
        EXPECT_TRUE(App().credentials.passwords.GetEntries().empty());
    }
}

TEST_F(RealTransfers, StoredLogInsAreTriedOnceEachBeforeTheQuestion)
{
    App().credentials.passwords.Set(server, "anna", "old");
    App().credentials.RememberCredentials(server, {"anna", "red"});
    EXPECT_EQ(Fetch({"a"}), "Finished ");
    EXPECT_TRUE(refused.empty());

    servers.Ask("password new");
    EXPECT_EQ(Fetch({"b"}), "UnAuthorised ");
    EXPECT_THAT(refused, testing::ElementsAre("red"));
}

TEST_F(RealTransfers, QuittingCancelsThemAndLeavesNoPart)
{
    program.home.Put("server/slow/long", "");
    std::filesystem::resize_file(program.home / "server/slow/long", 1 << 30);
    program.session.GetSessionController()->GetOperations().AddRemoteMovie(
        "long", servers.MakeAccount("sftp", "slow/long"), {});
    const std::shared_ptr<IDataStream> stream = program.state->downloads.at(0).transferStream;
    ASSERT_TRUE(TestProgram::WaitFor([&] { return stream->GetTransferredBytes() > 0; }));
    program.session.Quit();
    ASSERT_TRUE(TestProgram::WaitFor([&] { return stream->IsFinished(); }));
    EXPECT_EQ(stream->GetStatusText(), "Cancelled");
    EXPECT_FALSE(FileExists(program.home / "downloads/long.part"));
}

TEST_F(RealTransfers, QuittingLeavesNoPartOnTheServer)
{
    program.home.Put("long", "");
    std::filesystem::resize_file(program.home / "long", 1 << 30);
    const std::shared_ptr<IDataStream> stream = MakeSendDataStream(servers.MakeAccount("sftp", "slow/long"));
    stream->AddFile(program.home / "long");
    stream->Start();
    ASSERT_TRUE(TestProgram::WaitFor([&] { return stream->GetTransferredBytes() > 0; }));
    program.session.Quit();
    EXPECT_TRUE(ListDirectory(program.home / "server/slow").empty());
}

} // namespace
