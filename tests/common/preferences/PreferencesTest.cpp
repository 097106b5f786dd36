#include "common/preferences/Preferences.h"

#include "MemoryStore.h"
#include "StoredKeys.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/transfer/FTPAccount.h"
#include "tests/support/GermanLocale.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <thread>

namespace
{

class PreferencesTest : public testing::Test
{
protected:
    TestHome home;
};

/// What the next start finds.
PreferenceTexts SaveAndRead(Preferences& preferences, MemoryStore& store)
{
    preferences.Save();
    preferences.Flush();
    return store.Read();
}

} // namespace

/// The second object has nothing of the first but its fields, so a key without a field is noticed.
TEST_F(PreferencesTest, EveryKeyIsReadAndWrittenInAnyLocale)
{
    const GermanLocale german(home);
    const PreferenceTexts all = GetAllKeysChanged();
    MemoryStore first(all), second;
    Preferences read;
    read.Load(first);
    Preferences written;
    written.Load(second);
    *written.operator->() = read.Copy();
    written.userScripts = read.userScripts;
    for (const SavedPasswordList::Entry& entry : read.credentials.passwords.GetEntries())
        written.credentials.passwords.AddStored(entry.server, entry.username, entry.encipheredPassword);

    const PreferenceTexts result = SaveAndRead(written, second);
    for (const auto& [key, text] : all)
        EXPECT_EQ(result.contains(key) ? result.at(key) : "(absent)", text) << key;
    for (const auto& [key, text] : result)
        EXPECT_TRUE(all.contains(key)) << key << " is written, but nobody has listed it";
    if (!german.IsThere())
        GTEST_SKIP() << "checked in the C locale only: no other can be made here";
}

/// On a worker too: the windows follow on the GUI thread, and may read all settings from any other meanwhile.
TEST_F(PreferencesTest, AChangedSettingIsSavedAndToldOnTheGuiThreadWithoutALock)
{
    GuiQueue::Start([] {});
    MemoryStore store;
    Preferences preferences;
    preferences.Load(store);
    std::vector<Affects> told;
    preferences.changed = [&](Affects affected) {
        EXPECT_TRUE(IsGuiThread());
        std::thread([&] { EXPECT_EQ(float(preferences->BaseGamma), 0.5f); }).join();
        told.push_back(affected);
    };
    std::thread([&] { preferences.Set(&ApplicationPreferences::BaseGamma, 0.5f); }).join();
    EXPECT_TRUE(GuiQueue::RunUntil([&] { return !told.empty(); }, std::chrono::seconds(10)));
    preferences.Set(&ApplicationPreferences::BaseGamma, 0.5f);
    preferences.Set(&ApplicationPreferences::SaveFormat, FrameFormat_Png);
    preferences.Set(&ApplicationPreferences::SaveDrawingScale, 0.5f);
    preferences.Set(&ApplicationPreferences::SaveDrawingsFolder, "/reviews");
    preferences.Set(&ApplicationPreferences::LineThickness, 7);
    EXPECT_EQ(told, (std::vector{Affects::Colours, Affects::SavedFrames, Affects::SavedFrames,
                                 Affects::ExportFolder, Affects::Nothing}));
    preferences.Flush();
    EXPECT_EQ(store.Read().at("LineThickness"), "7");
}

TEST_F(PreferencesTest, DamagedAndOutlandishValuesCountAsAbsent)
{
    MemoryStore store({{"AutoSaveInterval", "five"},
                       {"BaseGamma", "0,5"},
                       {"DisplayThumbnails", "yes"},
                       {"FramePlaybackFPS", "99999999999"},
                       {"LineColour", "-1"},
                       {"LocalProxyPort", "65536"},
                       {"MailPort", "0"},
                       {"NumSavedSearchDir", "2000000000"},
                       {"PreferredConnectionMethod", "3"},
                       {"StereoEyes", "1.5"},
                       {"Volume", "nan"},
                       {"AutoSaveFolder", ""},
                       {"DefaultDownloadFolder", ""},
                       {"usetls", "0"}});
    Preferences preferences;
    preferences.Load(store);
    const ApplicationPreferences loaded = preferences.Copy();
    const ApplicationPreferences fresh;
    EXPECT_EQ(loaded.AutoSaveInterval, 5);
    EXPECT_EQ(loaded.BaseGamma, 0);
    EXPECT_TRUE(loaded.DisplayThumbnails);
    EXPECT_EQ(loaded.FramePlaybackFPS, 24);
    EXPECT_EQ(loaded.LineColour, 4294967295u);
    EXPECT_EQ(loaded.LocalProxyPort, 0);
    EXPECT_EQ(loaded.MailPort, 465);
    EXPECT_TRUE(loaded.SavedSearchDir.empty());
    EXPECT_EQ(loaded.PreferredConnectionMethod, 0);
    EXPECT_EQ(loaded.StereoEyes, 0);
    EXPECT_EQ(loaded.Volume, 1);
    EXPECT_EQ(loaded.MaskPreset, fresh.MaskPreset);
    EXPECT_EQ(loaded.AutoSaveFolder, GetDesktopDirectory());
    EXPECT_EQ(loaded.DefaultDownloadFolder, GetDesktopDirectory() + "/QuorvaneDownloads");
    EXPECT_FALSE(loaded.UseTLS) << "keys that people type have any case";
}

TEST_F(PreferencesTest, OneLineNamesAFolderOfEachUser)
{
    MemoryStore store({{"SaveDrawingsFolder", "~/Reviews"}, {"DefaultDownloadFolder", "~/Media"}});
    Preferences preferences;
    preferences.Load(store);
    EXPECT_EQ(std::string(preferences->SaveDrawingsFolder), GetHomeDirectory() + "/Reviews");
    EXPECT_EQ(std::string(preferences->DefaultDownloadFolder), GetHomeDirectory() + "/Media");
}

TEST_F(PreferencesTest, FoldersAreStillFoundWhenTheHomeHasMoved)
{
    MemoryStore store;
    Preferences preferences;
    preferences.Load(store);
    preferences->SaveDrawingsFolder = GetHomeDirectory() + "/Reviews";
    preferences->OcioConfigPath = GetHomeDirectory() + "/show.ocio";
    preferences->DefaultDownloadFolder = "/media/films";
    SaveAndRead(preferences, store);
    setenv("HOME", "/new/home", 1);
    Preferences later;
    later.Load(store);
    EXPECT_EQ(std::string(later->SaveDrawingsFolder), "/new/home/Reviews");
    EXPECT_EQ(std::string(later->OcioConfigPath), "/new/home/show.ocio");
    EXPECT_EQ(std::string(later->DefaultDownloadFolder), "/media/films");
}

TEST_F(PreferencesTest, KeysOfOthersStayAndServiceAddressesAreNeverWritten)
{
    MemoryStore store({{"FromANewerVersion", "1"}, {"ServiceDomain", "example.org"}});
    Preferences preferences;
    preferences.Load(store);
    EXPECT_EQ(std::string(preferences->ServiceDomain), "example.org");
    preferences->ServiceDomain = "changed";
    const PreferenceTexts texts = SaveAndRead(preferences, store);
    EXPECT_EQ(texts.at("FromANewerVersion"), "1");
    EXPECT_EQ(texts.at("ServiceDomain"), "example.org");
    EXPECT_FALSE(texts.contains("ServiceWebUrl"));
}

TEST_F(PreferencesTest, ScriptsComeByNumberAndRemovedOnesAreGone)
{
    MemoryStore store({{"UserScripts/script100/name", "last"},
                       {"UserScripts/script11/name", "second"},
                       {"UserScripts/script02/name", "first"},
                       {"UserScripts/script02/triggerEvent", "3"},
                       {"UserScripts/script02/triggerEventEnabled", "1"},
                       {"UserScripts/script02/drawingsScope", "1"},
                       {"UserScripts/script02/periodicTime", "77"}});
    Preferences preferences;
    preferences.Load(store);
    ASSERT_EQ(preferences.userScripts.size(), 3u);
    EXPECT_EQ(preferences.userScripts[0].GetName(), "first");
    EXPECT_EQ(preferences.userScripts[0].GetDrawingsScope(), AllMediaFilesScope) << "locked by its event";
    EXPECT_EQ(preferences.userScripts[0].GetPeriodicTime(), 1);
    EXPECT_EQ(preferences.userScripts[1].GetName(), "second");
    EXPECT_EQ(preferences.userScripts[2].GetName(), "last");

    preferences.userScripts.erase(preferences.userScripts.begin());
    const PreferenceTexts texts = SaveAndRead(preferences, store);
    EXPECT_EQ(texts.at("UserScripts/script00/name"), "second");
    EXPECT_EQ(texts.at("UserScripts/script01/name"), "last");
    EXPECT_FALSE(texts.contains("UserScripts/script02/name"));
    EXPECT_FALSE(texts.contains("UserScripts/script100/name"));
}

TEST_F(PreferencesTest, AccountsComeBackWithoutTheirPasswordsAndDamagedOnesAreLeftOut)
{
    MemoryStore store;
    Preferences preferences;
    preferences.Load(store);
    const auto account = std::make_shared<FTPAccount>();
    account->name = "Lab";
    account->url = URL("ftp://anna:opensesame@lab/in/");
    preferences.accounts = {account};
    PreferenceTexts texts = SaveAndRead(preferences, store);
    for (const auto& [key, text] : texts) {
        EXPECT_EQ(text.find("opensesame"), std::string::npos) << key;
        EXPECT_EQ(text.find(Base64Encode("opensesame")), std::string::npos) << key;
    }
    texts["TransferAccount/TransferAccount01/AccountData"] = "22 serialization::archive 18 rubbish";
    MemoryStore next(texts);
    Preferences restarted;
    restarted.Load(next);
    ASSERT_EQ(restarted.accounts.size(), 1u);
    EXPECT_EQ(restarted.accounts[0]->name, "Lab");
    EXPECT_STREQ(restarted.accounts[0]->GetTypeName(), "FTP");
    EXPECT_EQ(restarted.accounts[0]->url.host, "lab");
}

TEST_F(PreferencesTest, SecretsAreUnreadableInTheFile)
{
    MemoryStore store({{"MailPassword", "typed by hand"}, {"ShotgunApiKey", "enciphered:damaged"}});
    Preferences preferences;
    preferences.Load(store);
    EXPECT_EQ(std::string(preferences->MailPassword), "typed by hand");
    EXPECT_EQ(std::string(preferences->ShotgunApiKey), "");
    preferences->ftrackApiKey = "secret key";
    const PreferenceTexts texts = SaveAndRead(preferences, store);
    EXPECT_TRUE(texts.at("MailPassword").starts_with("enciphered:"));
    EXPECT_TRUE(texts.at("ftrackApiKey").starts_with("enciphered:"));
    EXPECT_EQ(texts.at("ShotgunApiKey"), "enciphered:damaged") << "its key may come back";
    for (const auto& [key, text] : texts)
        for (const std::string secret : {"typed by hand", "secret key"}) {
            EXPECT_EQ(text.find(secret), std::string::npos) << key;
            EXPECT_EQ(text.find(Base64Encode(secret)), std::string::npos) << key;
        }

    Preferences restarted;
    restarted.Load(store);
    EXPECT_EQ(std::string(restarted->MailPassword), "typed by hand");
    EXPECT_EQ(std::string(restarted->ftrackApiKey), "secret key");
    restarted->ftrackApiKey = "";
    EXPECT_EQ(SaveAndRead(restarted, store).at("ftrackApiKey"), "");
}

TEST_F(PreferencesTest, ASecretThatCannotBeEncipheredIsNotWritten)
{
    MakeDirectories(JoinPath(GetUserConfigFolder(), "keychain.key")); // where the cipher's key belongs
    MemoryStore store;
    Preferences preferences;
    preferences.Load(store);
    preferences->ftrackApiKey = "secret key";
    EXPECT_EQ(SaveAndRead(preferences, store).at("ftrackApiKey"), "");
}

TEST_F(PreferencesTest, TheProxysPasswordIsThatOfItsUser)
{
    MemoryStore store({{"UseProxy", "1"}, {"LocalProxy", "cache"}, {"LocalProxyPort", "3128"}});
    Preferences preferences;
    preferences.Load(store);
    EXPECT_EQ(preferences.GetProxySettings(), (ProxySettings{"cache", 3128, "", ""}));
    preferences.credentials.passwords.Set("proxy", "old", "first");
    preferences.credentials.passwords.Set("proxy", "new", "second");
    preferences->ProxyUsername = "new";
    SaveAndRead(preferences, store);

    Preferences restarted;
    restarted.Load(store);
    EXPECT_EQ(restarted.GetProxySettings(), (ProxySettings{"cache", 3128, "new", "second"}));
    restarted->UseProxy = false;
    EXPECT_EQ(restarted.GetProxySettings(), ProxySettings());
}

/// The first of many saves is under way while the others come: they make one more.
TEST_F(PreferencesTest, ManySavesAreFewWritesAndTheLastCounts)
{
    MemoryStore store;
    Preferences preferences;
    preferences.Load(store);
    store.Hold();
    preferences.Save();
    store.WaitForWrites(1);
    for (int step = 0; step <= 100; ++step) {
        preferences->Volume = static_cast<float>(step) / 100;
        preferences.Save();
    }
    store.Release();
    preferences.Flush();
    EXPECT_EQ(store.writes, 2);
    EXPECT_EQ(store.texts.at("Volume"), "1");
}

TEST_F(PreferencesTest, AnyThreadSaves)
{
    GuiQueue::Start(nullptr);
    MemoryStore store;
    Preferences preferences;
    preferences.Load(store);
    std::atomic<bool> isDone = false;
    std::thread([&] {
        preferences.RememberMediaFolder("/media/film.mov", false);
        RunLater([&] { isDone = true; });
    }).join();
    EXPECT_TRUE(GuiQueue::RunUntil([&] { return isDone.load(); }, std::chrono::seconds(60)));
    preferences.Flush();
    EXPECT_EQ(store.texts.at("SavedSearchDir_0"), "/media");
}

/// Each image sequence of a day's shots lies in a folder of its own, and is looked for there the next day.
TEST_F(PreferencesTest, MediaFoldersOfSomeDaysAreKept)
{
    Preferences preferences;
    const auto locateDay = [&](const std::string& day, int shots) {
        for (int shot = 0; shot < shots; ++shot)
            preferences.RememberMediaFolder(day + "/" + std::to_string(shot) + "/1001.exr", false);
        preferences.RememberMediaFolder("/plates/plate.mov", false);
    };
    locateDay("/monday", 60);
    locateDay("/tuesday", 45);
    const std::vector<std::string> folders = preferences->SavedSearchDir;
    ASSERT_EQ(folders.size(), 100u);
    EXPECT_EQ(folders.front(), "/plates") << "used again";
    EXPECT_EQ(std::ranges::count(folders, "/plates"), 1);
    EXPECT_EQ(std::ranges::count(folders, "/tuesday/0"), 1);
    EXPECT_EQ(folders.back(), "/monday/6");
}

TEST_F(PreferencesTest, AutoSavePaths)
{
    Preferences preferences;
    Guarded<std::set<std::string>> copies;
    preferences->AutoSaveFolder = home / "saves";
    const std::string path = preferences.GetAutoSavePath("../a/b", copies);
    EXPECT_TRUE(path.ends_with("/autoSave____a_b.qvj")) << path;
    EXPECT_TRUE(std::filesystem::is_directory(std::filesystem::path(path).parent_path()));
    EXPECT_EQ(preferences.GetAutoSavePath("../a/b", copies), path);
    EXPECT_TRUE(Preferences::IsAutoSavePath(path));
    EXPECT_FALSE(Preferences::IsAutoSavePath("/project/autoSave_review.qvj")) << "the user has named it so";

    const std::string foreign = GetParentDirectory(path) + "/autoSave_review.qvj";
    std::ofstream(foreign) << "what a crash has left, or a colleague's";
    const std::string own = preferences.GetAutoSavePath("review", copies);
    EXPECT_NE(own, foreign);
    EXPECT_EQ(preferences.GetAutoSavePath("review", copies), own);

    home.Put("disk", "in place of a folder, as while a drive is away");
    preferences->AutoSaveFolder = home / "disk";
    const std::string away = preferences.GetAutoSavePath("review", copies);
    std::filesystem::remove(home / "disk");
    std::filesystem::create_directories(GetParentDirectory(away));
    std::ofstream(away) << "what has been there all the time";
    EXPECT_NE(preferences.GetAutoSavePath("review", copies), away);
    preferences->AutoSaveFolder = home / "saves";

    preferences->AutoSaveType = AutoSaveCopies_All;
    const std::string first = preferences.GetAutoSavePath("key", copies);
    EXPECT_NE(preferences.GetAutoSavePath("key", copies), first);
    std::ofstream(first) << "a copy to keep";
    Preferences restarted;
    *restarted.operator->() = preferences.Copy();
    EXPECT_NE(restarted.GetAutoSavePath("key", copies), first);
}
