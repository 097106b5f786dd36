/*
 * Puts together the distribution's name from the os-release files and the kernel's release from
 * uname; either may be missing.
 */
#include "common/preferences/SystemVersion.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"

#include <sys/utsname.h>

namespace
{

std::string GetDistribution()
{
    constexpr std::string_view key = "PRETTY_NAME=";
    // The second path is tried when the first cannot be read or has no such line.
    for (const char* path : {"/etc/os-release", "/usr/lib/os-release"}) {
        for (const std::string& line : SplitString(ReadWholeFile(path).value_or(""), '\n')) {
            if (!line.starts_with(key))
                continue;
            std::string name = ToValidUtf8(line.substr(key.size()));
            std::erase(name, '"');
            return name;
        }
    }
    return "";
}

} // namespace

std::string GetOSVersionText()
{
    utsname kernel{};
    const std::string release = uname(&kernel) == 0 ? kernel.release : "";
    // Trimming removes the space that stays when one part is empty.
    const std::string text = TrimWhiteSpace(GetDistribution() + " " + release);
    return text.empty() ? "unknown" : text;
}
