#pragma once

#include "common/transfer/FileTransferAccount.h"

#include <ctime>

class S3Account : public FileTransferAccount
{
public:
    const char* GetTypeName() const override { return "S3"; }
    std::shared_ptr<FileTransferAccount> Clone() const override { return std::make_shared<S3Account>(*this); }

    /// Where requests go: the URL's host, or the region's own where that is the service's general one, which
    /// does not lead to buckets in the newer regions.
    std::string GetRequestHost() const;

    /// Puts a signature into the URL with which anybody can fetch the file for an hour. Needs the secret.
    void SignLink(time_t now);

    std::string bucket;
    std::string keyId;
    std::string region;
    std::string secretAccessKey; ///< never stored here, but among the saved passwords under bucket and key id
};

/// The query that lets one request for the account's URL pass for `seconds`. Without a region it is a
/// signature of version 2, else of version 4.
std::string SignS3Query(const S3Account& account, const std::string& method, time_t now, int seconds);
