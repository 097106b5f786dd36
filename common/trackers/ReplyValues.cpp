#include "common/trackers/ReplyValues.h"

#include "common/foundations/Text.h"

#include <cstring>
#include <ctime>

namespace
{

const JSONValue& Null()
{
    static const JSONValue null;
    return null;
}

} // namespace

JSONValue ParseReply(std::string_view text)
{
    return JSONValue::Parse(text).value_or(JSONValue());
}

const JSONValue& Member(const JSONValue& object, std::string_view name)
{
    const JSONValue* const member = object.Child(name);
    return member ? *member : Null();
}

const JSONValue& Element(const JSONValue& array, size_t index)
{
    return index < array.GetArray().size() ? array.GetArray()[index] : Null();
}

std::string MemberText(const JSONValue& object, std::string_view name)
{
    return ToValidUtf8(Member(object, name).GetString());
}

std::optional<int64_t> ParseTrackerDate(const std::string& text)
{
    std::tm time{}, zone{};
    const char* rest = strptime(text.c_str(), "%Y-%m-%d", &time);
    if (rest && *rest)
        rest = strptime(rest, "T%H:%M:%S", &time);
    if (!rest)
        return std::nullopt;
    if (*rest == '.')
        rest += 1 + std::strspn(rest + 1, "0123456789");
    const long east = strptime(rest, "%z", &zone) ? zone.tm_gmtoff : 0;
    return timegm(&time) - east;
}

std::string FormatTrackerDate(int64_t seconds)
{
    const std::time_t instant = seconds;
    std::tm local{};
    tzset();
    if (!localtime_r(&instant, &local))
        return "";
    return FormatText("%02d/%02d/%02d %02d:%02d", local.tm_mday, local.tm_mon + 1, local.tm_year % 100,
                      local.tm_hour, local.tm_min);
}
