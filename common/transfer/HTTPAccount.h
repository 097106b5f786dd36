/*
 * Adds only two TLS settings to the common account fields; MakeAccountForScheme turns useTls on
 * for "https".
 */
#pragma once

#include "common/transfer/FileTransferAccount.h"

/// http and https.
class HTTPAccount : public FileTransferAccount
{
public:
    const char* GetTypeName() const override { return "HTTP"; }
    std::shared_ptr<FileTransferAccount> Clone() const override
    {
        return std::make_shared<HTTPAccount>(*this);
    }

    bool useTls = false;
    bool verifyCertificate = true;
};
