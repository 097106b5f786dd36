#include "common/foundations/FrameNumber.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"

#include <regex.h>

#include <algorithm>
#include <cctype>
#include <charconv>
#include <regex>
#include <utility>

/// Before "0000" some programs write "-001", which is as long, and others "-0001".
std::string NumberedName::MakeName(int frameNumber) const
{
    constexpr int usual = 4;
    const bool isShorterFromZero = number < 0 && frameNumber >= 0 && digits > usual;
    return before + FormatText("%0*d", isShorterFromZero ? digits - 1 : digits, frameNumber) + after;
}

namespace
{

constexpr char digits[] = "0123456789";

/// Simulations begin before the shot does: "cloth.-0005.exr" is followed by "cloth.-0004.exr". Elsewhere a
/// dash only separates: "board-0005.png".
bool IsSign(const std::string& fileName, size_t place)
{
    return fileName[place] == '-' && (place == 0 || fileName[place - 1] == '.' || fileName[place - 1] == '_');
}

/// The pattern speaks of digits only, and the minus takes the place of one: "smoke.-001.exr" comes before
/// "smoke.0000.exr".
std::string ReplaceSigns(std::string fileName)
{
    for (size_t place = 0; place + 1 < fileName.size(); ++place)
        if (IsSign(fileName, place) && std::isdigit(static_cast<unsigned char>(fileName[place + 1])) != 0)
            fileName[place] = '0';
    return fileName;
}

/// Splits the name at the digits in the given part of it. Nothing when there are none.
std::optional<NumberedName> TakeApart(const std::string& fileName, const std::string& withoutSigns,
                                      size_t partBegin, size_t partEnd)
{
    size_t first = withoutSigns.find_first_of(digits, partBegin);
    size_t end = withoutSigns.find_last_of(digits, partEnd - 1) + 1;
    if (partBegin == partEnd || first >= end)
        return {};
    // The pattern tells how many digits there are at least. Without those beside them, the frame after 00010
    // would be 00020.
    first = withoutSigns.find_last_not_of(digits, first) + 1;
    end = std::min(withoutSigns.find_first_not_of(digits, end - 1), withoutSigns.size());

    NumberedName name;
    const char* const last = withoutSigns.data() + end;
    const std::from_chars_result result = std::from_chars(withoutSigns.data() + first, last, name.number);
    constexpr int highest = 1'000'000'000; // so that the frames after it can be counted
    if (result.ec != std::errc() || result.ptr != last || name.number > highest)
        return {};
    if (fileName[first] == '-' && name.number == 0)
        ++first; // there is no frame before zero with that number
    else if (fileName[first] == '-')
        name.number = -name.number;
    name.before = fileName.substr(0, first);
    name.after = fileName.substr(end);
    name.digits = static_cast<int>(end - first);
    return name;
}

/// Phones and screenshots name pictures so: "IMG_20240501_123456.jpg". Two may be only a second apart. In the
/// hour after midnight it is the number of a frame: cameras name them "A001_20240501_000123.dng".
bool IsTimeOfDay(const NumberedName& name)
{
    static const std::regex date("[0-9]{4}-?[0-9]{2}-?[0-9]{2}[-_ ]$");
    const int hour = name.number / 10000, minute = name.number / 100 % 100;
    return name.digits == 6 && hour >= 1 && hour < 24 && minute < 60 && std::regex_search(name.before, date);
}

/// As in "sh0100.1001.exr", or behind a word, where many renderers put it: "sh0100_comp1001.exr". Four digits
/// behind one or two letters are something else: "v0001", "1920x1080", "WA0001" of a phone. More of them end
/// with the frame: "v0010001".
bool StandsAtEnd(const NumberedName& name)
{
    const size_t wordLength = name.before.size() - (name.before.find_last_of("._- 0123456789") + 1);
    const bool isOther = (wordLength == 1 || wordLength == 2) && name.digits <= 4;
    return name.after.rfind('.') == 0 && !isOther && !IsTimeOfDay(name);
}

} // namespace

std::optional<NumberedName> FindFrameNumber(const std::string& fileName, const std::string& pattern)
{
    regex_t expression;
    if (regcomp(&expression, pattern.c_str(), REG_EXTENDED) != 0)
        return {};
    std::optional<NumberedName> found;
    const std::string withoutSigns = ReplaceSigns(fileName);
    regmatch_t match{};
    size_t begin = 0;
    while (begin < fileName.size() &&
           regexec(&expression, &withoutSigns[begin], 1, &match, begin > 0 ? REG_NOTBOL : 0) == 0) {
        const std::optional<NumberedName> name =
            TakeApart(fileName, withoutSigns, begin + match.rm_so, begin + match.rm_eo);
        if (name && (!found || StandsAtEnd(*name)))
            found = name;
        begin = name ? fileName.size() - name->after.size() : begin + std::max<size_t>(match.rm_eo, 1);
    }
    regfree(&expression);
    return found;
}

SequenceFiles::SequenceFiles(const std::string& path, const std::string& pattern, int knownFrames)
    : folder(GetParentDirectory(path)), first(FindFrameNumber(GetFileNameFromPath(path), pattern))
{
    if (knownFrames < 2 || (first && Has(1)))
        return;
    // The frames may also be missing here, and what has other digits may be a picture's other channels. These
    // are few, and while a sequence is being copied its last frames are not there yet.
    constexpr int mostChannels = 9;
    const std::optional<NumberedName> own =
        std::exchange(first, FindFrameNumber(GetFileNameFromPath(path), "[0-9]"));
    const int last = std::min(knownFrames, 100'000) - 1;
    if (own && !(first && (Has(last) || Has(std::min(last, mostChannels)))))
        first = own;
}

std::string SequenceFiles::GetPath(int frame) const
{
    return first ? JoinPath(folder, first->MakeName(first->number + frame)) : "";
}

bool SequenceFiles::Has(int frame) const
{
    return first && IsReadable(GetPath(frame));
}

int64_t SequenceFiles::GetSize(int frameCount) const
{
    int64_t size = 0;
    for (int frame = 0; frame < frameCount; ++frame) {
        const int64_t added = GetFileSize(GetPath(frame));
        if (added == 0)
            return 0;
        size += added;
    }
    return size;
}
