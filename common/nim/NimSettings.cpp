#include "common/nim/NimSettings.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/foundations/URL.h"

#include <string_view>
#include <vector>

static constexpr std::string_view urlKey = "NIM_URL=", userKey = "NIM_User=";

static std::string GetPath(std::string_view name)
{
    return JoinPath(JoinPath(GetHomeDirectory(), ".nim"), name);
}

static std::vector<std::string> ReadLines()
{
    return SplitStringOnAny(ReadWholeFile(GetPath("prefs.nim")).value_or(""), "\r\n");
}

/// NIM's other programs need the whole address of the service, and this one only that of its server.
static std::string MakeUrlLine(const NimSettings& settings)
{
    for (const std::string& line : ReadLines()) {
        if (!line.starts_with(urlKey))
            continue;
        const std::string known = line.substr(urlKey.size());
        if (MakeNimServerUrl(known) == settings.url)
            return line;
        if (known.ends_with("/nimAPI.php?"))
            return std::string(urlKey) + settings.url + "nimAPI.php?";
    }
    return std::string(urlKey) + settings.url;
}

std::string MakeNimServerUrl(const std::string& typed)
{
    const std::string text = TrimWhiteSpace(typed);
    URL url;
    return url.Parse(text.find("://") == std::string::npos ? "http://" + text : text) ? url.GetServerAddress()
                                                                                      : "";
}

NimSettings ReadNimPreferences()
{
    NimSettings settings;
    settings.key = TrimWhiteSpace(ReadWholeFile(GetPath("nim.key")).value_or(""));
    for (const std::string& line : ReadLines()) {
        if (line.starts_with(urlKey))
            settings.url = MakeNimServerUrl(line.substr(urlKey.size()));
        else if (line.starts_with(userKey))
            settings.user = ToValidUtf8(line.substr(userKey.size()));
    }
    return settings;
}

void WriteNimPreferences(const NimSettings& settings)
{
    const NimSettings stored = ReadNimPreferences();
    if (stored == settings)
        return;
    bool isWritten = MakeDirectories(GetParentDirectory(GetPath("nim.key")));
    if (!settings.key.empty() && settings.key != stored.key)
        isWritten = WritePrivateFile(GetPath("nim.key"), settings.key) && isWritten;
    if (settings.url != stored.url || settings.user != stored.user) {
        std::string text = MakeUrlLine(settings) + "\n" + std::string(userKey) + settings.user + "\n";
        for (const std::string& line : ReadLines())
            if (!line.starts_with(urlKey) && !line.starts_with(userKey))
                text += line + "\n";
        isWritten = WriteWholeFile(GetPath("prefs.nim"), text) && isWritten;
    }
    if (!isWritten)
        LogLine("The settings of NIM could not be saved.");
}
