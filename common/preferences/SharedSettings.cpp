#include "common/preferences/SharedSettings.h"

#include "common/foundations/Text.h"

#include <algorithm>
#include <iterator>
#include <set>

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

} // namespace

bool SharedSettings::Write(IPreferencesStore& store, const PreferenceTexts& own)
{
    const PreferenceTexts file = store.Read();
    std::set<std::string> theirs;
    if (!file.empty()) // one that was deleted is written anew
        theirs = FindChangedSettings(seen, file);
    for (const std::string& name : FindChangedSettings(last, own))
        theirs.erase(name);
    if (!store.Write(Combine(own, file, theirs)))
        return false;
    seen = Combine(own, seen, theirs);
    last = own;
    return true;
}
