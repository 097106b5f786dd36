#pragma once

#include <map>
#include <string>
#include <strings.h>

/// Keys count as equal without regard to case, since people type some of them by hand.
struct PreferenceKeyOrder {
    bool operator()(const std::string& a, const std::string& b) const
    {
        return strcasecmp(a.c_str(), b.c_str()) < 0;
    }
};

/// The settings as they are stored. A key may stand in groups: "UserScripts/script00/name".
using PreferenceTexts = std::map<std::string, std::string, PreferenceKeyOrder>;

/// The settings file, whatever its format.
class IPreferencesStore
{
public:
    virtual ~IPreferencesStore() = default;

    /// Empty when what was there before is gone.
    virtual PreferenceTexts Read() = 0;
    /// Afterwards the file holds these texts and no others; when false, still the old ones. Any thread, one
    /// at a time.
    virtual bool Write(const PreferenceTexts& texts) = 0;
};
