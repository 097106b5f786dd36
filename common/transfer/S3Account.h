#pragma once

#include "common/transfer/FileTransferAccount.h"

class S3Account : public FileTransferAccount
{
public:
    const char* GetTypeName() const override { return "S3"; }
    std::shared_ptr<FileTransferAccount> Clone() const override { return std::make_shared<S3Account>(*this); }

    std::string bucket;
    std::string keyId;
    std::string region;
    std::string secretAccessKey; ///< never stored here, but among the saved passwords under bucket and key id
};
