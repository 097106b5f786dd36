/*
 * Sets the defaults of a new Faspex account and looks up a package's file by the last component of
 * a path.
 */
#include "common/transfer/FASPEXAccount.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"

FASPEXAccount::FASPEXAccount()
{
    name = "New Account";
    resume = true;
}

std::string FASPEXAccount::FindPackageFile(const std::string& name) const
{
    const std::string fileName = GetFileNameFromPath(name);
    if (fileName.empty())
        return {};
    // An exact match anywhere beats an earlier partial one: for "a.mov", "x/a.mov" wins over
    // "x/ba.mov" before it.
    for (const std::string& file : packageFiles)
        if (GetFileNameFromPath(UrlDecode(file)) == fileName)
            return file;
    for (const std::string& file : packageFiles)
        if (UrlDecode(file).find(fileName) != std::string::npos)
            return file;
    return {};
}
