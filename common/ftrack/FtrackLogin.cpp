#include "common/ftrack/FtrackLogin.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/preferences/Preferences.h"
#include "common/trackers/ReplyValues.h"
#include "common/trackers/TrackerRequests.h"

#include <utility>

FtrackLogin& FtrackLogin::GetInstance()
{
    static FtrackLogin login;
    return login;
}

bool FtrackLogin::IsEndedBy(const TrackerReply& answer)
{
    if (answer.status != 401)
        return false;
    if (std::exchange(loggedIn, false))
        onRefused();
    return true;
}

FtrackConnection GetSavedFtrackConnection()
{
    const ApplicationPreferences settings = Preferences::GetInstance().Copy();
    return {settings.ftrackUrl, settings.ftrackUsername, settings.ftrackApiKey};
}

void SaveFtrackConnection(const FtrackConnection& connection)
{
    Preferences& preferences = Preferences::GetInstance();
    preferences->ftrackUrl = connection.serverUrl;
    preferences->ftrackUsername = connection.userName;
    preferences->ftrackApiKey = connection.apiKey;
    preferences.Save();
}

std::vector<FtrackConnection> LoadFtrackConnectAccounts()
{
    const std::string data = GetParentDirectory(GetUserDataFolder());
    std::string path = JoinPath(data, "ftrack-connect/config.json");
    if (!FileExists(path)) // as on other systems, where a folder of the maker's stands above it
        path = JoinPath(data, "ftrack/ftrack-connect/config.json");
    const JSONValue file = ParseReply(IsReadable(path) ? ReadWholeFile(path).value_or("") : "");
    std::vector<FtrackConnection> accounts;
    for (const JSONValue& account : Member(file, "accounts").GetArray())
        accounts.push_back({MemberText(account, "server_url"), MemberText(account, "api_user"),
                            MemberText(account, "api_key")});
    return accounts;
}

void AdoptFtrackConnectAccount()
{
    const std::vector<FtrackConnection> accounts = LoadFtrackConnectAccounts();
    if (accounts.size() != 1)
        return;
    const auto fill = [](std::string& setting, const std::string& value) {
        if (setting.empty())
            setting = value;
    };
    Preferences& preferences = Preferences::GetInstance();
    fill(preferences->ftrackUrl, accounts[0].serverUrl);
    fill(preferences->ftrackUsername, accounts[0].userName);
    fill(preferences->ftrackApiKey, accounts[0].apiKey);
}
