#pragma once

#include "common/transfer/FileTransferAccount.h"

/// A service that gives each viewer a copy with a watermark of their own.
class SafeStreamAccount : public FileTransferAccount
{
public:
    const char* GetTypeName() const override { return "SS"; }
    std::shared_ptr<FileTransferAccount> Clone() const override
    {
        return std::make_shared<SafeStreamAccount>(*this);
    }

    bool processing = false; ///< the service is still taking the media in
    std::string mediaId;     ///< the service's name of the media

    // Of this run only
    std::string sourceUrl;
    std::string watermarkTemplate;
};
