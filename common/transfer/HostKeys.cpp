/*
 * Accepts an unknown server's key and stores its hash; from then on only the same key passes for
 * that host and port.
 */
#include "common/transfer/HostKeys.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"

#include <mutex>

bool CheckHostKey(const std::string& file, const std::string& host, int port, std::string_view key)
{
    // The space at the end keeps port 22 from matching a line for port 2222.
    const std::string server = UrlEncode(StringToLower(host)) + " " + std::to_string(port) + " ";
    const std::string wanted = server + HashHex(HashKind::Sha256, key);

    static std::mutex mutex;
    // Held from reading to writing, so that two threads meeting new servers cannot overwrite each
    // other's lines.
    const std::lock_guard lock(mutex);
    std::string kept;
    for (const std::string& line : SplitStringOnAny(ReadWholeFile(file).value_or(""), "\r\n")) {
        if (line.starts_with(server))
            return line == wanted;
        kept += line + "\n";
    }
    if (!file.empty() && !WritePrivateFile(file, kept + wanted + "\n"))
        LogLine("The key of an SFTP server could not be stored in " + file);
    return true;
}
