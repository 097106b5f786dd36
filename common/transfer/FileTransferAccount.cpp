/*
 * Creates accounts by scheme from a single table and judges, from an account's scheme and marks,
 * what kind of media it holds. CreateAccountForURL gets an object of the right class from
 * MakeAccountForScheme, puts the URL into it and, for S3, works out the bucket. A new scheme needs
 * an entry in the table, and a place in HoldsPlainMedia if its servers hold media as it is.
 */
#include "common/transfer/FileTransferAccount.h"

#include "common/foundations/Text.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/HTTPAccount.h"
#include "common/transfer/S3Account.h"
#include "common/transfer/SFTPAccount.h"
#include "common/transfer/SafeStreamAccount.h"

namespace
{

template <class Account> std::shared_ptr<FileTransferAccount> Make()
{
    return std::make_shared<Account>();
}

// Only for classes with a useTls member. It lets two schemes share a class, with "ftps" and
// "https" differing from their plain forms in this one field.
template <class Account> std::shared_ptr<FileTransferAccount> MakeWithTls()
{
    const auto account = std::make_shared<Account>();
    account->useTls = true;
    return account;
}

struct Kind {
    std::string_view scheme;
    std::shared_ptr<FileTransferAccount> (*make)();
};

// The schemes must be in lower case here, since the lookup lowers only the name it is given.
constexpr Kind kinds[] = {
    {"ftp", Make<FTPAccount>},   {"ftps", MakeWithTls<FTPAccount>},   {"sftp", Make<SFTPAccount>},
    {"http", Make<HTTPAccount>}, {"https", MakeWithTls<HTTPAccount>}, {"s3", Make<S3Account>},
    {"fasp", Make<FASPAccount>}, {"faspex", Make<FASPEXAccount>},     {"ss", Make<SafeStreamAccount>}};

/// "bucket" and "bucket.s3.REGION.amazonaws.com" both name a bucket; requests need the second form.
void TakeBucketFromHost(S3Account& account)
{
    // "film.s3.eu-west-1.amazonaws.com" is cut at ".s3" and gives the bucket "film". For plain
    // "film" nothing is found, so substr takes it whole and the host is completed to
    // "film.s3.amazonaws.com". An empty host stays empty.
    const size_t domain = account.url.host.find(".s3");
    account.bucket = account.url.host.substr(0, domain);
    if (domain == std::string::npos && !account.bucket.empty())
        account.url.host += ".s3.amazonaws.com";
}

} // namespace

bool FileTransferAccount::HoldsPlainMedia() const
{
    const std::string scheme = StringToLower(url.scheme);
    return scheme == "http" || scheme == "https" || scheme == "ss" ||
           (hostsMedia && (scheme == "ftp" || scheme == "ftps"));
}

bool FileTransferAccount::MayDifferFromItem() const
{
    // Without a URL only encryptFiles counts, as there is no file elsewhere to differ.
    return encryptFiles || (!url.IsEmpty() && (skipContentCheck || HoldsPlainMedia()));
}

std::shared_ptr<FileTransferAccount> MakeAccountForScheme(std::string_view scheme)
{
    const std::string name = StringToLower(scheme);
    for (const Kind& kind : kinds)
        if (kind.scheme == name)
            return kind.make();
    return nullptr;
}

std::shared_ptr<FileTransferAccount> CreateAccountForURL(const URL& url)
{
    std::shared_ptr<FileTransferAccount> account = MakeAccountForScheme(url.scheme);
    if (!account)
        return nullptr;
    account->url = url;
    if (auto* const s3 = dynamic_cast<S3Account*>(account.get()))
        TakeBucketFromHost(*s3);
    return account;
}
