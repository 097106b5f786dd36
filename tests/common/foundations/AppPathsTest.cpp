/*
 * Checks the helpers that name the client, choose the folders of the user and the system, and
 * manage the temporary folder of a run. The tests steer these helpers through environment
 * variables and then look at the file system for the result. Both the environment and the
 * temporary folder belong to the whole process, so a test that has had the folder made deletes it
 * again, and the next call then chooses a place afresh.
 */
#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "tests/support/TestFolder.h"

#include <fcntl.h>
#include <filesystem>
#include <gmock/gmock.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

TEST(AppPaths, TheClientHasARandomId)
{
    // The third group starts with 4 and the fourth with 8, 9, a or b, as in a random UUID. The
    // pattern leaves the length of the groups open, so the size check below is needed too.
    EXPECT_THAT(GetClientId(),
                testing::MatchesRegex("[1-9a-f][0-9a-f]+-[0-9a-f]+-4[0-9a-f]+-[89ab][0-9a-f]+-[0-9a-f]+"));
    EXPECT_EQ(GetClientId().size(), 36u);
    EXPECT_EQ(GetClientId(), GetClientId());
}

TEST(AppPaths, TheTemporaryFolderIsPrivateAndGoes)
{
    const TestFolder outside;
    const std::string kept = outside.Put("kept", "x");
    const std::string folder = GetTempDirectory();
    EXPECT_EQ(GetTempDirectory(), folder);
    EXPECT_THAT(GetFileNameFromPath(folder),
                testing::StartsWith("Quorvane-" + std::to_string(getpid()) + "-"));
    struct stat status {
    };
    ASSERT_EQ(stat(folder.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0700u);
    const int other = open(folder.c_str(), O_RDONLY);
    // A lock belongs to one opening of the folder, so even this process is refused when it opens
    // the folder a second time. The refusal shows that the lock is held, and LOCK_NB keeps the
    // call from waiting for it.
    EXPECT_NE(flock(other, LOCK_EX | LOCK_NB), 0) << "the system would remove what is in it after some weeks";
    close(other);
    // Deleting must remove the link itself. If it followed the link, the file kept outside would
    // go as well.
    std::filesystem::create_directory_symlink(outside.GetPath(), folder + "/link");
    DeleteTempDirectory();
    EXPECT_FALSE(FileExists(folder));
    EXPECT_TRUE(FileExists(kept));
}

TEST(AppPaths, TheTemporaryFolderIsWhereFilmsHaveRoom)
{
    const TestFolder chosen;
    // An empty setting and a folder that is missing both lead to /var/tmp.
    for (const auto& [setting, place] : {std::pair<std::string, std::string>("", "/var/tmp"),
                                         {chosen.GetPath(), chosen.GetPath()},
                                         {chosen / "missing", "/var/tmp"}}) {
        setenv("TMPDIR", setting.c_str(), 1);
        EXPECT_EQ(GetParentDirectory(GetTempDirectory()), place);
        DeleteTempDirectory();
    }
    unsetenv("TMPDIR");
}

/// The number in the name may be that of a process in a container, or of another one since the computer was
/// started.
TEST(AppPaths, TemporaryFoldersOfRunsThatHaveEndedAreRemoved)
{
    const TestFolder home;
    // The lock decides, not the number: process 1 exists, but its folder is unlocked and goes,
    // while the locked one stays. The third has the same beginning but another kind of ending, and
    // stays although nobody locks it.
    const std::string ended = "Quorvane-1-abcdef/a.png", running = "Quorvane-999999999-abcdef/a.png",
                      foreign = "Quorvane-1-notes.d/a.png";
    for (const std::string& path : {ended, running, foreign})
        home.Put(path, "a picture");
    const int other = open(GetParentDirectory(home / running).c_str(), O_RDONLY);
    ASSERT_EQ(flock(other, LOCK_SH), 0);
    setenv("TMPDIR", home.GetPath().c_str(), 1);
    // Made before the cleaning, so that the cleaning also meets the folder of this run.
    const std::string own = GetTempDirectory();
    DeleteAbandonedTempDirectories();
    EXPECT_FALSE(FileExists(GetParentDirectory(home / ended)));
    EXPECT_TRUE(FileExists(home / running) && FileExists(home / foreign) && FileExists(own));
    close(other);
    DeleteTempDirectory();
    unsetenv("TMPDIR");
}

TEST(AppPaths, FoldersOfTheUser)
{
    const TestFolder home;
    for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CONFIG_DIRS"})
        unsetenv(name);
    setenv("HOME", home.GetPath().c_str(), 1);
    EXPECT_EQ(GetUserDataFolder(), home / ".local/share/quorvane");
    EXPECT_EQ(GetUserConfigFolder(), home / ".config/quorvane");
    struct stat status {
    };
    ASSERT_EQ(stat(GetUserConfigFolder().c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0700u);
    EXPECT_EQ(GetSystemConfigFolder(), "/etc/xdg/quorvane");
    setenv("XDG_CONFIG_DIRS", "/opt/xdg:/etc/xdg", 1);
    EXPECT_EQ(GetSystemConfigFolder(), "/opt/xdg/quorvane");
    home.Put("site/quorvane/settings", "x");
    // The first entry that has the folder wins. Above, where no entry under /opt/xdg was made, the
    // first entry of the list was the answer.
    setenv("XDG_CONFIG_DIRS", (home / "desktop:" + home / "site:/etc/xdg").c_str(), 1);
    EXPECT_EQ(GetSystemConfigFolder(), home / "site/quorvane") << "the desktop's own folder has none";
    setenv("XDG_DATA_HOME", "relative", 1); // counts as not set
    EXPECT_EQ(GetUserDataFolder(), home / ".local/share/quorvane");

    EXPECT_EQ(GetDesktopDirectory(), home.GetPath());
    MakeDirectories(home / "Desktop");
    EXPECT_EQ(GetDesktopDirectory(), home / "Desktop");
    MakeDirectories(home / "Schreibtisch");
    // The entry in this file goes before the existing Desktop folder, and $HOME in it is replaced.
    home.Put(".config/user-dirs.dirs", "# Ordner\nXDG_DESKTOP_DIR=\"$HOME/Schreibtisch\"\n");
    EXPECT_EQ(GetDesktopDirectory(), home / "Schreibtisch");
}

TEST(AppPaths, CertificatesComeFromTheSettingOrFromAFileThatIsThere)
{
    EXPECT_EQ(GetCaCertificatePath("/studio/ca.pem"), "/studio/ca.pem");
    EXPECT_TRUE(IsReadable(GetCaCertificatePath()));
    EXPECT_THAT(GetResourceFolder(), testing::EndsWith("/"));
}
