#pragma once

#include "common/foundations/CurlHandle.h"
#include "common/foundations/URL.h"

#include <string>
#include <vector>

class CurlConnection;

/// What is done to files in one folder of an FTP or SFTP server, by names that IsPlainRemoteName accepts. The
/// connection may carry files before and after: servers allow few connections at once. On a worker.
class RemoteFolder
{
public:
    RemoteFolder(CurlConnection& connection, URL place); ///< the folder of the file that `place` names

    /// CURLE_QUOTE_ERROR when the server refuses.
    CurlHandle::Result Delete(const std::string& name) const;
    /// Many SFTP servers refuse when there is a file of the new name, most FTP servers replace it.
    CurlHandle::Result Rename(const std::string& from, const std::string& to) const;

private:
    std::string Name(const std::string& name) const; ///< as a command needs it
    CurlHandle::Result Send(const std::vector<std::string>& commands) const;

    CurlConnection& connection;
    URL folder;
    const bool isFtp; ///< else SFTP
};
