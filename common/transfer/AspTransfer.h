// Lists of files up or down with Aspera's own program, ascp.
#pragma once

#include "common/transfer/TransferControl.h"

#include <string>

/// The back-ends of Aspera accounts.
TransferResult SendByAspera(TransferControl& control);
TransferResult ReceiveByAspera(TransferControl& control);

/// Where ascp connects, and as who: from an Aspera account, or as a Faspex service tells it.
struct AsperaServer {
    std::string host;
    std::string user;
    std::string password;
    std::string token; ///< in place of the password
    int sshPort = 33001;
    int faspPort = 33001;
    bool usesCipher = false;
    std::string folder;        ///< the files' remote paths count from here
    std::string packageFolder; ///< with which the remote paths of a Faspex upload begin, and its destination
};

enum class AspDirection { Send, Receive };

/// Moves the stream's open files, which all have their remote paths. A pause ends the program, and it is
/// started again for the files that are left.
TransferResult AspTransfer(TransferControl& control, const AsperaServer& server, AspDirection direction);

/// Give each file that has none its remote path. Uploads get `prefix` and their names, made different where
/// they are equal.
void NameRemoteUploads(TransferControl& control, const std::string& prefix);
void NameRemoteDownloads(TransferControl& control);

/// Done when ascp can be found.
TransferResult CheckAscpInstalled();
