#include "common/media/FilmsHere.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/FolderTurn.h"
#include "common/foundations/Log.h"
#include "common/foundations/NumberedNames.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/media/MediaFiles.h"
#include "common/media/MediaOnDisk.h"
#include "common/media/Namesakes.h"
#include "common/media/SameMedia.h"
#include "common/session/MovieListEntry.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <ranges>
#include <tuple>
#include <utility>

#include <unistd.h>

// -- The file ----------------------------------------------------------------------------------------------

static std::string GetFile()
{
    return JoinPath(GetUserDataFolder(), "films");
}

/// Each film is a line of fields between blanks. What is damaged is forgotten. Image sequences have the size
/// of their frames behind the day, where former programs don't look.
FilmsHere::Films FilmsHere::Read()
{
    Films films;
    for (const std::string& line : SplitString(ReadWholeFile(GetFile()).value_or(""), '\n')) {
        std::vector<std::string> fields = SplitString(line, ' ');
        constexpr size_t count = 9;
        if (fields.size() != count)
            continue;
        std::ranges::transform(fields, fields.begin(), DecodePercent);
        Film film{.there = fields[2], .hash = fields[3], .fullHash = fields[4], .acceptedFor = fields[5]};
        ParseNumber(fields[6], film.age.placed);
        ParseNumber(fields[7], film.age.written);
        film.day = ParseInt(fields[8]);
        if (const std::vector<std::string> frames = SplitString(fields[8], ','); frames.size() == 3)
            film.frames = {ParseInt(frames[1]), std::atoll(frames[2].c_str())};
        films.insert_or_assign({fields[0], fields[1]}, film);
    }
    return films;
}

std::string FilmsHere::Write(const Films& films)
{
    std::string text;
    for (const auto& [place, film] : films) {
        for (const std::string& field :
             {place.hash, place.path, film.there, film.hash, film.fullHash, film.acceptedFor,
              FormatShortest(film.age.placed), FormatShortest(film.age.written)})
            text += UrlEncode(field) + ' ';
        text += std::to_string(film.day);
        if (film.frames.bytes != 0)
            text += ',' + std::to_string(film.frames.count) + ',' + std::to_string(film.frames.bytes);
        text += '\n';
    }
    return text;
}

void FilmsHere::ForgetOldest(Films& films)
{
    constexpr size_t limit = 10'000;
    if (films.size() <= limit)
        return;
    std::vector<Films::const_iterator> all;
    for (auto film = films.cbegin(); film != films.cend(); ++film)
        all.push_back(film);
    const auto newest = all.end() - limit;
    std::ranges::nth_element(all, newest, {}, [](const auto& film) { return film->second.day; });
    std::for_each(all.begin(), newest, [&](const auto& film) { films.erase(film); });
}

void FilmsHere::Flush()
{
    const FolderTurn turn(GetUserDataFolder()); // first, so that this waits for a thread that writes already
    const Films learnt = std::exchange(*unwritten.Lock(), {});
    if (learnt.empty())
        return;
    Films films = Read();
    for (const auto& [place, film] : learnt)
        films.insert_or_assign(place, film);
    ForgetOldest(films);
    if (!WritePrivateFile(GetFile(), Write(films)))
        LogLine("Where the films are could not be written");
}

void FilmsHere::DeleteFile()
{
    unlink(GetFile().c_str());
}

// -- The films ---------------------------------------------------------------------------------------------

FilmsHere::~FilmsHere()
{
    Flush();
}

void FilmsHere::Refresh()
{
    const FileVersion now(GetFile());
    if (std::exchange(*read.Lock(), now) == now)
        return;
    Films others = Read();
    for (const auto& [place, film] : others) {
        const bool isCopy = film.hash != place.hash; // beside it lie others, of any version
        if (!isCopy && film.there.find_first_of("/\\") != std::string::npos)
            folders.Learn(film.there, place.path);
    }
    auto films = known.Lock();
    films->merge(others);
    ForgetOldest(*films);
}

static int GetToday()
{
    constexpr int secondsOfADay = 24 * 60 * 60;
    return static_cast<int>(std::time(nullptr) / secondsOfADay);
}

void FilmsHere::Remember(const std::vector<MovieListEntry>& items)
{
    bool isNew = false;
    auto films = known.Lock();
    for (const MovieListEntry& item : items) {
        const std::string &path = item.fullPathFileName, &theirs = item.remoteInfo.fullPathFileName;
        const MediaCopy& copy = item.copy;
        const bool goesWithSession = item.IsRefFile() || item.IsEncryptedKind();
        if (path.empty() || item.hash.empty() || copy.hash.empty() || goesWithSession)
            continue;
        const Place place{item.hash, path};
        Film& before = (*films)[place];
        const bool isToldNow = !theirs.empty() && !item.addedLocally,
                   wasTold = !before.there.empty() && before.there != path; // it tells of their folders
        const std::string there = isToldNow ? theirs : wasTold ? before.there : item.fileName;
        const Film film{there,    copy.hash,  copy.fullHash, copy.acceptedFor.hash,
                        copy.age, GetToday(), copy.frames};
        if (std::exchange(before, film) == film)
            continue;
        unwritten->insert_or_assign(place, film);
        isNew = true;
    }
    ForgetOldest(*films);
    if (isNew)
        writing.Add([this] { Flush(); });
}

void FilmsHere::Forget(const MovieListEntry& item)
{
    const Film film{.there = item.remoteInfo.fullPathFileName, .age = item.copy.age, .day = GetToday()};
    std::vector<MediaContent> contents = item.formerContents; // else it would be known as one of these
    contents.push_back(item.GetContent());
    for (const MediaContent& content : contents) {
        const Place place{content.hash, item.GetLastPath()};
        known.Lock()->insert_or_assign(place, film);
        unwritten.Lock()->insert_or_assign(place, film);
    }
    writing.Add([this] { Flush(); });
}

/// Films that begin alike have one fingerprint. Then only their places tell which of the two lies there.
static bool LiesMoreLike(const std::string& film, const std::string& other, const std::string& path)
{
    const int names = std::max(1, CountSameNames(other, path)); // that of the file tells nothing
    return CountSameNames(film, path) > names || CountSharedNames(film, other) < 0;
}

bool FilmsHere::IsForgotten(const std::string& path, const MovieListEntry& item) const
{
    const std::string& theirs = item.remoteInfo.fullPathFileName;
    double written = 0;
    {
        auto films = known.Lock();
        const auto found = films->find({item.hash, path});
        if (found == films->end() || !found->second.IsForgotten() ||
            (theirs != path && LiesMoreLike(theirs, found->second.there, path)))
            return false;
        written = found->second.age.written;
    }
    const auto read = [path] { return GetFileAge(path).written; };
    return ReadUnlessSilent({path}, read).value_or(written) == written;
}

/// What may share its fingerprint with others is only known by its place, or by the whole file. A sequence
/// has none, but compressed frames together take as much room as those of no other one. Of several copies the
/// one counts that was no former one, then what lies most like the item's file, and the last one.
FilmsHere::Films::const_iterator FilmsHere::Find(const Films& films, const MediaContent& content,
                                                 const MovieListEntry& item) const
{
    const std::string& wanted = GetKnownPlace(item);
    if (const auto there = films.find({content.hash, wanted});
        there != films.end() && !there->second.IsForgotten())
        return there;
    const std::vector<std::string> here = folders.Find(wanted);
    const bool isPicture = HasPictureExtension(item.fileName),
               isSingle = !isPicture || item.GetWholeFrameCount() == 1,
               isVague = isPicture || IsFingerprintVague(item);
    const FramesSize frames{item.remoteInfo.totalFrames, item.remoteInfo.fileSize};
    const bool areCompressed = isPicture && frames.count > 1 && frames.bytes % frames.count != 0;
    const auto isItem = [&](const Place& place, const Film& film) {
        const bool isWhole = isSingle ? !content.fullHash.empty() && film.fullHash == content.fullHash
                                      : areCompressed && film.frames == frames;
        const bool isNamed = !isVague && IsNamedFor(item.fileName, GetFileNameFromPath(film.there));
        const bool isThere = film.there == wanted || std::ranges::count(here, place.path) > 0;
        return !film.IsForgotten() && (isWhole || isNamed || isThere);
    };
    const auto rate = [&](const Place& place, const Film& film) {
        const bool isCopy = film.hash == content.hash || film.acceptedFor == content.hash;
        const int names = std::max(CountSameNames(place.path, wanted), CountSameNames(film.there, wanted));
        return std::tuple(isCopy, names, film.day);
    };
    auto best = films.end();
    for (auto each = films.lower_bound({content.hash, ""});
         each != films.end() && each->first.hash == content.hash; ++each) {
        const auto& [place, film] = *each;
        if (isItem(place, film) &&
            (best == films.end() || rate(place, film) > rate(best->first, best->second)))
            best = each;
    }
    return best;
}

bool FilmsHere::Recall(MovieListEntry& item) const
{
    std::vector<MediaContent> contents = item.formerContents;
    contents.push_back(item.GetContent());
    auto films = known.Lock();
    for (const MediaContent& content : contents | std::views::reverse) {
        const auto found = Find(*films, content, item);
        if (found == films->end())
            continue;
        const auto& [place, film] = *found;
        const std::string& theirs = item.remoteInfo.fullPathFileName;
        const bool isShared = theirs.empty() || theirs == place.path || film.there == place.path;
        item.missingFilePath = place.path;
        const MediaCopy copy{{film.hash, film.fullHash, film.age}, {film.acceptedFor, "", {}}};
        if (!item.copy.IsSameAs(copy)) // else whoever saved the item may know more of it
            item.copy = copy;
        item.copy.frames = film.frames;
        // Where nobody else looks or has looked, what is rendered again is only new for this user.
        if (!isShared && item.HasSharedMedia())
            item.copy = {};
        return true;
    }
    return false;
}

bool FilmsHere::WasCopyOfAnother(const std::string& path, const MediaContent& content,
                                 const MovieListEntry& item) const
{
    const auto wasThere = [&](const auto& film) {
        return film.first.path == path && content.IsSameAs({film.second.hash, film.second.fullHash, {}}) &&
               CountSharedNames(film.second.there, path) >= CountSharedNames(item, path);
    };
    auto films = known.Lock();
    const auto own = films->find({item.hash, path});
    const bool isOwn = own != films->end() && wasThere(*own) && own->second.acceptedFor == item.hash;
    return !isOwn && std::ranges::any_of(*films, wasThere);
}

bool FilmsHere::IsOfAnother(const std::string& path, const MovieListEntry& item) const
{
    auto films = known.Lock();
    const auto film = films->find({item.hash, path});
    return film != films->end() && !film->second.IsForgotten() &&
           LiesMoreLike(film->second.there, GetKnownPlace(item), path);
}
