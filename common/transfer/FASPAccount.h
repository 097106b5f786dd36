/*
 * Holds the settings of an Aspera transfer as plain values with defaults, on top of the common
 * account fields; Clone uses the copy constructor, so a member added here is copied along without
 * further code.
 */
#pragma once

#include "common/transfer/FileTransferAccount.h"

/// An Aspera server.
class FASPAccount : public FileTransferAccount
{
public:
    const char* GetTypeName() const override { return "Aspera"; }
    std::shared_ptr<FileTransferAccount> Clone() const override
    {
        return std::make_shared<FASPAccount>(*this);
    }

    enum Policy { Fixed = 0, High = 1, Fair = 2, Low = 3 };

    int targetRate = 50000; ///< kbit/s, as the next
    int minimumRate = 5000;
    int policy = High;
    int encryption = 0; ///< 0 none, else AES-128
    int sshPort = 33001;
    bool autodetectBandwidth = false;
    bool writeAsperaLog = false;
};
