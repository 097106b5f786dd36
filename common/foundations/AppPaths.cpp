/*
 * Finds or makes the folders that the program reads and writes, from environment variables first
 * and fixed places after them. The client id and the folders of the executable and the resources
 * are worked out once and kept; the home, desktop, data and configuration folders are looked up
 * anew at each call. The temporary folder is shared state behind a mutex: GetTempDirectory makes
 * and locks it, DeleteTempDirectory removes it, and DeleteAbandonedTempDirectories uses the locks
 * to tell folders in use from those left behind.
 */
#include "common/foundations/AppPaths.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"

#include <algorithm>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <mutex>
#include <pwd.h>
#include <regex>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace
{

struct TempDirectory {
    std::mutex mutex;
    std::string path;
    int lock = -1; ///< neither the system nor another start of the program removes a locked folder
};

// Never destroyed, so that the mutex still works while static objects go away at the end of the
// process.
TempDirectory& GetTemp()
{
    static TempDirectory& temp = *new TempDirectory;
    return temp;
}

std::string ReadEnvironment(const char* name)
{
    const char* value = std::getenv(name);
    return value ? value : "";
}

/// A base folder of the desktop: what the variable names, when that is a full path, else the usual one.
std::string GetBaseFolder(const char* variable, const std::string& usual)
{
    const std::string folder = ReadEnvironment(variable);
    return folder.starts_with('/') ? folder : usual;
}

std::string MakePrivateFolder(const std::string& base)
{
    MakeDirectories(base);
    std::string folder = JoinPath(base, "quorvane");
    // The mode counts only for a new folder. One that exists makes the call fail and keeps the
    // mode it has.
    mkdir(folder.c_str(), 0700);
    return folder;
}

std::string GetConfigBase()
{
    return GetBaseFolder("XDG_CONFIG_HOME", JoinPath(GetHomeDirectory(), ".config"));
}

/// The desktop folder as the desktop's own settings name it; empty when they do not.
std::string ReadDesktopSetting(const std::string& home)
{
    const std::string settings = ReadWholeFile(JoinPath(GetConfigBase(), "user-dirs.dirs")).value_or("");
    for (const std::string& line : SplitString(settings, '\n')) {
        constexpr std::string_view key = "XDG_DESKTOP_DIR=\"";
        const std::string text = TrimWhiteSpace(line);
        // The size is compared because the key ends with a quotation mark itself: a line of just
        // those 17 characters passes the first two tests, and the length below would wrap around
        // at 17 - 17 - 1.
        if (!text.starts_with(key) || !text.ends_with('"') || text.size() <= key.size())
            continue;
        std::string folder = text.substr(key.size(), text.size() - key.size() - 1);
        // With the home folder "/home/ann", "$HOME/Desktop" becomes "/home/ann/Desktop".
        if (folder.starts_with("$HOME"))
            folder.replace(0, 5, home);
        return folder;
    }
    return "";
}

std::string FindResourceFolder()
{
    const std::string program = GetExecutableDirectory();
    const std::string developed = program + "/../../../Resources/";
    if (FileExists(developed + "test_video_1.mov"))
        return std::filesystem::path(developed).lexically_normal().string();
    // For a program in "/opt/bin" these are "/opt/bin/share/quorvane/" and then
    // "/opt/share/quorvane/". Normalizing takes out the ".." and keeps the "/" at the end, to
    // which callers add file names directly.
    for (const char* installed : {"/share/quorvane/", "/../share/quorvane/"})
        if (IsReadableDirectory(program + installed))
            return std::filesystem::path(program + installed).lexically_normal().string();
    return program + "/";
}

} // namespace

const std::string& GetClientId()
{
    static const std::string id = [] {
        std::string text;
        for (int length : {8, 4, 4, 4, 12}) {
            text += text.empty() ? "" : "-";
            for (int i = 0; i < length; ++i)
                text += "0123456789abcdef"[RandomNumber(16)];
        }
        // With groups of 8, 4 and 4 characters and their dashes, the third group starts at 8 + 1 +
        // 4 + 1 = 14 and the fourth at 14 + 4 + 1 = 19.
        text[14] = '4';                     // the kind: made of random numbers
        text[19] = "89ab"[RandomNumber(4)]; // the layout
        if (text[0] == '0')
            text[0] = static_cast<char>('1' + RandomNumber(8));
        return text;
    }();
    return id;
}

// Tries each base in turn until a folder is made, locked and still there. When none works the
// result is empty and nothing is stored, so the next call tries again.
std::string GetTempDirectory()
{
    TempDirectory& temp = GetTemp();
    const std::lock_guard lock(temp.mutex);
    if (!temp.path.empty())
        return temp.path;
    const std::string chosen = ReadEnvironment("TMPDIR");
    for (const char* base : {chosen.c_str(), "/var/tmp", "/tmp"}) { // the last one often lies in memory
        // mkdtemp overwrites the six X in place, hence a string that can be changed, and makes the
        // folder with access for this user only.
        std::string path = JoinPath(base, FormatText("Quorvane-%d-XXXXXX", getpid()));
        if (!mkdtemp(path.data()))
            continue;
        temp.lock = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        // A shared lock is enough to make the exclusive one fail that
        // DeleteAbandonedTempDirectories asks for. It lasts as long as the descriptor is open, so
        // a crash releases it too.
        flock(temp.lock, LOCK_SH);
        if (FileExists(path)) // until now another start could take it for an abandoned one
            return temp.path = path;
        close(std::exchange(temp.lock, -1));
    }
    return "";
}

void DeleteAbandonedTempDirectories()
{
    static const std::regex pattern("Quorvane-[0-9]+-[0-9A-Za-z]{6}");
    std::error_code error;
    // Only the folder that holds this run's own one is searched. Asking for it first also makes
    // sure that it exists and is locked.
    for (const std::string& path : ListDirectory(GetParentDirectory(GetTempDirectory()))) {
        if (!std::regex_match(GetFileNameFromPath(path), pattern))
            continue;
        // A link is not opened. The descriptor is then -1, fstat fails, and the entry stays. This
        // run's own folder stays as well: flock belongs to each opening of a folder, so the lock
        // taken in GetTempDirectory refuses this second one.
        const int folder = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
        struct stat status {
        };
        // Whose program runs holds a lock. Its number tells less: containers have numbers of their own, and
        // after a start of the computer another program may have it.
        if (fstat(folder, &status) == 0 && status.st_uid == getuid() && flock(folder, LOCK_EX | LOCK_NB) == 0)
            std::filesystem::remove_all(path, error);
        close(folder);
    }
}

void DeleteTempDirectory()
{
    TempDirectory& temp = GetTemp();
    const std::lock_guard lock(temp.mutex);
    std::error_code error;
    // Removed while the lock is still held, so that no other start works on the same folder
    // meanwhile. With the path cleared, a later GetTempDirectory would make a new one.
    if (!temp.path.empty())
        std::filesystem::remove_all(temp.path, error);
    temp.path.clear();
    if (temp.lock >= 0)
        close(std::exchange(temp.lock, -1));
}

std::string GetHomeDirectory()
{
    std::string home = ReadEnvironment("HOME");
    if (home.empty()) {
        passwd entry, *found = nullptr;
        // The entry found points into this buffer, which has to live until the folder's name has
        // been copied.
        std::string buffer(16384, '\0');
        getpwuid_r(getuid(), &entry, buffer.data(), buffer.size(), &found);
        home = found ? found->pw_dir : "/";
    }
    // A lone "/" stays, since it is the root folder and not a trailing separator.
    while (home.size() > 1 && home.ends_with('/'))
        home.pop_back();
    return home;
}

std::string GetExecutableDirectory()
{
    // The link leads to the running program itself, whatever the working directory or the name it
    // was started by.
    static const std::string directory = GetParentDirectory(GetRealPath("/proc/self/exe"));
    return directory;
}

std::string GetResourceFolder()
{
    static const std::string folder = FindResourceFolder();
    return folder;
}

std::string GetDesktopDirectory()
{
    const std::string home = GetHomeDirectory();
    // A setting that is missing comes back empty and fails the test for a full path, so "Desktop"
    // in the home folder is next.
    for (std::string folder : {ReadDesktopSetting(home), JoinPath(home, "Desktop")}) {
        while (folder.size() > 1 && folder.ends_with('/'))
            folder.pop_back();
        if (folder.starts_with('/') && IsReadableDirectory(folder))
            return folder;
    }
    return home;
}

std::string GetUserDataFolder()
{
    return MakePrivateFolder(GetBaseFolder("XDG_DATA_HOME", JoinPath(GetHomeDirectory(), ".local/share")));
}

std::string GetUserConfigFolder()
{
    return MakePrivateFolder(GetConfigBase());
}

std::string GetSystemConfigFolder()
{
    // The first of the list counts most, but desktops put folders of their own in front of the
    // administrator's.
    const std::vector<std::string> bases = SplitString(GetBaseFolder("XDG_CONFIG_DIRS", "/etc/xdg"), ':');
    // Takes the first base that really has settings. For "/etc/xdg/desk:/etc/xdg" with a file only
    // in the second, the result is "/etc/xdg/quorvane"; with none at all it is the folder in the
    // first.
    const auto found = std::ranges::find_if(
        bases, [](const std::string& base) { return FileExists(JoinPath(base, "quorvane/settings")); });
    return JoinPath(found == bases.end() ? bases.front() : *found, "quorvane");
}

std::string GetCaCertificatePath(const std::string& setting)
{
    if (!setting.empty())
        return setting;
    for (const std::string& path :
         {GetResourceFolder() + "cacert.pem", JoinPath(GetExecutableDirectory(), "cacert.pem"),
          std::string("/etc/ssl/certs/ca-certificates.crt"), std::string("/etc/pki/tls/certs/ca-bundle.crt")})
        if (IsReadable(path))
            return path;
    // Returned without a look whether it is there, so the result is never empty.
    return "/etc/ssl/cert.pem";
}
