#include "common/transfer/AccountArchive.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/HTTPAccount.h"
#include "common/transfer/S3Account.h"
#include "common/transfer/SFTPAccount.h"
#include "common/transfer/SafeStreamAccount.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{

template <class Account> std::shared_ptr<Account> WithCommonFields(const std::string& address)
{
    const auto account = std::make_shared<Account>();
    account->name = "Büro; \"1\"\n";
    account->resume = true;
    account->url = URL(address);
    account->writeLog = true;
    account->hostsMedia = true;
    account->skipContentCheck = true;
    account->autoDeleteDownload = true;
    account->encryptFiles = true;
    return account;
}

template <class Account> std::shared_ptr<Account> Again(const std::shared_ptr<Account>& account)
{
    const std::string text = WriteAccount(account);
    const auto read = std::dynamic_pointer_cast<Account>(ReadAccount(text));
    EXPECT_TRUE(read);
    EXPECT_EQ(text, WriteAccount(read));
    return read;
}

} // namespace

/// Accounts come from others, and once told where on the disk their files are to go.
TEST(AccountArchive, NoAccountNamesAFolderOfThisComputer)
{
    const auto http = std::dynamic_pointer_cast<HTTPAccount>(ReadAccount(
        "22 serialization::archive 18 0 1 1 11 HTTPAccount 1 6\n0 3 srv 14 /home/me/.ssh/ 0 4 http 9 "
        "localhost 80 6 /open/ 15 authorized_keys 0  0  0 0 0 0 0 0 0 0 1 0 \n"));
    ASSERT_TRUE(http);
    EXPECT_EQ(http->name, "srv");
    EXPECT_EQ(http->url.ToString(), "http://localhost/open/authorized_keys");
    EXPECT_EQ(WriteAccount(http).find(".ssh"), std::string::npos);
}

TEST(AccountArchive, KeepsCommonFieldsOfEveryKind)
{
    const std::vector<std::shared_ptr<FileTransferAccount>> accounts = {
        WithCommonFields<FTPAccount>("ftps://me@host:991/a/b.mov"),
        WithCommonFields<SFTPAccount>("sftp://me@host/a b/#.mov"),
        WithCommonFields<HTTPAccount>("https://me@host/x?Signature=a%2Bb"),
        WithCommonFields<S3Account>("s3://me@bucket/x"),
        WithCommonFields<FASPAccount>("fasp://me@host/x"),
        WithCommonFields<FASPEXAccount>("faspex://me@host/x"),
        WithCommonFields<SafeStreamAccount>("ss://me@host/x")};
    for (const auto& account : accounts) {
        SCOPED_TRACE(account->GetTypeName());
        const auto read = Again(account);
        EXPECT_STREQ(account->GetTypeName(), read->GetTypeName());
        EXPECT_EQ(account->name, read->name);
        EXPECT_EQ(account->url, read->url);
        EXPECT_TRUE(read->resume && read->writeLog && read->hostsMedia && read->skipContentCheck);
        EXPECT_TRUE(read->autoDeleteDownload && read->encryptFiles);
        EXPECT_FALSE(read->requiresTrackerLogin || read->randomNames);
    }
}

TEST(AccountArchive, KeepsFieldsOfTheKind)
{
    const auto ftp = std::make_shared<FTPAccount>();
    ftp->useTls = true;
    ftp->passive = false;
    EXPECT_TRUE(Again(ftp)->useTls);
    EXPECT_FALSE(Again(ftp)->passive);

    const auto http = std::make_shared<HTTPAccount>();
    http->trackerFieldList = "sg_uploaded_movie";
    EXPECT_EQ("sg_uploaded_movie", Again(http)->trackerFieldList);

    const auto faspex = std::make_shared<FASPEXAccount>();
    faspex->targetRate = 7;
    faspex->packageFiles = {"a%20b.mov", "c.mov"};
    EXPECT_EQ(7, Again(faspex)->targetRate);
    EXPECT_EQ(faspex->packageFiles, Again(faspex)->packageFiles);

    const auto safeStream = std::make_shared<SafeStreamAccount>();
    safeStream->mediaId = "42";
    EXPECT_EQ("42", Again(safeStream)->mediaId);
}

TEST(AccountArchive, HoldsNoSecrets)
{
    const auto account = WithCommonFields<S3Account>("s3://me:open-sesame@bucket/x");
    account->secretAccessKey = "open-sesame";
    account->cookieLine = "open-sesame";
    EXPECT_THAT(WriteAccount(account), testing::Not(testing::HasSubstr("open-sesame")));
}

TEST(AccountArchive, RefusesEverythingElse)
{
    const std::string good = WriteAccount(WithCommonFields<FTPAccount>("ftp://host/x"));
    const auto changed = [&](const std::string& from, const std::string& to) {
        std::string text = good;
        const size_t place = text.find(from);
        EXPECT_NE(std::string::npos, place) << from;
        return text.replace(place, from.size(), to);
    };
    const std::string cases[] = {
        "",
        "hello",
        WriteAccount(nullptr),
        good.substr(0, good.size() / 2),
        changed("FTPAccount", "URLAccount"),
        changed("FTPAccount", "TFPAccount"),
        changed("10 FTPAccount", "1500000000 FTPAccount"), // lengths that the text does not have
        changed("4 host", "1500000000 host"),
        changed("3 ftp", "4 http"),
        changed(" 21 ", " 210000 "),
    };
    for (const std::string& text : cases)
        EXPECT_THROW(ReadAccount(text), std::runtime_error) << text;
}

TEST(AccountArchive, BringsNumbersIntoTheirBounds)
{
    const auto account = std::make_shared<FASPAccount>();
    account->policy = 17;
    account->sshPort = 700000;
    account->name = "caf\xE9";
    const auto read = std::dynamic_pointer_cast<FASPAccount>(ReadAccount(WriteAccount(account)));
    EXPECT_EQ(FASPAccount::High, read->policy);
    EXPECT_EQ(33001, read->sshPort);
    EXPECT_EQ("café", read->name);
}
