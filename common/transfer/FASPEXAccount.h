#pragma once

#include "common/transfer/FASPAccount.h"

#include <vector>

/// An Aspera Faspex service, where files travel as packages to people.
class FASPEXAccount : public FASPAccount
{
public:
    FASPEXAccount();
    const char* GetTypeName() const override { return "Faspex"; }
    std::shared_ptr<FileTransferAccount> Clone() const override
    {
        return std::make_shared<FASPEXAccount>(*this);
    }

    /// The file of the package that is called as the last component of `name`, else the first whose path
    /// holds that; empty when none does.
    std::string FindPackageFile(const std::string& name) const;

    std::vector<std::string> packageFiles; ///< the remote paths of the package's files, escaped

    // Of this run only: what the next package is sent with
    std::string packageTitle;
    std::string packageNote;
    std::vector<std::string> packageRecipients;
};
