/*
 * Moves the settings between an ApplicationPreferences record and the texts of the settings file.
 * One table ties each key to its field, its range and its special treatment; ReadPreferences and
 * WritePreferences walk it, and std::visit picks the ReadValue or WriteValue that fits the field's
 * type. Secrets pass through the cipher on the way, and paths in the home folder are shortened to
 * "~/". The two lists have no row and are handled after the loop. WhatFollows searches the same
 * table by field instead of by key.
 */
#include "common/preferences/PreferenceTable.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Text.h"
#include "common/preferences/ApplicationPreferences.h"
#include "common/preferences/PasswordCipher.h"

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <climits>
#include <optional>
#include <string_view>
#include <type_traits>
#include <variant>

namespace
{

using Record = ApplicationPreferences;

// How a setting's text is treated on its way between file and record. ReadOnly rows are skipped
// when writing and WriteOnly rows when reading; the others go both ways.
enum class Use {
    Stored,
    Enciphered, ///< unreadable in the file, but a text typed into it is taken as it is
    Path,
    Folder,         ///< a path; stored empty it is the desktop
    DownloadFolder, ///< a path; stored empty it counts as absent
    ReadOnly,       ///< never written: whoever typed it into the file changes it there
    WriteOnly
};

/// One line for each stored setting. The default is the field's value in a fresh record.
struct Setting {
    const char* key;
    PreferenceField field;
    // Both limits are inclusive and only checked when numbers and modes are read. Left out, just
    // the range of the field's own type counts.
    double least = -DBL_MAX;
    double greatest = DBL_MAX;
    Use use = Use::Stored;
    Affects affects = Affects::Nothing;

    // Three constructors let a row name only what differs from the defaults. Use and Affects are
    // scoped enumerations, to which plain numbers do not convert, so `0, 3` can only mean a range.
    Setting(const char* key, PreferenceField field, Affects affects = Affects::Nothing)
        : key(key), field(field), affects(affects)
    {
    }
    Setting(const char* key, PreferenceField field, double least, double greatest)
        : key(key), field(field), least(least), greatest(greatest)
    {
    }
    Setting(const char* key, PreferenceField field, Use use, Affects affects = Affects::Nothing)
        : key(key), field(field), use(use), affects(affects)
    {
    }
};

// Takes key and field from one name, so they cannot drift apart. Renaming a field therefore
// renames its key too, and values stored under the old one are no longer found.
#define KEY(name) #name, &Record::name

// A field without a row is neither read nor written here. Keys must differ in more than case,
// since the texts are compared without regard to it.
const Setting settings[] = {
    {KEY(DisplayThumbnails), Affects::Views},
    {KEY(EnableVerticalSync), Affects::TimersAndLayout},
    {KEY(DisableScreenSaver), Affects::TimersAndLayout},
    {KEY(UseClassicInterface), Affects::TimersAndLayout},
    {KEY(UseClassicNotes), Affects::Views},
    {KEY(UseFileNameForSearching)},
    {KEY(saveUsernamePassword), Affects::Views},
    {KEY(ThumbnailFrameIndex)},
    {KEY(AutoSave), Affects::TimersAndLayout},
    {KEY(AutoSaveInterval), Affects::TimersAndLayout},
    {KEY(AutoSaveType)},
    {KEY(AutoSaveFolder), Use::Folder, Affects::TimersAndLayout},

    {KEY(SaveDrawingsFolder), Use::Folder, Affects::ExportFolder},
    {KEY(SaveFormat), Affects::SavedFrames},
    {KEY(DisplayDrawingsWhilstPlaying), Affects::Views},
    {KEY(SaveAtScreenSize), Affects::SavedFrames},
    {KEY(SaveDrawingScale), Affects::SavedFrames},
    {KEY(BaseGamma), Affects::Colours},
    {KEY(PdfGenQuality)},
    {KEY(LineColour)},
    {KEY(TextColour)},
    {KEY(LineThickness)},
    {KEY(GhostPreFrame), 0, mostGhostFrames},
    {KEY(GhostPostFrame), 0, mostGhostFrames},
    {KEY(ExportGhostFrames), Affects::SavedFrames},

    {KEY(UseTLS)},
    {KEY(CheckDomainCertificate)},
    {KEY(UseProxy)},
    {KEY(LocalProxy)},
    {KEY(LocalProxyPort), 0, 65535},
    {KEY(ProxyUsername)},
    {KEY(PreferredConnectionMethod), 0, 2},
    {KEY(UsingDefaultServers)},
    {KEY(PrimaryAlternateServer)},
    {KEY(SecondayAlternateServer)},

    {KEY(DefaultDownloadFolder), Use::DownloadFolder},
    {KEY(LastDirectory), Use::Folder},
    {KEY(LastSessionDirectory), Use::Folder},
    {KEY(IgnoreFileOwnerLocation)},
    {KEY(LogAllFileTransfers)},

    {KEY(LastLogon)},
    {KEY(LastGuestAuthenticationUserName)},
    {KEY(DisplayName)},

    {KEY(WindowWidth)},
    {KEY(WindowHeight)},
    {KEY(PreferredPlaylistView)},
    {KEY(PlayListThumbnailWidth)},
    {KEY(PlayListThumbnailHeight)},
    {KEY(NoteFontSize)},
    {KEY(TimeDisplayType), 0, 3},

    {KEY(Looping)},
    {KEY(Volume), 0, 1},
    {KEY(RenderFrameNonScaled)},
    {KEY(OcioConfigPath), Use::Path},
    {KEY(LastUsedMask)},
    {KEY(StereoInputType)},
    {KEY(StereoOutputType)},
    {KEY(StereoAspectRatio)},
    {KEY(StereoEyes), 0, 3},
    {KEY(Video360Sensitivity)},

    {KEY(FramePlaybackRegEX)},
    {KEY(FramePlaybackFPS)},
    {KEY(FramePlaybackCacheSize)},
    {KEY(FramePlaybackNumberLoadingThreads)},
    {KEY(FramePlaybackNumberDecodeThreads)},
    {KEY(FramePlaybackFloatingPointRenderType), 0, 2},
    {KEY(FramePlaybackShowFPS)},

    {KEY(UseColourGlue), Affects::Views},
    {KEY(LimitSingleFrameMaxTextureSize)},
    {KEY(UsePbufferDuringFrameExport)},
    {KEY(DisableFastInterestingTimes)},
    {KEY(DisableYUVRenderer)},
    {KEY(DisableThreadedRenderer)},
    {KEY(UseSafeStreamBeta)},

    {KEY(WatermarkConfig2), 0, 3},
    {KEY(WatermarkCompanyName)},
    {KEY(WatermarkCustomConfig)},
    {KEY(WatermarkLicenseSeen)},

    {KEY(ftrackUrl)},
    {KEY(ftrackUsername)},
    {KEY(ftrackApiKey), Use::Enciphered},
    {KEY(ftrackComponentSearchField)},
    {KEY(ftrackEntitiesPerPage)},
    {KEY(ftrackDownloadOriginalFile)},
    {KEY(ftrackEncryptAtRest)},
    {KEY(ftrackConnectViaProxy)},
    {KEY(ftrackLastLoginSuccessful)},
    {KEY(WatermarkFtrackHostedMedia)},

    {KEY(ShotgunUrl)},
    {KEY(ShotgunUsername)},
    {KEY(ShotgunApiUsername)},
    {KEY(ShotgunApiKey), Use::Enciphered},
    {KEY(ShotgunConnectViaDesktopApp)},
    {KEY(ShotgunConnectViaApiKey)},
    {KEY(ShotgunEntitiesPerPage)},
    {KEY(ShotgunSearchPath)},
    {KEY(ShotgunAutoDeleteFiles)},
    {KEY(ShotgunDownloadOriginalFile)},
    {KEY(ShotgunForceGuestsToAuthenticate)},
    {KEY(ShotgunEncryptAtRest)},
    {KEY(ShotgunConnectViaProxy)},
    {KEY(ShotgunForceDirectUpload)},
    {KEY(WatermarkShotgunHostedMedia), Use::WriteOnly},

    {KEY(AcceptedLicenseVersion)},
    {KEY(IgnoredVersion)},
    {KEY(NeverAskCrashReports)},

    {KEY(MailServer)},
    {KEY(MailPort), 1, 65535},
    {KEY(MailUsername)},
    {KEY(MailPassword), Use::Enciphered},
    {KEY(MailSender)},
    {KEY(MailRecipient)},

    {KEY(ServiceLoginServer1), Use::ReadOnly},
    {KEY(ServiceLoginServer2), Use::ReadOnly},
    {KEY(ServiceRelay), Use::ReadOnly},
    {KEY(ServiceDomain), Use::ReadOnly},
    {KEY(ServiceWebUrl), Use::ReadOnly},
    {KEY(ServiceUpdateUrl), Use::ReadOnly},
    {KEY(ServiceManualUrl), Use::ReadOnly},
    {KEY(ServiceSupportAddress), Use::ReadOnly},
    {KEY(ServiceChinaServer1), Use::ReadOnly},
    {KEY(ServiceChinaServer2), Use::ReadOnly},
    {KEY(ServiceCaFile), Use::ReadOnly},
};

#undef KEY

// -- Values as texts, whatever the locale

template <class Number> std::string WriteValue(Number value)
{
    char text[64]; // the longest shortest form of a float has 15 characters
    // to_chars adds no terminating zero, so the text ends at the returned pointer. A float gets
    // the shortest form that reads back as the same value: a Volume of 0.5 is stored as "0.5".
    return {text, std::to_chars(text, text + sizeof text, value).ptr};
}

template <class Mode>
requires std::is_enum_v<Mode> std::string WriteValue(Mode mode)
{
    return WriteValue(static_cast<int>(mode));
}

// Needed as a function of its own, because std::to_chars refuses bool.
std::string WriteValue(bool value)
{
    return value ? "1" : "0";
}

std::string WriteValue(const std::string& value)
{
    return value;
}

std::string WriteValue(FrameFormat value)
{
    return value == FrameFormat_Png ? "PNG" : "JPG";
}

// Gives nothing for a text that does not fit, and the field then keeps its value. Numbers pass
// through double, which holds every 32-bit integer exactly, so 4294967295 for LineColour arrives
// unchanged.
template <class Number> std::optional<Number> ReadValue(const std::string& text, const Setting& setting)
{
    double value = 0;
    if (!ParseNumber(text, value) || value < setting.least || value > setting.greatest)
        return std::nullopt;
    // Must come before the cast, which is undefined for a value outside the type: 3000000000 is
    // too much for an int, though not for a uint32_t. For a bool, the limits leave 0 to 1.
    if (value < std::numeric_limits<Number>::lowest() || value > std::numeric_limits<Number>::max())
        return std::nullopt;
    const auto number = static_cast<Number>(value);
    // Whole numbers only: "24.5" for an int becomes 24, which differs from 24.5, so it is dropped.
    if (std::is_integral_v<Number> && static_cast<double>(number) != value)
        return std::nullopt;
    return number;
}

// Reads the mode's number as an int, so the row's range applies: "4" for TimeDisplayType, which
// allows 0 to 3, gives nothing.
template <class Mode>
requires std::is_enum_v<Mode> std::optional<Mode> ReadValue(const std::string& text, const Setting& setting)
{
    const std::optional<int> number = ReadValue<int>(text, setting);
    return number ? std::optional(static_cast<Mode>(*number)) : std::nullopt;
}

bool IsPath(const Setting& setting)
{
    return setting.use == Use::Path || setting.use == Use::Folder || setting.use == Use::DownloadFolder;
}

// Texts are taken as they stand, except in path settings. Giving nothing for an empty
// DownloadFolder keeps the default of the fresh record.
template <> std::optional<std::string> ReadValue(const std::string& text, const Setting& setting)
{
    if (text.empty() && setting.use == Use::Folder)
        return GetDesktopDirectory();
    if (text.empty() && setting.use == Use::DownloadFolder)
        return std::nullopt;
    // Undoes WritePath. Only the tilde is cut off: with the home "/home/user", "~/Shots" becomes
    // "/home/user/Shots".
    if (text.starts_with("~/") && IsPath(setting))
        return GetHomeDirectory() + text.substr(1); // one line for all users names a folder of each
    return text;
}

// Everything but the exact text "PNG" means JPEG, which is also the default.
template <> std::optional<FrameFormat> ReadValue(const std::string& text, const Setting&)
{
    return text == "PNG" ? FrameFormat_Png : FrameFormat_Jpeg;
}

/// What lies in the user's home is still found when the home has moved, or the settings are taken to another
/// computer.
std::string WritePath(const std::string& path)
{
    // The slash at the end keeps neighbours apart: with the home "/home/user", the path
    // "/home/user2/Shots" is stored whole.
    const std::string home = GetHomeDirectory() + "/";
    return path.starts_with(home) ? "~/" + path.substr(home.size()) : path;
}

// -- Secrets

constexpr std::string_view enciphered = "enciphered:";

// The prefix tells an enciphered text from one typed by hand. One that cannot be deciphered reads
// as empty.
std::string RevealSecret(const std::string& text, PasswordCipher& cipher)
{
    if (!text.starts_with(enciphered))
        return text;
    return cipher.Decipher(std::string_view(text).substr(enciphered.size())).value_or("");
}

/// A text that still says the same stays as it is, also when the key is missing at the moment. Without a key
/// a new secret is not stored at all rather than in the clear.
std::string HideSecret(const std::string& secret, const std::string& stored, PasswordCipher& cipher)
{
    if (secret.empty() && !stored.starts_with(enciphered))
        return "";
    // Without the key, the stored text reads as empty, and so did the record when it was loaded.
    // The two agree, and the enciphered text survives the save until the key is back.
    if (stored.starts_with(enciphered) && RevealSecret(stored, cipher) == secret)
        return stored;
    // Also reached when the user has cleared a secret that could be read: Encipher gives an empty
    // text for it, and the stored one is replaced by nothing, without a prefix.
    const std::optional<std::string> hidden = cipher.Encipher(secret);
    return hidden && !hidden->empty() ? std::string(enciphered) + *hidden : "";
}

} // namespace

Affects WhatFollows(const PreferenceField& field)
{
    // Two fields are equal only when both their type and their member pointer match, so settings
    // of the same type are told apart.
    const auto found = std::ranges::find(settings, field, &Setting::field);
    return found == std::end(settings) ? Affects::Nothing : found->affects;
}

void ReadPreferences(const PreferenceTexts& texts, PasswordCipher& cipher, ApplicationPreferences& record)
{
    for (const Setting& setting : settings) {
        const auto found = texts.find(setting.key);
        if (found == texts.end() || setting.use == Use::WriteOnly)
            continue;
        const std::string text =
            setting.use == Use::Enciphered ? RevealSecret(found->second, cipher) : found->second;
        // The lambda is compiled once for each type in PreferenceField; the type of the row's
        // field decides which ReadValue runs.
        std::visit(
            [&](auto field) {
                using Value = std::remove_reference_t<decltype(record.*field)>;
                if (const std::optional<Value> value = ReadValue<Value>(text, setting))
                    record.*field = *value;
            },
            setting.field);
    }
    record.SavedSearchDir = ReadTextList(texts, "NumSavedSearchDir", "SavedSearchDir_");
    // Missing elements come back as empty texts. With a count of 3 and only numbers 0 and 2
    // present, two folders remain, in their order.
    std::erase(record.SavedSearchDir, "");
    std::vector<std::string> presets = ReadTextList(texts, "NumberOfMaskPresets", "MaskPreset_");
    std::erase(presets, "");
    // Without a usable preset the record keeps its built-in ones, so the list is not emptied.
    if (!presets.empty())
        record.MaskPreset = std::move(presets);
}

void WritePreferences(const ApplicationPreferences& record, PasswordCipher& cipher, PreferenceTexts& texts)
{
    for (const Setting& setting : settings) {
        if (setting.use == Use::ReadOnly)
            continue;
        // Makes an empty entry when the key is new. A key typed in another case is found too and
        // keeps its spelling. HideSecret needs the old text, so it must not be overwritten before
        // that call.
        std::string& stored = texts[setting.key];
        const std::string value =
            std::visit([&](auto field) { return WriteValue(record.*field); }, setting.field);
        stored = setting.use == Use::Enciphered ? HideSecret(value, stored, cipher)
                 : IsPath(setting)              ? WritePath(value)
                                                : value;
    }
    WriteTextList(record.SavedSearchDir, "NumSavedSearchDir", "SavedSearchDir_", texts);
    WriteTextList(record.MaskPreset, "NumberOfMaskPresets", "MaskPreset_", texts);
}

std::vector<std::string> ReadTextList(const PreferenceTexts& texts, const std::string& countKey,
                                      const std::string& elementKey)
{
    std::vector<std::string> list;
    const auto count = texts.find(countKey);
    // Without a count the list is empty. The loop also stops at the number of texts: a count of
    // 1000000 among 200 texts ends after 200 rounds. A list from WriteTextList is never cut short,
    // as its count and elements are all among the texts.
    const int last = count == texts.end() ? 0 : ParseInt(count->second);
    // A damaged count must not keep the program busy for long.
    for (int i = 0; i < last && static_cast<size_t>(i) < texts.size(); ++i) {
        const auto found = texts.find(elementKey + std::to_string(i));
        list.push_back(found == texts.end() ? "" : found->second);
    }
    return list;
}

void WriteTextList(const std::vector<std::string>& list, const std::string& countKey,
                   const std::string& elementKey, PreferenceTexts& texts)
{
    // Has to come first: when a list shrinks from 5 elements to 3, numbers 3 and 4 would otherwise
    // stay behind. Every key that begins with `elementKey` goes, so it must not be the start of an
    // unrelated key.
    ErasePreferences(texts, elementKey);
    texts[countKey] = std::to_string(list.size());
    for (size_t i = 0; i < list.size(); ++i)
        texts[elementKey + std::to_string(i)] = list[i];
}

void ErasePreferences(PreferenceTexts& texts, const std::string& begin)
{
    // Compares only the first `begin.size()` characters, ignoring case as the map does.
    // "MaskPreset_" matches "maskpreset_3" but not "NumberOfMaskPresets"; an empty `begin` matches
    // every key.
    std::erase_if(texts, [&](const auto& entry) {
        return strncasecmp(entry.first.c_str(), begin.c_str(), begin.size()) == 0;
    });
}
