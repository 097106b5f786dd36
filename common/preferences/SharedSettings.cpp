#include "common/preferences/SharedSettings.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/FolderTurn.h"
#include "common/foundations/Text.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <set>
#include <vector>

namespace
{

/// The key itself, or the name of the list that it is a part of.
std::string GetSettingName(const std::string& key)
{
    const std::string name = StringToLower(key);
    if (name.starts_with("keychain"))
        return "keychain";
    return name.substr(0, name.find('/'));
}

std::set<std::string> FindChangedSettings(const PreferenceTexts& before, const PreferenceTexts& after)
{
    std::set<std::string> names;
    const auto collect = [&](const PreferenceTexts& these, const PreferenceTexts& those) {
        for (const auto& [key, text] : these)
            if (const auto other = those.find(key); other == those.end() || other->second != text)
                names.insert(GetSettingName(key));
    };
    collect(before, after);
    collect(after, before);
    return names;
}

/// `texts`, with the named settings as `other` has them.
PreferenceTexts Combine(PreferenceTexts texts, const PreferenceTexts& other,
                        const std::set<std::string>& names)
{
    const auto isNamed = [&](const auto& entry) { return names.contains(GetSettingName(entry.first)); };
    std::erase_if(texts, isNamed);
    std::ranges::copy_if(other, std::inserter(texts, texts.end()), isNamed);
    return texts;
}

// -- Lists that two copies have changed ---------------------------------------------------------------------

/// The texts of a script, an account or a password, by what their keys have before and after the number.
using ListEntry = std::map<std::pair<std::string, std::string>, std::string>;

std::vector<ListEntry> ReadList(const PreferenceTexts& texts, const std::string& name)
{
    constexpr char digits[] = "0123456789";
    std::map<int, ListEntry> byNumber;
    for (const auto& [key, text] : texts) {
        const size_t begin = key.find_first_of(digits);
        if (begin == std::string::npos || GetSettingName(key) != name)
            continue;
        const size_t end = std::min(key.find_first_not_of(digits, begin), key.size());
        byNumber[ParseInt(key.substr(begin))][{key.substr(0, begin), key.substr(end)}] = text;
    }
    std::vector<ListEntry> entries;
    for (auto& [number, entry] : byNumber)
        entries.push_back(std::move(entry));
    return entries;
}

PreferenceTexts WriteList(const std::vector<ListEntry>& entries, const std::string& name)
{
    PreferenceTexts texts;
    const bool isKeyChain = name == "keychain";
    for (size_t number = 0; number < entries.size(); ++number)
        for (const auto& [key, text] : entries[number])
            texts[key.first + FormatText(isKeyChain ? "%zu" : "%02zu", number) + key.second] = text;
    if (isKeyChain)
        texts["KeyChainEntryCount"] = std::to_string(entries.size());
    return texts;
}

/// The file's list, with the entries removed and added that were so between `before` and `after`.
PreferenceTexts MergeList(const PreferenceTexts& file, const PreferenceTexts& before,
                          const PreferenceTexts& after, const std::string& name)
{
    const std::vector<ListEntry> old = ReadList(before, name), own = ReadList(after, name);
    const auto holds = [](const std::vector<ListEntry>& list, const ListEntry& entry) {
        return std::ranges::find(list, entry) != list.end();
    };
    std::vector<ListEntry> merged = ReadList(file, name);
    std::erase_if(merged, [&](const ListEntry& entry) { return holds(old, entry) && !holds(own, entry); });
    for (const ListEntry& entry : own)
        if (!holds(old, entry) && !holds(merged, entry))
            merged.push_back(entry);
    return WriteList(merged, name);
}

bool IsList(const std::string& name)
{
    return name == "keychain" || name == "userscripts" || name == "transferaccount";
}

} // namespace

bool SharedSettings::Write(IPreferencesStore& store, const PreferenceTexts& own)
{
    const FolderTurn turn(GetUserConfigFolder());
    const PreferenceTexts file = store.Read();
    std::set<std::string> theirs;
    if (!file.empty()) // one that was deleted is written anew
        theirs = FindChangedSettings(seen, file);
    PreferenceTexts texts = own;
    for (const std::string& name : FindChangedSettings(last, own))
        if (theirs.erase(name) > 0 && IsList(name))
            texts = Combine(texts, MergeList(file, last, own, name), {name});
    if (!store.Write(Combine(texts, file, theirs)))
        return false;
    seen = Combine(own, seen, theirs);
    last = own;
    return true;
}
