#include "common/transfer/RemoteListing.h"

#include "common/foundations/Text.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string>

namespace
{

bool HasControlCharacter(std::string_view text)
{
    return std::ranges::any_of(text,
                               [](unsigned char character) { return character < 32 || character == 127; });
}

void AddEntry(std::vector<RemoteFileEntry>& entries, RemoteFileEntry entry, std::string_view name)
{
    entry.name = ToValidUtf8(name);
    if (IsPlainRemoteName(entry.name))
        entries.push_back(entry);
}

int64_t ParseSize(const std::string& text)
{
    return std::max<int64_t>(std::strtoll(text.c_str(), nullptr, 10), 0);
}

int64_t ParseMachineTime(const std::string& text)
{
    tm parts{};
    return strptime(text.c_str(), "%Y%m%d%H%M%S", &parts) ? timegm(&parts) : 0;
}

int64_t ParseLongTime(const std::string& month, const std::string& day, const std::string& last, time_t now)
{
    const std::string text = month + " " + day + " " + last;
    tm parts{};
    if (last.find(':') == std::string::npos)
        return strptime(text.c_str(), "%b %d %Y", &parts) ? timegm(&parts) : 0;
    tm today{};
    gmtime_r(&now, &today);
    if (!strptime(text.c_str(), "%b %d %H:%M", &parts))
        return 0;
    constexpr time_t oneDay = 24 * 3600; // the server's clock may be in a zone ahead
    for (parts.tm_year = today.tm_year + 1;; --parts.tm_year) {
        tm copy = parts;
        if (const time_t time = timegm(&copy); time <= now + oneDay)
            return time;
    }
}

} // namespace

bool IsPlainRemoteName(std::string_view name)
{
    return !name.empty() && name != "." && name != ".." && name.find('/') == std::string_view::npos &&
           !HasControlCharacter(name);
}

std::vector<RemoteFileEntry> ParseMachineListing(std::string_view text)
{
    std::vector<RemoteFileEntry> entries;
    for (const std::string& line : SplitStringOnAny(text, "\r\n")) {
        const size_t blank = line.find(' ');
        std::string type;
        RemoteFileEntry entry;
        for (const std::string& fact : SplitStringOnAny(StringToLower(line.substr(0, blank)), ";")) {
            const std::string value = fact.substr(fact.find('=') + 1);
            if (fact.starts_with("type="))
                type = value;
            else if (fact.starts_with("size="))
                entry.size = ParseSize(value);
            else if (fact.starts_with("modify="))
                entry.time = ParseMachineTime(value);
        }
        entry.kind = type == "dir"                            ? RemoteFileEntry::Folder
                     : type.find("link") == std::string::npos ? RemoteFileEntry::File
                                                              : RemoteFileEntry::Link; // "os.unix=slink:..."
        if (blank != std::string::npos && !type.empty() && type != "cdir" && type != "pdir")
            AddEntry(entries, entry, line.substr(blank + 1));
    }
    return entries;
}

std::vector<RemoteFileEntry> ParseLongListing(std::string_view text, time_t now)
{
    enum Column { Mode, Links, Owner, Group, Size, Month, Day, TimeOrYear, ColumnCount };
    std::vector<RemoteFileEntry> entries;
    for (const std::string& line : SplitStringOnAny(text, "\r\n")) {
        std::array<std::string, ColumnCount> columns;
        size_t end = 0;
        for (std::string& column : columns) {
            const size_t begin = std::min(line.find_first_not_of(' ', end), line.size());
            end = std::min(line.find(' ', begin), line.size());
            column = line.substr(begin, end - begin);
        }
        if (end == line.size())
            continue;
        std::string name = line.substr(end + 1);
        RemoteFileEntry entry;
        entry.size = ParseSize(columns[Size]);
        if (columns[Mode].starts_with('d'))
            entry.kind = RemoteFileEntry::Folder;
        if (columns[Mode].starts_with('l')) {
            entry.kind = RemoteFileEntry::Link;
            name.erase(std::min(name.find(" -> "), name.size()));
        }
        entry.time = ParseLongTime(columns[Month], columns[Day], columns[TimeOrYear], now);
        AddEntry(entries, entry, name);
    }
    return entries;
}
