#pragma once

#include "common/transfer/FileTransferAccount.h"

class SFTPAccount : public FileTransferAccount
{
public:
    const char* GetTypeName() const override { return "SFTP"; }
    std::shared_ptr<FileTransferAccount> Clone() const override
    {
        return std::make_shared<SFTPAccount>(*this);
    }

    bool verifyCertificate = true; ///< compares the host's key with the one seen before
};
