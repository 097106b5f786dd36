#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/HTTPAccount.h"
#include "common/transfer/S3Account.h"

#include <gtest/gtest.h>

TEST(CreateAccountForURL, MakesTheClassOfTheScheme)
{
    const struct {
        const char* address;
        const char* type;
    } cases[] = {{"ftp://host/x", "FTP"},     {"FTPS://host/x", "FTP"},      {"sftp://host/x", "SFTP"},
                 {"http://host/x", "HTTP"},   {"https://host/x", "HTTP"},    {"s3://bucket/x", "S3"},
                 {"fasp://host/x", "Aspera"}, {"faspex://host/x", "Faspex"}, {"ss://host/x", "SS"}};
    for (const auto& test : cases) {
        const auto account = CreateAccountForURL(URL(test.address));
        ASSERT_TRUE(account) << test.address;
        EXPECT_STREQ(test.type, account->GetTypeName());
        EXPECT_EQ("x", account->url.fileName);
    }
    EXPECT_FALSE(CreateAccountForURL(URL("gopher://host/x")));
    EXPECT_FALSE(CreateAccountForURL(URL()));
}

TEST(CreateAccountForURL, SetsWhatTheSchemeSays)
{
    EXPECT_TRUE(std::dynamic_pointer_cast<FTPAccount>(CreateAccountForURL(URL("ftps://host/")))->useTls);
    EXPECT_FALSE(std::dynamic_pointer_cast<HTTPAccount>(CreateAccountForURL(URL("http://host/")))->useTls);
    EXPECT_TRUE(CreateAccountForURL(URL("http://"))->url.IsEmpty());

    const auto short3 = std::dynamic_pointer_cast<S3Account>(CreateAccountForURL(URL("s3://dailies/x")));
    EXPECT_EQ("dailies", short3->bucket);
    EXPECT_EQ("dailies.s3.amazonaws.com", short3->url.host);
    const auto long3 = std::dynamic_pointer_cast<S3Account>(
        CreateAccountForURL(URL("s3://dailies.s3.eu-west-1.amazonaws.com/x")));
    EXPECT_EQ("dailies", long3->bucket);
    EXPECT_EQ("dailies.s3.eu-west-1.amazonaws.com", long3->url.host);
}

TEST(FileTransferAccount, ClonesKeepWhatIsNotStored)
{
    FASPEXAccount account;
    account.url.password = "secret";
    account.packageRecipients = {"ann"};
    const auto clone = std::dynamic_pointer_cast<FASPEXAccount>(account.Clone());
    ASSERT_TRUE(clone);
    EXPECT_EQ("secret", clone->url.password);
    EXPECT_EQ(account.packageRecipients, clone->packageRecipients);
}

TEST(FASPEXAccount, FindsThePackageFileOfAName)
{
    FASPEXAccount account;
    account.packageFiles = {"PKG%20-%201/other.mov", "PKG%20-%201/my%20film.mov", "PKG%20-%201/film.mov"};
    EXPECT_EQ(account.packageFiles[2], account.FindPackageFile("film.mov"));
    EXPECT_EQ(account.packageFiles[1], account.FindPackageFile("C:\\films\\my film.mov"));
    EXPECT_EQ("", account.FindPackageFile("absent.mov"));
    EXPECT_EQ("", account.FindPackageFile(""));
}

TEST(FileTransferAccount, ABucketIsAskedForInItsRegion)
{
    const auto account = std::dynamic_pointer_cast<S3Account>(CreateAccountForURL(URL("s3://dailies/x")));
    EXPECT_EQ("dailies.s3.amazonaws.com", account->GetRequestHost());
    account->region = "eu-south-1";
    S3Account named = *account;
    named.url.host = "dailies.s3.eu-south-1.amazonaws.com";
    EXPECT_EQ(named.url.host, account->GetRequestHost());
    EXPECT_EQ(SignS3Query(named, "GET", 1000, 60), SignS3Query(*account, "GET", 1000, 60));
}
