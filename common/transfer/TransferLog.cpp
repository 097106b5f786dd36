#include "common/transfer/TransferLog.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <fstream>
#include <iomanip>
#include <mutex>

namespace
{

bool MayHoldSecret(const std::string& line)
{
    constexpr std::array words = {"authorization", "cookie", "x-api-"};
    const std::string lower = StringToLower(line);
    return line.find("PASS") != std::string::npos || std::ranges::any_of(words, [&](const char* word) {
               return lower.find(word) != std::string::npos;
           });
}

} // namespace

void WriteTransferLog(const std::string& desktopFolder, const std::string& subject, std::string_view text)
{
    const time_t now = std::time(nullptr);
    tm local{};
    localtime_r(&now, &local);

    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    std::ofstream log(JoinPath(desktopFolder, "quorvaneTransferLog.txt"), std::ios::app);
    for (const std::string& line : SplitStringOnAny(text, "\r\n"))
        if (!MayHoldSecret(line))
            log << std::put_time(&local, "%F %T ") << subject << ": " << line.substr(0, line.find('?'))
                << '\n';
}
