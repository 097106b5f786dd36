#include "common/foundations/Text.h"
#include "common/transfer/FASPAccount.h"
#include "common/transfer/RemoteListing.h"
#include "tests/common/transfer/TransferFixture.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace
{

using Browser = std::shared_ptr<IRemoteBrowser>;
using Entry = RemoteFileEntry;

class Browsing : public ServerFixture, public testing::WithParamInterface<const char*>
{
protected:
    Account At(const std::string& path) const
    {
        if (GetParam() != std::string("fasp"))
            return servers.MakeAccount(GetParam(), path);
        const auto account = std::make_shared<FASPAccount>();
        account->url = servers.MakeAccount("sftp", path)->url;
        account->sshPort = account->url.port;
        account->url.SetScheme("fasp");
        return account;
    }
    static RemoteBrowserStatus Settle(const Browser& browser)
    {
        Until([&] { return browser->GetStatus() > RemoteBrowserStatus::Authorizing; });
        return browser->GetStatus();
    }
    static std::vector<std::string> Names(const Browser& browser)
    {
        std::vector<std::string> names;
        for (const Entry& entry : browser->GetEntries())
            names.push_back(entry.name + (entry.kind == Entry::Folder ? "/" : ""));
        return names;
    }
};

INSTANTIATE_TEST_SUITE_P(Each, Browsing, testing::Values("ftp", "oldftp", "ftps", "sftp", "fasp"),
                         [](const auto& each) { return each.param; });

TEST_P(Browsing, ItListsAndSorts)
{
    home.Put("server/x?y 50%/a  b", "12345");
    home.Put("server/x?y 50%/é/inner", "");
    PutEndless("server/x?y 50%/big");
    const Browser browser = CreateRemoteBrowser(At("x?y 50%/"));
    browser->Refresh();
    ASSERT_EQ(Settle(browser), RemoteBrowserStatus::Listed) << browser->GetErrorText();
    ASSERT_THAT(Names(browser), ElementsAre("a  b", "big", "é/"));
    browser->Sort(0);
    EXPECT_EQ(Names(browser)[0], "a  b") << "the first click on a heading leads upwards";
    EXPECT_EQ(browser->GetEntries()[1].size, int64_t(3) << 30);
    EXPECT_NEAR(browser->GetEntries()[0].time, std::time(nullptr), 24 * 3600);
    browser->Sort(0);
    EXPECT_THAT(Names(browser), ElementsAre("é/", "big", "a  b"));
    browser->Sort(1);
    EXPECT_EQ(Names(browser)[0], "big") << "the direction stays";

    for (const char* path : {"nowhere/", "x?y 50%/a  b/"}) {
        const Browser lost = CreateRemoteBrowser(At(path));
        lost->Refresh();
        EXPECT_EQ(Settle(lost), RemoteBrowserStatus::NoSuchFolder) << path;
        EXPECT_EQ(lost->GetErrorText(), "The folder is not on the server");
    }
}

TEST_P(Browsing, ItDeletesInItsOwnFolderAndNamesWhatStays)
{
    for (const char* name : {"a b", "in/a b", "in/q\"\\é", "in/kept", "in/folder/x"})
        home.Put(std::string("server/") + name, "x");
    const Account account = At("in/");
    account->url.password = "stale";
    answers = {{"anna", "red"}};
    const Browser browser = CreateRemoteBrowser(account);
    browser->DeleteFiles({"none", "a b", "../a b", "x\r\nDELE a b", "q\"\\é"});
    browser->Refresh();
    EXPECT_EQ(Settle(browser), RemoteBrowserStatus::Listed);
    EXPECT_THAT(Names(browser), UnorderedElementsAre("kept", "folder/"));
    EXPECT_EQ(browser->GetErrorText(), "These files could not be deleted: none, ../a b, x\r\nDELE a b");
    EXPECT_TRUE(FileExists(home / "server/a b"));
    EXPECT_EQ(questions, 1);

    account->url.password = "another";
    const Browser declined = CreateRemoteBrowser(account);
    declined->DeleteFiles({"kept"});
    declined->Refresh();
    EXPECT_EQ(Settle(declined), RemoteBrowserStatus::Finished);

    const Account silent = At("");
    silent->url.port = ParseInt(servers["silent"]);
    const Browser cancelled = CreateRemoteBrowser(silent);
    cancelled->Refresh();
    cancelled->Cancel();
    browser->Refresh(); // comes to its turn after the others
    EXPECT_EQ(Settle(browser), RemoteBrowserStatus::Listed);
    EXPECT_EQ(browser->GetErrorText(), "");
    EXPECT_EQ(cancelled->GetStatus(), RemoteBrowserStatus::Finished);
    EXPECT_EQ(questions, 2);
}

TEST(RemoteBrowser, OtherSchemesHaveNone)
{
    const Browser browser = CreateRemoteBrowser(CreateAccountForURL(URL("https://studio/")));
    browser->Refresh();
    EXPECT_EQ(browser->GetStatus(), RemoteBrowserStatus::Error);
    EXPECT_EQ(browser->GetErrorText(), "No remote browser handler for the URL protocol");
}

TEST(RemoteListing, OddAndHostileLines)
{
    setenv("TZ", "Europe/Berlin", 1); // not the servers'
    const time_t now = 1706702400;    // 31 January 2024, 12:00
    EXPECT_THAT(ParseLongListing("total 12\n"
                                 "drwxr-xr-x 2 a a 4096 Jan 31 11:00 ..\n"
                                 "-rw-r--r-- 1 a a 5000000000 Jan 31 11:00  a -> b\r\n"
                                 "lrwxrwxrwx 1 a a    7 Dec 31 00:00 link -> /etc/x\n"
                                 "drwxr-xr-x 2 a a    0 Jan  1  2020 caf\xE9\n"
                                 "-rw-r--r-- 1 a a    1 Jan 31 11:00 ../x\n"
                                 "-rw-r--r-- 1 a a    1 Jan 31 11:00 a\tb\n"
                                 "-rw-r--r-- 1 a a",
                                 now),
                ElementsAre(Entry{" a -> b", 5000000000, Entry::File, now - 3600},
                            Entry{"link", 7, Entry::Link, 1703980800},
                            Entry{"café", 0, Entry::Folder, 1577836800}));
    EXPECT_THAT(ParseMachineListing("type=cdir;modify=20240131120000; in\r\n"
                                    "Type=File;Size=5000000000;Modify=20240131120000.5; a; b=c\r\n"
                                    "type=dir;modify=never; d\r\n"
                                    "type=OS.unix=slink:/jobs/x; job\r\n"
                                    "type=file;size=-1; /etc/passwd\r\n"
                                    "nonsense\r\n"),
                ElementsAre(Entry{"a; b=c", 5000000000, Entry::File, now}, Entry{"d", 0, Entry::Folder, 0},
                            Entry{"job", 0, Entry::Link, 0}));
}

} // namespace
