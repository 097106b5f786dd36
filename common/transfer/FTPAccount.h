#pragma once

#include "common/transfer/FileTransferAccount.h"

/// ftp and ftps.
class FTPAccount : public FileTransferAccount
{
public:
    const char* GetTypeName() const override { return "FTP"; }
    std::shared_ptr<FileTransferAccount> Clone() const override
    {
        return std::make_shared<FTPAccount>(*this);
    }

    bool useTls = false;
    bool implicitTls = true; ///< TLS from the first byte, else after a command
    bool passive = true;
    bool extendedPassive = true;
    bool verifyCertificate = true;
};
