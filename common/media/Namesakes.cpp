#include "common/media/Namesakes.h"

#include "common/foundations/ComposeText.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/media/MediaFiles.h"
#include "common/media/MediaOnDisk.h"
#include "common/media/SameMedia.h"
#include "common/session/MovieListEntry.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string_view>
#include <vector>

namespace
{

/// "SH_0110", "sh110" and "Sh 110" are the same.
struct Word {
    std::string letters, number; ///< in capitals; without zeros before it
    bool operator==(const Word&) const = default;
};
using Words = std::vector<Word>;

bool IsDigit(char character)
{
    return character >= '0' && character <= '9';
}

Words SplitIntoWords(const std::string& name)
{
    Words words;
    char before = ' ';
    for (const char each : FoldCase(name)) {
        const bool isDigit = IsDigit(each),
                   isLetter = (each >= 'A' && each <= 'Z') || static_cast<signed char>(each) < 0;
        const bool wasLetter = before != ' ' && !IsDigit(before);
        if (isDigit) {
            if (words.empty() || (!IsDigit(before) && !words.back().number.empty()))
                words.emplace_back();
            std::string& number = words.back().number;
            number = (number == "0" ? "" : number) + each;
        } else if (isLetter) {
            if (!wasLetter)
                words.emplace_back();
            words.back().letters += each;
        }
        before = isDigit || isLetter ? each : ' ';
    }
    return words;
}

/// "2026-12-31" and "dailies 20261231". A delivery may have another one than the originals.
bool HasDate(const Words& folder)
{
    constexpr size_t shortestDate = 6;
    const auto isBare = [](const Word& word) { return word.letters.empty(); };
    return std::ranges::any_of(folder, [](const Word& word) { return word.number.size() >= shortestDate; }) ||
           (folder.size() > 2 && std::all_of(folder.begin() + 1, folder.end(), isBare));
}

/// Without those that name the disk, or whose it is, such as "/mnt/films" and "P:".
std::vector<Words> SplitFolders(const std::string& path)
{
    constexpr std::string_view disks[] = {"home", "Users", "mnt", "media", "Volumes"};
    std::vector<std::string> names = SplitStringOnAny(path, "/\\");
    if (!names.empty())
        names.pop_back();
    const size_t own = !names.empty() && std::ranges::count(disks, names[0]) > 0 ? 2 : 1;
    names.erase(names.begin(), names.begin() + std::min(own, names.size()));
    std::vector<Words> folders;
    for (const std::string& name : names) {
        folders.push_back(SplitIntoWords(name));
        if (HasDate(folders.back()))
            folders.back() = {{name, ""}};
    }
    return folders;
}

/// They differ in nothing but their numbers.
bool AreOfOneSeries(const Words& one, const Words& other)
{
    const auto isLike = [](const Word& word, const Word& otherWord) {
        return word.letters == otherWord.letters && word.number.empty() == otherWord.number.empty();
    };
    return one != other && std::ranges::equal(one, other, isLike);
}

/// "110" may be short for "sh110".
bool AreAlike(const Word& one, const Word& other)
{
    const bool isShort = !one.number.empty() && (one.letters.empty() || other.letters.empty());
    return one.number == other.number && (isShort || one.letters == other.letters);
}

/// Where the others have it, else where it is or was here.
const std::string& GetPlace(const MovieListEntry& item)
{
    const std::string& known = GetKnownPlace(item);
    return known.empty() ? item.fullPathFileName : known;
}

} // namespace

std::optional<int> CountLikeWords(const std::string& there, const std::string& path)
{
    const std::vector<Words> folders = SplitFolders(there);
    int count = 0;
    for (const Words& folder : SplitFolders(path)) {
        const auto isOther = [&](const Words& each) { return AreOfOneSeries(each, folder); };
        if (std::ranges::count(folders, folder) == 0 && std::ranges::any_of(folders, isOther))
            return {};
        count += std::ranges::count_if(folder, [&](const Word& word) {
            return std::ranges::any_of(folders, [&](const Words& words) {
                return std::ranges::any_of(words, [&](const Word& each) { return AreAlike(word, each); });
            });
        });
    }
    return count;
}

int RateCopy(const MovieListEntry& item, const MovieListEntry& file)
{
    const std::string &path = file.fullPathFileName, &place = GetPlace(item);
    if (file.copy.IsSameAs(item.GetContent()))
        return std::numeric_limits<int>::max();
    const bool isNamed = IsSameName(LocalFileName(item.fileName), GetFileNameFromPath(path)) || path == place;
    return isNamed ? CountLikeWords(place, path).value_or(-1) : -1;
}

bool HasShapeOf(const MovieListEntry& item, const MovieListEntry& file)
{
    const RemoteMovieInfo& announced = item.remoteInfo;
    if (announced.width <= 0 || announced.height <= 0 || announced.totalFrames <= 0)
        return true;
    // A smaller copy has whole pixels, and most encoders want even numbers.
    const double scale = double(file.width) / announced.width, other = double(file.height) / announced.height;
    const bool hasShape = std::abs(announced.height * scale - file.height) <= 1 ||
                          std::abs(announced.width * other - file.width) <= 1;
    return file.totalFrames == announced.totalFrames && hasShape;
}

bool AreDifferentFilms(const MovieListEntry& one, const MovieListEntry& other)
{
    const std::string& place = GetPlace(one);
    const bool isKnownByContent = !HasPictureExtension(one.fileName) && !IsFingerprintVague(one);
    return one.registrationSerial != other.registrationSerial &&
           (place.empty() || place != GetPlace(other)) &&
           !(isKnownByContent && one.GetContent().IsSameAs(other.GetContent()));
}
