#include "widgets/application/PreferencesStore.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Text.h"
#include "common/preferences/PasswordCipher.h"
#include "common/preferences/PreferenceTable.h"
#include "widgets/controls/Texts.h"

#include <wx/fileconf.h>
#include <wx/log.h>
#include <wx/mstream.h>

namespace
{

/// One line that is not UTF-8 would cost all others, and the mark that some editors put before the text the
/// first one.
std::string Repair(std::string_view content)
{
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
    if (content.starts_with(byteOrderMark))
        content.remove_prefix(byteOrderMark.size());
    std::string repaired;
    for (const std::string& line : SplitString(content, '\n'))
        repaired += ToValidUtf8(line) + "\n";
    std::erase(repaired, '\0');
    return repaired;
}

void Collect(wxFileConfig& file, const std::string& group, PreferenceTexts& texts)
{
    wxString name;
    long position = 0;
    for (bool more = file.GetFirstEntry(name, position); more; more = file.GetNextEntry(name, position))
        texts[group + FromWx(name)] = FromWx(file.Read(name, wxString()));
    for (bool more = file.GetFirstGroup(name, position); more; more = file.GetNextGroup(name, position)) {
        const wxString above = file.GetPath();
        file.SetPath(name);
        Collect(file, group + FromWx(name) + "/", texts);
        file.SetPath(above);
    }
}

PreferenceTexts Parse(const std::string& content)
{
    const wxLogNull quiet; // a damaged line is passed over; the toolkit would open a box of its own
    const std::string repaired = Repair(content);
    wxMemoryInputStream stream(repaired.data(), repaired.size());
    wxFileConfig file(stream, wxConvUTF8);
    file.SetExpandEnvVars(false); // a "$" in a text means itself
    PreferenceTexts texts;
    Collect(file, "", texts);
    return texts;
}

/// Nobody sees a blank behind "AutoSave=1" or a server's name. Quotation marks keep one that is meant.
std::string LeaveOutLastBlanks(std::string_view content)
{
    std::string lines;
    for (const std::string& line : SplitString(content, '\n'))
        lines += line.substr(0, line.find_last_not_of(" \t\r") + 1) + "\n";
    return lines;
}

/// As the program writes them. Else "24.0", or a password that it enciphers, would count as the user's own
/// choice as soon as it is written again, and what is changed for everybody later would not reach this user.
PreferenceTexts AsWritten(PreferenceTexts texts)
{
    PasswordCipher cipher;
    ApplicationPreferences record;
    ReadPreferences(texts, cipher, record);
    PreferenceTexts written;
    WritePreferences(record, cipher, written);
    for (auto& [key, text] : texts)
        if (const auto own = written.find(key); own != written.end() && !own->second.empty())
            text = own->second;
    return texts;
}

/// The first values. Nobody has chosen them, so what is set for everybody counts more, also when it is set
/// later or on another machine.
PreferenceTexts GetFirstTexts()
{
    PasswordCipher cipher;
    PreferenceTexts texts;
    WritePreferences(ApplicationPreferences(), cipher, texts);
    texts["WatermarkCustomConfig"] = // as Preferences::Load has it
        ReadWholeFile(JoinPath(GetResourceFolder(), "safeStreamCustomDefault.txt")).value_or("");
    for (const char* list : {"Num", "MaskPreset_"}) // of a list, the user's file has all or nothing
        ErasePreferences(texts, list);
    return texts;
}

} // namespace

PreferencesStore::PreferencesStore(std::string userFile, std::string systemFile)
    : userFile(std::move(userFile)),
      systemFile(systemFile.empty() ? JoinPath(GetSystemConfigFolder(), "settings") : std::move(systemFile))
{
}

PreferenceTexts PreferencesStore::Read()
{
    if (userFile.empty())
        userFile = JoinPath(GetUserConfigFolder(), "settings");
    const std::optional<std::string> content = ReadWholeFile(userFile);
    isUnreadable = !content && FileExists(userFile);
    PreferenceTexts texts = Parse(content.value_or(""));
    if (texts.empty() && hasUserTexts)
        return {}; // the system's alone would look as if the user had taken back every choice
    systemTexts = AsWritten(Parse(LeaveOutLastBlanks(ReadWholeFile(systemFile).value_or(""))));
    systemTexts.merge(GetFirstTexts());
    // What the user's file has was chosen, perhaps on a machine where everybody else has another value.
    for (const auto& chosen : texts)
        systemTexts.erase(chosen.first);
    const bool isFirstStart = texts.empty();
    hasUserTexts = !isFirstStart;
    for (const auto& [key, text] : systemTexts) {
        // Groups are lists: one that the user has shortened must not grow again.
        const bool isInGroup = key.find('/') != std::string::npos;
        if (!isInGroup || isFirstStart)
            texts.emplace(key, text);
    }
    return texts;
}

bool PreferencesStore::Write(const PreferenceTexts& texts)
{
    const bool isWritten = WriteUserFile(texts);
    hasUserTexts |= isWritten;
    if (!isWritten && writeFailed)
        RunLater(writeFailed);
    return isWritten;
}

bool PreferencesStore::WriteUserFile(const PreferenceTexts& texts) const
{
    if (isUnreadable)
        return false; // neither the defaults nor this copy's settings may replace what could not be read
    wxMemoryInputStream nothing("", 0);
    wxFileConfig file(nothing, wxConvUTF8);
    for (const auto& [key, text] : texts) {
        // What is the same for everybody stays the system's, so that a change there reaches this user too.
        const auto common = systemTexts.find(key);
        const bool isInGroup = key.find('/') != std::string::npos;
        if (isInGroup || common == systemTexts.end() || common->second != text)
            file.Write(ToWx("/" + key), ToWx(text));
    }
    wxMemoryOutputStream stream;
    if (!file.Save(stream, wxConvUTF8))
        return false;
    const wxStreamBuffer* buffer = stream.GetOutputStreamBuffer();
    return WritePrivateFile(userFile,
                            {static_cast<const char*>(buffer->GetBufferStart()), buffer->GetIntPosition()});
}
