#include "widgets/application/PreferencesStore.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/GuiQueue.h"
#include "common/preferences/Preferences.h"
#include "tests/common/preferences/StoredKeys.h"
#include "tests/support/GermanLocale.h"
#include "tests/support/SavedPassword.h"

#include <gtest/gtest.h>
#include <wx/log.h>

#include <sys/stat.h>

namespace
{

class PreferencesStoreTest : public testing::Test
{
protected:
    TestHome home;
    const std::string file = home.GetSettingsFile();
};

} // namespace

TEST_F(PreferencesStoreTest, EveryKeyAndAnyTextComesBack)
{
    const GermanLocale german(home);
    PreferenceTexts texts = GetAllKeysChanged();
    const char* awkward[] = {"",        " blanks ", "\"quoted\"", "a=b",    "# no comment",
                             "[group]", "\\n\n\t",  "$HOME %s",   "日本語", "C:\\new",
                             "trail\\", "\r\n",     "!a",         "/a//b"};
    for (size_t i = 0; i < std::size(awkward); ++i)
        texts["Text_" + std::to_string(i)] = awkward[i];
    texts["TransferAccount/TransferAccount00/AccountData"] = std::string(100000, 'x');
    PreferencesStore store;
    store.Read();
    ASSERT_TRUE(store.Write(texts));
    struct stat status {
    };
    ASSERT_EQ(stat(file.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);

    const PreferenceTexts read = PreferencesStore().Read();
    EXPECT_EQ(read.size(), texts.size());
    for (const auto& [key, text] : texts)
        EXPECT_EQ(read.contains(key) ? read.at(key) : "(absent)", text) << key;
}

TEST_F(PreferencesStoreTest, PasswordsCannotBeReadInTheFile)
{
    PreferencesStore store;
    {
        Preferences preferences;
        preferences.Load(store);
        preferences.credentials.passwords.Set("LoginPassword", "LoginPassword", "opensesame");
        preferences->ShotgunApiKey = "opensesame";
    }
    const std::string content = home.Slurp(file);
    EXPECT_NE(content.find("KeyChainPassword_0="), std::string::npos);
    EXPECT_EQ(content.find("opensesame"), std::string::npos);
    EXPECT_EQ(content.find(Base64Encode("opensesame")), std::string::npos);
    Preferences restarted;
    restarted.Load(store);
    EXPECT_EQ(GetSavedPassword(restarted.credentials.passwords, "LoginPassword"), "opensesame");
}

TEST_F(PreferencesStoreTest, DamagedLinesCostOnlyThemselves)
{
    home.Put("config/quorvane/settings",
             std::string("\xEF\xBB\xBFUseTLS=0\r\nDisplayName=Zo\xEB\nrubbish\n[broken\nVolume=0.5\n") +
                 std::string(3, '\0') + "\nLastLogon=$HOME\n");
    const PreferenceTexts texts = PreferencesStore().Read();
    EXPECT_EQ(texts.at("UseTLS"), "0") << "behind the mark that Windows' editors begin with";
    EXPECT_EQ(texts.at("DisplayName"), "Zoë");
    EXPECT_EQ(texts.at("LastLogon"), "$HOME");
}

TEST_F(PreferencesStoreTest, TheSystemsFileHoldsWhereTheUserHasNothing)
{
    home.Put(
        "system/quorvane/settings",
        "ServiceDomain=studio\nMailServer=mail.studio\nVolume=0.5\n[UserScripts/script00]\nname=Publish\n");
    PreferencesStore store;
    PreferenceTexts texts = store.Read();
    EXPECT_EQ(texts.at("UserScripts/script00/name"), "Publish") << "a first start";
    texts["Volume"] = "1";
    texts.erase("UserScripts/script00/name");
    ASSERT_TRUE(store.Write(texts));

    home.Put(
        "system/quorvane/settings",
        "ServiceDomain=moved\nMailServer=mail.studio\nVolume=0.5\n[UserScripts/script00]\nname=Publish\n");
    texts = PreferencesStore().Read();
    EXPECT_EQ(texts.at("ServiceDomain"), "moved") << "the user has never changed it";
    EXPECT_EQ(texts.at("Volume"), "1");
    EXPECT_FALSE(texts.contains("UserScripts/script00/name")) << "the user has removed it";

    home.Put("system/quorvane/settings", ""); // on a machine that is not set up yet
    ASSERT_TRUE(store.Write(store.Read()));
    home.Put("system/quorvane/settings", "Volume=0.5\n");
    EXPECT_EQ(PreferencesStore().Read().at("Volume"), "1")
        << "the user's choice, though it is the first value";

    home.Put("system/quorvane/settings", "Volume=1\n"); // on a machine where everybody has the same
    ASSERT_TRUE(store.Write(store.Read()));
    home.Put("system/quorvane/settings", "Volume=0.5\n");
    EXPECT_EQ(PreferencesStore().Read().at("Volume"), "1");
}

TEST_F(PreferencesStoreTest, BlanksBehindTheAdministratorsValuesDoNotCount)
{
    home.Put("system/quorvane/settings", "ServiceLoginServer1=review.example.com \t\nAutoSave=1 \n"
                                         "FramePlaybackRegEX=\" ([0-9]+) \" \n");
    PreferencesStore store;
    Preferences preferences;
    preferences.Load(store);
    EXPECT_EQ(std::string(preferences->ServiceLoginServer1), "review.example.com");
    EXPECT_TRUE(preferences->AutoSave);
    EXPECT_EQ(std::string(preferences->FramePlaybackRegEX), " ([0-9]+) ") << "these are meant";
}

TEST_F(PreferencesStoreTest, WhatIsChangedForEverybodyReachesWhoHasStartedBefore)
{
    const auto start = [&](const std::string& common) {
        home.Put("system/quorvane/settings", common);
        PreferencesStore store;
        Preferences preferences;
        preferences.Load(store);
        preferences.Save();
        preferences.Flush();
        return preferences.Copy();
    };
    start(""); // on a machine that is not set up yet
    EXPECT_EQ(start("MailPassword=opensesame\nFramePlaybackFPS=24.0\n").MailPassword, "opensesame");
    const ApplicationPreferences later = start("MailPassword=changed\nFramePlaybackFPS=25\n");
    EXPECT_EQ(later.MailPassword, "changed");
    EXPECT_EQ(later.FramePlaybackFPS, 25);
}

TEST_F(PreferencesStoreTest, WhenTheFileIsLostTheUsersSettingsAreWrittenAnewBesideTheSystems)
{
    home.Put("system/quorvane/settings", "AutoSave=1\n");
    home.Put("config/quorvane/settings", "DisplayName=Zoë\nVolume=1\n[UserScripts/script00]\nname=Publish\n");
    PreferencesStore store;
    Preferences preferences;
    preferences.Load(store);
    std::filesystem::remove(file);
    preferences->LineThickness = 7;
    preferences.Save();
    preferences.Flush();
    home.Put("system/quorvane/settings", "AutoSave=1\nVolume=0.5\n");
    const PreferenceTexts texts = PreferencesStore().Read();
    EXPECT_EQ(texts.at("Volume"), "1") << "the user's choice, though it is the first value";
    EXPECT_EQ(texts.at("LineThickness"), "7");
    EXPECT_EQ(texts.at("DisplayName"), "Zoë");
    EXPECT_EQ(texts.at("UserScripts/script00/name"), "Publish");
    EXPECT_EQ(texts.at("AutoSave"), "1");
}

/// A network drive can fail for a moment.
TEST_F(PreferencesStoreTest, AFileThatCouldNotBeReadIsNotReplaced)
{
    home.Put("settings", "DisplayName=Zoë\n");
    std::filesystem::create_directories(home / "config/quorvane");
    std::filesystem::create_symlink("/proc/self/mem", file); // can be opened, but not read from its beginning
    PreferencesStore store;
    store.Read();
    std::filesystem::remove(file);
    std::filesystem::create_symlink(home / "settings", file);
    EXPECT_FALSE(store.Write({{"Volume", "0"}}));
    EXPECT_EQ(home.Slurp(home / "settings"), "DisplayName=Zoë\n");
}

TEST_F(PreferencesStoreTest, AFailedWriteIsToldAndKeepsTheFile)
{
    PreferencesStore store;
    bool isTold = false;
    store.writeFailed = [&] { isTold = true; };
    store.Read();
    ASSERT_TRUE(store.Write({{"Volume", "0.5"}}));
    EXPECT_FALSE(GuiQueue::RunNext());
    std::filesystem::remove(file);
    std::filesystem::create_directory(file);
    EXPECT_FALSE(store.Write({{"Volume", "0"}}));
    EXPECT_TRUE(GuiQueue::RunNext() && isTold);
}

/// What the toolkit logs, it shows in a box of its own.
TEST_F(PreferencesStoreTest, ALineWithoutAValueIsPassedOverQuietly)
{
    auto* const log = new wxLogBuffer;
    delete wxLog::SetActiveTarget(log);
    home.Put("damaged", "nonsense\nVolume=0.5\n");
    EXPECT_EQ(PreferencesStore(home / "damaged").Read().at("Volume"), "0.5");
    EXPECT_EQ(log->GetBuffer().utf8_string(), "");
}
