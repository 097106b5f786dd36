#include "common/preferences/Preferences.h"

#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/preferences/IPreferencesStore.h"
#include "common/preferences/SharedSettings.h"
#include "common/transfer/AccountArchive.h"

#include <algorithm>
#include <cerrno>
#include <condition_variable>
#include <ctime>
#include <tuple>

#include <fcntl.h>
#include <fnmatch.h>
#include <unistd.h>

// -- Writing the file ---------------------------------------------------------------------------------------

/// Writes the latest texts on a thread of its own, so that a slow disk never holds the GUI thread, and at
/// most four times a second.
class Preferences::Writer
{
public:
    Writer(IPreferencesStore& store, SharedSettings shared) : store(store), shared(std::move(shared)) {}
    ~Writer() { Flush(); }

    void Put(PreferenceTexts texts)
    {
        const std::lock_guard lock(mutex);
        waiting = std::move(texts);
        if (!scheduled)
            queue.Add([this] { WriteWhenDue(); });
        scheduled = true;
    }

    /// From now on nothing is put off any more.
    void Flush()
    {
        {
            const std::lock_guard lock(mutex);
            flushed = true;
            changed.notify_all();
        }
        WriteWaiting();
    }

private:
    using Clock = std::chrono::steady_clock;

    void WriteWhenDue()
    {
        {
            std::unique_lock lock(mutex);
            changed.wait_until(lock, due, [this] { return flushed; });
            due = Clock::now() + std::chrono::milliseconds(250);
            scheduled = false;
        }
        WriteWaiting();
    }

    void WriteWaiting()
    {
        const std::lock_guard order(writing);
        std::optional<PreferenceTexts> texts;
        {
            const std::lock_guard lock(mutex);
            texts.swap(waiting);
        }
        if (texts && !shared.Write(store, *texts))
            LogLine("The settings could not be saved.");
    }

    IPreferencesStore& store;
    SharedSettings shared;
    std::mutex writing; ///< held while the file is written, so that an older text never follows a newer one
    std::mutex mutex;
    std::condition_variable changed;
    std::optional<PreferenceTexts> waiting;
    Clock::time_point due = Clock::now();
    bool scheduled = false;
    bool flushed = false;
    JobQueue queue{1}; // ends first
};

// -- Scripts and accounts -----------------------------------------------------------------------------------

namespace
{

constexpr char scriptGroup[] = "UserScripts/script";
constexpr char accountGroup[] = "TransferAccount/TransferAccount";

std::string GetGroupName(const char* group, size_t number)
{
    return FormatText("%s%02zu/", group, number);
}

/// The groups that begin so, ascending by their number: as texts "100" would stand before "11".
std::vector<std::string> ListGroups(const PreferenceTexts& texts, const std::string& begin)
{
    std::map<int, std::string> groups;
    for (const auto& [key, text] : texts) {
        const size_t end = key.find('/', begin.size());
        if (end != std::string::npos && strncasecmp(key.c_str(), begin.c_str(), begin.size()) == 0)
            groups.emplace(ParseInt(std::string_view(key).substr(begin.size())), key.substr(0, end + 1));
    }
    std::vector<std::string> names;
    for (const auto& [number, name] : groups)
        names.push_back(name);
    return names;
}

/// The texts of one script's group.
struct ScriptTexts {
    const PreferenceTexts& texts;
    const std::string group;

    std::string Text(const char* key) const
    {
        const auto found = texts.find(group + key);
        return found == texts.end() ? "" : found->second;
    }
    bool Flag(const char* key) const { return Text(key) == "1"; }
    int Number(const char* key, int least, int greatest, int absent) const
    {
        double value = 0;
        return ParseNumber(Text(key), value) && value >= least && value <= greatest ? static_cast<int>(value)
                                                                                    : absent;
    }
};

/// The trigger comes before the scopes: it may lock them.
UserScript ReadScript(const ScriptTexts& stored)
{
    UserScript script;
    script.SetName(stored.Text("name"));
    script.SetCommand(stored.Text("command"));
    script.SetTriggerEventEnabled(stored.Flag("triggerEventEnabled"));
    script.SetPeriodicTime(stored.Number("periodicTime", 1, 59, 1));
    script.SetBlocking(stored.Flag("blocking"));
    script.SetIncludePDF(stored.Flag("includepdf"));
    script.SetSubMenuName(stored.Text("subMenuName"));
    script.SetAddToIntegrationsMenu(stored.Flag("addToIntegrationsMenu"));
    script.SetTriggerEvent(static_cast<TriggerEvent>(stored.Number("triggerEvent", 0, 5, GoingOnlineEvent)));
    script.SetDrawingsScope(static_cast<MediaScope>(stored.Number("drawingsScope", 0, 2, 0)));
    script.SetSaveFramesScope(static_cast<MediaScope>(stored.Number("saveFramesScope", 0, 2, 0)));
    return script;
}

void WriteScript(const UserScript& script, const std::string& group, PreferenceTexts& texts)
{
    texts[group + "name"] = script.GetName();
    texts[group + "command"] = script.GetCommand();
    texts[group + "subMenuName"] = script.GetSubMenuName();
    texts[group + "triggerEventEnabled"] = script.IsTriggerEventEnabled() ? "1" : "0";
    texts[group + "blocking"] = script.IsBlocking() ? "1" : "0";
    texts[group + "includepdf"] = script.IncludesPDF() ? "1" : "0";
    texts[group + "addToIntegrationsMenu"] = script.IsInIntegrationsMenu() ? "1" : "0";
    texts[group + "periodicTime"] = std::to_string(script.GetPeriodicTime());
    texts[group + "triggerEvent"] = std::to_string(script.GetTriggerEvent());
    texts[group + "drawingsScope"] = std::to_string(script.GetDrawingsScope());
    texts[group + "saveFramesScope"] = std::to_string(script.GetSaveFramesScope());
}

std::vector<std::shared_ptr<FileTransferAccount>> ReadAccounts(const PreferenceTexts& texts)
{
    std::vector<std::shared_ptr<FileTransferAccount>> accounts;
    for (const std::string& group : ListGroups(texts, accountGroup)) {
        const auto archive = texts.find(group + "AccountData");
        if (archive == texts.end())
            continue;
        try {
            accounts.push_back(ReadAccount(archive->second));
        } catch (...) {
            LogException("Transfer account " + group);
        }
    }
    return accounts;
}

// -- Passwords

void ReadPasswords(const PreferenceTexts& texts, SavedPasswordList& passwords)
{
    passwords.Clear();
    const std::vector<std::string> servers = ReadTextList(texts, "KeyChainEntryCount", "KeyChainServer_");
    const std::vector<std::string> users = ReadTextList(texts, "KeyChainEntryCount", "KeyChainUsername_");
    const std::vector<std::string> secrets = ReadTextList(texts, "KeyChainEntryCount", "KeyChainPassword_");
    for (size_t i = 0; i < servers.size(); ++i)
        passwords.AddStored(servers[i], users[i], secrets[i]);
}

void WritePasswords(const SavedPasswordList& passwords, PreferenceTexts& texts)
{
    std::vector<std::string> servers, users, secrets;
    for (const SavedPasswordList::Entry& entry : passwords.GetEntries()) {
        servers.push_back(entry.server);
        users.push_back(entry.username);
        secrets.push_back(entry.encipheredPassword);
    }
    WriteTextList(servers, "KeyChainEntryCount", "KeyChainServer_", texts);
    WriteTextList(users, "KeyChainEntryCount", "KeyChainUsername_", texts);
    WriteTextList(secrets, "KeyChainEntryCount", "KeyChainPassword_", texts);
}

const std::vector<std::string>& GetDefaultMaskPresets()
{
    static const std::vector<std::string> presets = ApplicationPreferences().MaskPreset;
    return presets;
}

// -- Automatic copies

/// The error: EEXIST when it is there already, also when somebody else makes it at this very moment.
int ReserveFile(const std::string& path)
{
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (file < 0)
        return errno;
    close(file);
    return 0;
}

/// Only the session's own copies are replaced. Any other may be all that a crash has left of somebody's
/// notes, or a colleague's, when the folder is shared.
std::string ChooseOwnCopy(const std::string& begin, Guarded<std::set<std::string>>& copies)
{
    const std::set<std::string> own = copies.Copy(); // not locked: the disk may be silent
    std::string path = begin + ".qvj";
    int error = 0;
    for (int number = 2; !own.contains(path) && (error = ReserveFile(path)) == EEXIST; ++number)
        path = begin + "_" + std::to_string(number) + ".qvj";
    if (error == 0) // else the write fails too, and the drive may come back with somebody's copy of that name
        copies->insert(path);
    return path;
}

} // namespace

// -- Preferences

Preferences::Preferences() : credentials(cipher, [this] { Save(); }) {}

Preferences::~Preferences() = default;

Preferences& Preferences::GetInstance()
{
    static Preferences& preferences = *new Preferences; // never destroyed: other threads may still read it
    return preferences;
}

void Preferences::Load(IPreferencesStore& store)
{
    stored = store.Read();
    ApplicationPreferences loaded;
    ReadPreferences(stored, cipher, loaded);
    if (loaded.WatermarkCustomConfig.empty())
        loaded.WatermarkCustomConfig =
            ReadWholeFile(JoinPath(GetResourceFolder(), "safeStreamCustomDefault.txt")).value_or("");
    std::string proxyUser = loaded.ProxyUsername;
    record.Set(std::move(loaded));

    userScripts.clear();
    for (const std::string& group : ListGroups(stored, scriptGroup))
        userScripts.push_back(ReadScript({stored, group}));
    accounts = ReadAccounts(stored);
    ReadPasswords(stored, credentials.passwords);
    std::string proxyPassword;
    if (!proxyUser.empty() && credentials.passwords.GetWithUser("proxy", proxyUser, proxyPassword))
        credentials.SetProxyCredentials(proxyUser, proxyPassword);
    const PreferenceTexts read = stored;
    UpdateTexts();
    writer = std::make_unique<Writer>(store, SharedSettings(read, stored));
}

void Preferences::UpdateTexts()
{
    ApplicationPreferences own = record.Copy();
    if (ghostFrames && ghostFrames->borrowed == std::pair(own.GhostPreFrame, own.GhostPostFrame))
        std::tie(own.GhostPreFrame, own.GhostPostFrame) = ghostFrames->own;
    WritePreferences(own, cipher, stored);
    WritePasswords(credentials.passwords, stored);
    ErasePreferences(stored, "UserScripts/");
    for (size_t i = 0; i < userScripts.size(); ++i)
        WriteScript(userScripts[i], GetGroupName(scriptGroup, i), stored);
    ErasePreferences(stored, "TransferAccount/");
    for (size_t i = 0; i < accounts.size(); ++i)
        stored[GetGroupName(accountGroup, i) + "AccountData"] = WriteAccount(accounts[i]);
}

void Preferences::TellChange(Affects affected)
{
    if (!IsGuiThread())
        return RunLater([this, affected] { TellChange(affected); });
    Save();
    changed(affected);
}

void Preferences::SetGhostFrames(int before, int after, bool isOwnChoice)
{
    auto settings = record.Lock();
    const std::pair shown(settings->GhostPreFrame, settings->GhostPostFrame);
    const std::pair own = ghostFrames && ghostFrames->borrowed == shown ? ghostFrames->own : shown;
    settings->GhostPreFrame = std::clamp(before, 0, mostGhostFrames);
    settings->GhostPostFrame = std::clamp(after, 0, mostGhostFrames);
    if (isOwnChoice)
        ghostFrames.reset();
    else
        ghostFrames = {own, {settings->GhostPreFrame, settings->GhostPostFrame}};
}

void Preferences::Save()
{
    if (!IsGuiThread())
        return RunLater([this] { Save(); });
    if (writer) {
        UpdateTexts();
        writer->Put(stored);
    }
}

void Preferences::Flush()
{
    if (writer)
        writer->Flush();
}

int Preferences::FindMaskPreset(const std::string& name)
{
    auto handle = record.Lock();
    std::vector<std::string>& presets = handle->MaskPreset;
    if (presets.empty())
        presets = GetDefaultMaskPresets();
    const auto found = std::ranges::find(presets, name);
    return found == presets.end() ? -1 : static_cast<int>(found - presets.begin());
}

void Preferences::RemoveMaskPreset(const std::string& name)
{
    auto handle = record.Lock();
    std::vector<std::string>& presets = handle->MaskPreset;
    if (const auto found = std::ranges::find(presets, name); found != presets.end())
        presets.erase(found);
}

bool Preferences::IsDefaultMaskPreset(const std::string& name)
{
    return std::ranges::count(GetDefaultMaskPresets(), name) > 0;
}

bool Preferences::IsAutoSavePath(const std::string& path)
{
    // Elsewhere it may be somebody's own file, which has kept the name that was proposed for it.
    return fnmatch("*/[0-9][0-9][0-9][0-9]-[0-9][0-9]-[0-9][0-9]/autoSave_*", path.c_str(), 0) == 0;
}

std::string Preferences::GetAutoSavePath(const std::string& sessionKey,
                                         Guarded<std::set<std::string>>& ownCopies)
{
    const ApplicationPreferences settings = record.Copy();
    const std::time_t now = std::time(nullptr);
    std::tm day{};
    localtime_r(&now, &day);
    const std::string folder =
        JoinPath(settings.AutoSaveFolder.empty() ? GetDesktopDirectory() : settings.AutoSaveFolder,
                 FormatText("%04d-%02d-%02d", day.tm_year + 1900, day.tm_mon + 1, day.tm_mday));
    MakeDirectories(folder);
    const std::string begin = JoinPath(folder, "autoSave_" + SanitizeFileName(sessionKey));
    if (settings.AutoSaveType == AutoSaveCopies_Latest)
        return ChooseOwnCopy(begin, ownCopies);
    std::string path;
    do // a copy of an earlier run is a copy to keep, too
        path = begin + "_" + std::to_string(++autoSaveCounter) + ".qvj";
    while (FileExists(path));
    return path;
}

void Preferences::RememberMediaFolder(const std::string& path, bool isFolder)
{
    constexpr size_t limit = 100; // some days' shots: each image sequence lies in a folder of its own
    const std::string folder = isFolder ? path : GetParentDirectory(path);
    if (folder.empty())
        return;
    {
        auto handle = record.Lock();
        std::vector<std::string>& folders = handle->SavedSearchDir;
        if (!folders.empty() && folders.front() == folder)
            return;
        std::erase(folders, folder);
        folders.insert(folders.begin(), folder);
        folders.resize(std::min(folders.size(), limit));
    }
    Save();
}

ProxySettings Preferences::GetProxySettings()
{
    const bool isInUse = record->UseProxy;
    return isInUse ? GetLocalProxy() : ProxySettings();
}

ProxySettings Preferences::GetLocalProxy()
{
    const ApplicationPreferences settings = record.Copy();
    if (settings.LocalProxy.empty())
        return {};
    const UserPassword login = credentials.GetProxyCredentials();
    return {settings.LocalProxy, settings.LocalProxyPort, login.user, login.password};
}
