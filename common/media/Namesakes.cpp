#include "common/media/Namesakes.h"

#include "common/foundations/Text.h"
#include "common/media/MediaOnDisk.h"
#include "common/session/MovieListEntry.h"

#include <algorithm>
#include <array>
#include <span>

#include <pwd.h>
#include <unistd.h>

namespace
{

bool IsDigit(char character)
{
    return character >= '0' && character <= '9';
}

struct Name {
    std::string text;
    std::string series; ///< "SH0110" and "SH0120" are of one; empty if it has none
    bool operator==(const Name& other) const { return text == other.text; }
};
using Names = std::vector<Name>;

/// "4K", "1920x1080" and "261231" tell nothing of the film: a delivery may have others.
std::string GetSeries(const std::string& name)
{
    constexpr size_t shortestDate = 6;
    const size_t number = std::ranges::find_if(name, IsDigit) - name.begin(), count = name.size() - number;
    const bool isSize = !std::all_of(name.begin() + number, name.end(), IsDigit);
    const bool isDate = count >= shortestDate && name[number] == '2';
    return count == 0 || isSize || isDate ? "" : name.substr(0, number) + std::string(count, '0');
}

std::string GetLoginName()
{
    std::array<char, 16384> buffer;
    passwd entry = {}, *found = nullptr;
    getpwuid_r(getuid(), &entry, buffer.data(), buffer.size(), &found);
    return found ? found->pw_name : "";
}

/// They tell nothing of the film: one in "Z:", two in "/mnt/films1", "//server/films1" and "/home/artist1".
/// Desktops have the disks of each user in "/media/artist1/SHUTTLE_1" or "/run/media/artist1/SHUTTLE_1".
/// But in "/media/films/SH0110" the third name is that of a shot.
size_t CountNamesOfDisk(const std::string& path)
{
    static const std::string ownDisks = "/media/" + GetLoginName() + "/";
    if (path.starts_with("/run/"))
        return 4;
    return path.starts_with(ownDisks) ? 3 : path.find(':') == 1 ? 1 : 2;
}

/// What lies in "SQ010/SH_0110" is often delivered in "SQ010_SH0110". The name of the file counts, too: if it
/// tells the version, the folder need not.
Names SplitPath(const std::string& path)
{
    const size_t namesOfDisk = CountNamesOfDisk(path);
    Names names;
    size_t level = 0;
    for (const std::string& folder : SplitStringOnAny(FoldCase(path), "/\\")) {
        const size_t first = names.size();
        for (const std::string& word : SplitStringOnAny(folder, " _-."))
            if (IsDigit(word[0]) && names.size() > first)
                names.back().text += word;
            else
                names.push_back({word, ""});
        if (++level > namesOfDisk)
            for (Name& name : std::span(names).subspan(first))
                name.series = GetSeries(name.text);
    }
    return names;
}

int CountShared(const Names& film, const Names& copy)
{
    const auto isIn = [](const Names& names) {
        return [&names](const Name& each) { return std::ranges::count(names, each) > 0; };
    };
    const auto isOther = [&](const Name& name) {
        return !name.series.empty() && !isIn(film)(name) && std::ranges::any_of(film, [&](const Name& each) {
            return each.series == name.series && !isIn(copy)(each);
        });
    };
    return std::ranges::any_of(copy, isOther) ? -1
                                              : static_cast<int>(std::ranges::count_if(film, isIn(copy)));
}

/// Where the others have it, else where it is or was here.
const std::string& GetPlace(const MovieListEntry& item)
{
    const std::string& known = GetKnownPlace(item);
    return known.empty() ? item.fullPathFileName : known;
}

struct Film {
    Names names;
    std::vector<int> serials; ///< of the items that show it
};

} // namespace

Namesakes::Namesakes(const std::vector<MovieListEntry>& items, const std::vector<std::string>& paths)
{
    std::map<std::string, Film> films;
    for (const MovieListEntry& item : items) {
        const std::string& place = GetPlace(item);
        Film& film = films[place.empty() ? std::to_string(item.registrationSerial) : place];
        film.names = SplitPath(place);
        film.serials.push_back(item.registrationSerial);
    }
    for (const std::string& path : paths) {
        const Names names = SplitPath(path);
        std::map<int, std::vector<const Film*>> fitting; // by their likeness
        for (const auto& [place, film] : films)
            fitting[CountShared(film.names, names)].push_back(&film);
        const auto best = fitting.rbegin();
        if (best == fitting.rend() || best->first < 0 || best->second.size() > 1)
            continue;
        for (const int serial : best->second.front()->serials)
            copies[serial].push_back({path, best->first});
    }
}

std::vector<Namesakes::Copy> Namesakes::GetCopiesOf(const MovieListEntry& item) const
{
    const auto found = copies.find(item.registrationSerial);
    return found == copies.end() ? std::vector<Copy>() : found->second;
}

int CountSharedNames(const std::string& film, const std::string& copy)
{
    return CountShared(SplitPath(film), SplitPath(copy));
}

int CountSharedNames(const MovieListEntry& item, const std::string& copy)
{
    return CountSharedNames(GetPlace(item), copy);
}
