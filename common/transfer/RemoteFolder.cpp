#include "common/transfer/RemoteFolder.h"

#include "common/foundations/Text.h"
#include "common/transfer/CurlConnection.h"

#include <utility>

RemoteFolder::RemoteFolder(CurlConnection& connection, URL place)
    : connection(connection), folder(std::move(place)), isFtp(StringToLower(folder.scheme).starts_with("ftp"))
{
    folder.fileName.clear();
    if (!folder.directory.starts_with('/'))
        folder.directory.insert(0, 1, '/');
}

/// SFTP's commands need the whole path. Those of FTP are sent once the folder has been entered.
std::string RemoteFolder::Name(const std::string& name) const
{
    if (isFtp)
        return (name.starts_with(' ') ? "./" : "") + name;
    std::string path = folder.directory + name;
    if (path.starts_with("/~/"))
        path.erase(0, 3); // in an address this is the user's own folder, in which the commands begin
    ReplaceAll(path, "\\", "\\\\");
    ReplaceAll(path, "\"", "\\\"");
    return "\"" + path + "\"";
}

CurlHandle::Result RemoteFolder::Delete(const std::string& name) const
{
    return Send({(isFtp ? "DELE " : "rm ") + Name(name)});
}

CurlHandle::Result RemoteFolder::Rename(const std::string& from, const std::string& to) const
{
    return isFtp ? Send({"RNFR " + Name(from), "RNTO " + Name(to)})
                 : Send({"rename " + Name(from) + " " + Name(to)});
}

/// libcurl leaves an FTP server that refuses a command, unless the command begins with "*". Connecting
/// again at once may fail, because the former connection still counts.
CurlHandle::Result RemoteFolder::Send(const std::vector<std::string>& commands) const
{
    curl_slist* list = nullptr;
    for (const std::string& command : commands)
        list = curl_slist_append(list, ((isFtp ? "*" : "") + command).c_str());
    const CURLoption moment = isFtp ? CURLOPT_PREQUOTE : CURLOPT_QUOTE;
    connection.OpenAccountUrl(folder);
    connection.Set(CURLOPT_NOBODY, 1L);
    connection.Set(moment, list);
    CurlHandle::Result result = connection.Perform();
    connection.Set(moment, static_cast<curl_slist*>(nullptr));
    curl_slist_free_all(list);
    if (isFtp && result.code == CURLE_OK && result.status >= 400)
        result.code = CURLE_QUOTE_ERROR;
    return result;
}
