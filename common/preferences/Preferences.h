#pragma once

#include "common/foundations/Guarded.h"
#include "common/foundations/ProxySettings.h"
#include "common/preferences/ApplicationPreferences.h"
#include "common/preferences/Credentials.h"
#include "common/preferences/IPreferencesStore.h"
#include "common/preferences/PasswordCipher.h"
#include "common/preferences/PreferenceTable.h"
#include "common/scripts/UserScript.h"

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

class FileTransferAccount;
/// All settings of the user: the record, the lists beside it, and their file. One object for the whole
/// program.
///
/// `Preferences::GetInstance()->LineColour` reads a field from any thread: the record is locked to the end of
/// the expression, so copy texts out. Whoever starts work on another thread hands it a copy of what it needs.
///
/// A setting changes by `Set(&ApplicationPreferences::BaseGamma, gamma)`. Several that belong together, and
/// from which nothing follows, may also be written like fields; then call Save.
class Preferences
{
public:
    Preferences();
    ~Preferences(); ///< writes what is still waiting
    static Preferences& GetInstance();

    Guarded<ApplicationPreferences>::Handle operator->() { return record.operator->(); }
    ApplicationPreferences Copy() const { return record.Copy(); }

    /// Any thread: stores the value, saves, and tells `changed`. Nothing happens when it is the value
    /// already.
    template <class Value>
    void Set(Value ApplicationPreferences::*setting, const std::type_identity_t<Value>& value)
    {
        if (auto settings = record.Lock(); std::exchange((*settings).*setting, value) == value)
            return;
        TellChange(WhatFollows(setting));
    }
    /// Has the windows follow. Called on the GUI thread, without a lock.
    std::function<void(Affects)> changed = [](Affects) {};

    std::vector<UserScript> userScripts;                        ///< in the order of the menus; GUI thread
    std::vector<std::shared_ptr<FileTransferAccount>> accounts; ///< in the user's order; GUI thread

    PasswordCipher cipher;
    Credentials credentials;

    // -- The file ------------------------------------------------------------------------------------------

    /// At start-up, on the GUI thread. The store is used until this object ends. Values that are damaged or
    /// out of range count as absent.
    void Load(IPreferencesStore& store);

    /// Any thread: writes all settings, on a thread of its own: at once, but at most four times a second, so
    /// sliders may call it at every step.
    void Save();
    void Flush(); ///< returns when everything is written; at shut-down

    // -- Rules over the record. Any thread: each call locks it by itself, and what was true when one returned
    // may have changed by the next.

    /// The counts that somebody else has chosen hold for this run, and the file keeps the user's own. GUI
    /// thread.
    void SetGhostFrames(int before, int after, bool isOwnChoice);

    int FindMaskPreset(const std::string& name); ///< its position, or -1
    void RemoveMaskPreset(const std::string& name);
    static bool IsDefaultMaskPreset(const std::string& name);

    /// Where the session with that key is saved by itself now; makes the day's folder. A new name at every
    /// call when every copy is to be kept, else one of the session's own copies or a new one, which joins
    /// them.
    std::string GetAutoSavePath(const std::string& sessionKey, Guarded<std::set<std::string>>& ownCopies);
    /// An automatic copy, where it was written. It never becomes the session's own file, where colleagues
    /// look for the session.
    static bool IsAutoSavePath(const std::string& path);

    /// Puts the folder, or the file's folder, first among the hundred that are searched for missing media.
    void RememberMediaFolder(const std::string& path, bool isFolder);

    /// For requests that go through the user's proxy; no host when none is in use.
    ProxySettings GetProxySettings();
    /// The user's proxy, in use or not: for the trackers, which have a switch of their own.
    ProxySettings GetLocalProxy();

private:
    class Writer;

    void TellChange(Affects affected);
    void UpdateTexts(); ///< `stored`, from the record and the lists

    Guarded<ApplicationPreferences> record;
    PreferenceTexts stored; ///< the file's texts, with those that the program does not know; GUI thread
    struct BorrowedGhostFrames {
        std::pair<int, int> own, borrowed;
    };
    std::optional<BorrowedGhostFrames> ghostFrames;
    std::atomic<int> autoSaveCounter = 0;
    std::unique_ptr<Writer> writer;
};
