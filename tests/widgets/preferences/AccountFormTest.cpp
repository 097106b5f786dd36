#include "widgets/preferences/AccountForm.h"

#include "common/preferences/Preferences.h"
#include "common/transfer/AccountArchive.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/HTTPAccount.h"
#include "common/transfer/S3Account.h"
#include "tests/support/TestHome.h"
#include "widgets/preferences/StoredAccounts.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{

class Accounts : public testing::Test
{
protected:
    static AccountForm NewForm(AccountType type, const std::string& name, const std::string& user = "ann")
    {
        AccountForm form;
        form.Reset();
        form.SetType(type);
        form.name = name;
        if (type == AccountType::S3) {
            form.bucket = "reels";
            form.keyId = user;
            form.secret = user + "'s secret";
        } else if (type == AccountType::Faspex) {
            form.faspexHost = "host";
            form.faspexUserName = user;
            form.faspexPassword = user + "'s secret";
        } else {
            form.server = "host";
            form.userName = user;
            form.password = user + "'s secret";
        }
        return form;
    }
    /// As it is shown after the program has been started again.
    AccountForm SaveAndRead(const AccountForm& form)
    {
        SaveAccount(preferences, form);
        const std::string archive = WriteAccount(preferences.accounts.back());
        EXPECT_THAT(archive, testing::Not(testing::HasSubstr("secret")));
        AccountForm read;
        read.Reset();
        read.Read(*ReadAccount(archive), preferences.credentials.passwords);
        if (form.type == AccountType::S3 || form.type == AccountType::Faspex) { // which hide these
            read.server = form.server;
            read.path = form.path;
            read.port = form.port;
        }
        return read;
    }
    size_t CountPasswords() { return preferences.credentials.passwords.GetEntries().size(); }

    const TestHome home;
    Preferences preferences;
};

} // namespace

TEST_F(Accounts, EveryTypeComesBackFromItsArchive)
{
    using Form = AccountForm;
    const struct {
        AccountType type;
        const char* url;
        void (*edit)(Form&);
        std::vector<bool Form::*> ticks; ///< all that the type has
    } cases[] = {
        {AccountType::Ftp,
         "ftp://host/",
         [](Form&) {},
         {&Form::passive, &Form::extendedPassive, &Form::writeLog, &Form::autoDelete, &Form::encrypt}},
        {AccountType::Ftp,
         "ftps://host:21/a%20b/50%25/",
         [](Form& form) {
             form.useSsl = true;
             form.implicitSsl = false;
             form.SetDefaultPort();
             form.path = "/a b/50%/";
         },
         {&Form::implicitSsl, &Form::verifyCertificate, &Form::useSsl}},
        {AccountType::Sftp,
         "sftp://host:2222/",
         [](Form& form) { form.port = "2222"; },
         {&Form::verifyCertificate, &Form::writeLog, &Form::autoDelete, &Form::encrypt}},
        {AccountType::Http,
         "https://host/",
         [](Form& form) {
             form.useSsl = true;
             form.SetDefaultPort();
         },
         {&Form::verifyCertificate, &Form::useSsl}},
        {AccountType::Aspera,
         "fasp://host/",
         [](Form& form) {
             form.policy = "Fair";
             form.encryption = "AES 128";
             form.targetRate = "7";
             form.minimumRate = "6";
             form.sshPort = "2222";
         },
         {&Form::resume, &Form::autodetectBandwidth, &Form::asperaLog, &Form::asperaAutoDelete,
          &Form::asperaEncrypt}},
        {AccountType::Faspex,
         "faspex://host",
         [](Form&) {},
         {&Form::faspexLog, &Form::faspexAutoDelete, &Form::faspexEncrypt}},
        {AccountType::S3,
         "s3://reels.s3.amazonaws.com/in/",
         [](Form& form) {
             form.region = "eu-west-1";
             form.s3Path = "/in/";
         },
         {&Form::writeLog, &Form::autoDelete, &Form::encrypt}},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.url);
        Form form = NewForm(each.type, each.url);
        each.edit(form);
        ASSERT_TRUE(form.CanSave());
        EXPECT_TRUE(SaveAndRead(form) == form);
        EXPECT_THAT(ReadAccount(WriteAccount(preferences.accounts.back()))->url.ToString(),
                    testing::StartsWith(each.url));
        for (size_t number = 0; number < each.ticks.size(); ++number) {
            bool& tick = form.*each.ticks[number];
            tick = !tick;
            EXPECT_TRUE(SaveAndRead(form) == form) << "tick " << number;
        }
        form.name.clear();
        EXPECT_FALSE(form.CanSave());
    }
}

TEST_F(Accounts, AreSavedWithoutPastedBlanks)
{
    for (const AccountType type : {AccountType::Ftp, AccountType::S3, AccountType::Faspex}) {
        const AccountForm form = NewForm(type, "pasted");
        AccountForm pasted = form;
        for (std::string* text : {&pasted.server, &pasted.userName, &pasted.bucket, &pasted.keyId,
                                  &pasted.secret, &pasted.faspexHost, &pasted.faspexUserName})
            *text += text->empty() ? "" : " ";
        EXPECT_TRUE(SaveAndRead(pasted) == SaveAndRead(form));
    }
}

TEST_F(Accounts, ThePortFollowsTheKindOfSsl)
{
    AccountForm form = NewForm(AccountType::Ftp, "ftp");
    form.useSsl = true;
    form.SetDefaultPort();
    EXPECT_EQ(form.port, "990");
    form.SetImplicitSsl(false);
    EXPECT_EQ(form.port, "21");
    form.SetImplicitSsl(true);
    EXPECT_EQ(form.port, "990");
    form.port = "2121";
    form.SetImplicitSsl(false);
    EXPECT_EQ(form.port, "2121") << "the user's own";
}

TEST_F(Accounts, AServerMayBePastedAsItStandsInALetter)
{
    for (const char* const pasted :
         {"host.example.org", " host.example.org\t", "ftps://host.example.org/in/"})
        for (const AccountType type : {AccountType::Ftp, AccountType::Aspera, AccountType::Faspex}) {
            AccountForm form = NewForm(type, "pasted", "ann ");
            (type == AccountType::Faspex ? form.faspexHost : form.server) = pasted;
            SaveAccount(preferences, form);
            EXPECT_EQ(preferences.accounts.back()->url.host, "host.example.org") << pasted;
            EXPECT_EQ(preferences.accounts.back()->url.user, "ann");
        }

    AccountForm form = NewForm(AccountType::Sftp, "whole");
    const auto save = [&](const char* server, const char* path) {
        form.server = server;
        form.path = path;
        SaveAccount(preferences, form);
        return preferences.accounts.back()->url.ToString();
    };
    EXPECT_EQ(save("sftp://host:2222/dailies/in", "/"), "sftp://host:2222/dailies/in/");
    EXPECT_EQ(save("host:2222", "/out"), "sftp://host:2222/out/");
    EXPECT_EQ(save("2001:db8::1", "/"), "sftp://[2001:db8::1]/");

    form = NewForm(AccountType::Http, "safe");
    EXPECT_EQ(save("https://host/in", "/"), "https://host/in/");
    EXPECT_TRUE(dynamic_cast<const HTTPAccount&>(*preferences.accounts.back()).useTls)
        << "the password would be sent in the clear";
    EXPECT_EQ(save("https://host:8443", "/"), "https://host:8443/");
    form.port = "80";
    EXPECT_EQ(save("Https://host", "/"), "https://host/") << "as phones write it";
    form.port = "8443";
    EXPECT_EQ(save("https://host", "/"), "https://host:8443/");

    form = NewForm(AccountType::Ftp, "mailed", "");
    form.password.clear();
    EXPECT_EQ(save("ftps://ann:red@host:21/in", "/"), "ftps://host:21/in/");
    EXPECT_EQ(preferences.accounts.back()->url.user, "ann");
    EXPECT_EQ(preferences.accounts.back()->url.password, "red");
    EXPECT_FALSE(dynamic_cast<const FTPAccount&>(*preferences.accounts.back()).implicitTls);
    EXPECT_EQ(save("sftp://host/in", "/"), "sftp://host/in/") << "FTP would send the password in the clear";

    form = NewForm(AccountType::Sftp, "mailed in part", "");
    form.password = "blue";
    save("sftp://ann@host/in", "/");
    EXPECT_EQ(preferences.accounts.back()->url.user, "ann");
    EXPECT_EQ(preferences.accounts.back()->url.password, "blue") << "typed into its own field";
}

TEST_F(Accounts, AFaspexServerKeepsAPortOfItsOwn)
{
    const struct {
        const char *typed, *shown, *url;
    } cases[] = {{"https://host:8443/aspera/faspex/", "host:8443", "faspex://host:8443"},
                 {"[2001:db8::1]:8443", "[2001:db8::1]:8443", "faspex://[2001:db8::1]:8443"},
                 {"2001:db8::1", "2001:db8::1", "faspex://[2001:db8::1]"},
                 {"host:33001", "host", "faspex://host"}};
    AccountForm form = NewForm(AccountType::Faspex, "one");
    for (const auto& each : cases) {
        form.faspexHost = each.typed;
        for (const char* const time : {"new", "saved again"}) {
            form = SaveAndRead(form);
            EXPECT_EQ(form.faspexHost, each.shown) << time;
            EXPECT_EQ(form.faspexPassword, "ann's secret");
            EXPECT_EQ(preferences.accounts.back()->url.ToString(), each.url) << time;
        }
    }
}

TEST_F(Accounts, PasswordsBelongToServerAndUser)
{
    for (const AccountType type : {AccountType::Ftp, AccountType::S3, AccountType::Faspex}) {
        SaveAccount(preferences, NewForm(type, "first"));
        SaveAccount(preferences, NewForm(type, "second", "ben"));
        SaveAccount(preferences, NewForm(type, "like the first"));
        EXPECT_EQ(FindSavedPassword(*preferences.accounts[1], preferences.credentials.passwords),
                  "ben's secret");
        for (const size_t left : {2, 1, 0}) {
            RemoveAccount(preferences, preferences.accounts.front());
            EXPECT_EQ(CountPasswords(), left);
        }
    }
}

TEST_F(Accounts, AnotherTypeMakesAnotherAccountAndABlankPasswordGoes)
{
    SaveAccount(preferences, NewForm(AccountType::Faspex, "one"));
    SaveAccount(preferences, NewForm(AccountType::Sftp, "New Account1"));
    SaveAccount(preferences, NewForm(AccountType::Aspera, "one"));
    ASSERT_EQ(preferences.accounts.size(), 2u);
    EXPECT_STREQ(preferences.accounts[1]->GetTypeName(), "Aspera");
    EXPECT_EQ(ProposeAccountName(preferences), "New Account2");

    AccountForm blank = NewForm(AccountType::Sftp, "New Account1");
    blank.password.clear();
    SaveAccount(preferences, blank);
    EXPECT_EQ(preferences.accounts[0]->name, "New Account1") << "it keeps its place";
    EXPECT_EQ(CountPasswords(), 1u);
}

TEST_F(Accounts, DeletingAllPasswordsLeavesNone)
{
    SaveAccount(preferences, NewForm(AccountType::Ftp, "ftp"));
    SaveAccount(preferences, NewForm(AccountType::S3, "s3"));
    preferences.credentials.SetProxyCredentials("ann", "secret");
    preferences->ftrackApiKey = preferences->ShotgunApiKey = "secret";
    DeleteAllPasswords(preferences);
    EXPECT_EQ(CountPasswords(), 0u);
    EXPECT_EQ(preferences->ftrackApiKey + preferences->ShotgunApiKey, "");
    EXPECT_EQ(preferences.accounts[0]->url.password, "");
    EXPECT_EQ(dynamic_cast<S3Account&>(*preferences.accounts[1]).secretAccessKey, "");
    EXPECT_FALSE(preferences.credentials.GetRemembered("ftp://host/"));
    EXPECT_EQ(preferences.credentials.GetProxyCredentials().password, "");
}
