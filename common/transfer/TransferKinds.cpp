#include "common/transfer/TransferKinds.h"

#include "common/foundations/Text.h"
#include "common/transfer/AspTransfer.h"
#include "common/transfer/CurlTransfer.h"
#include "common/transfer/DataStream.h"
#include "common/transfer/FaspexTransfer.h"
#include "common/transfer/FileTransferAccount.h"
#include "common/transfer/PartUpload.h"
#include "common/transfer/RemoteBrowser.h"
#include "common/transfer/S3Transfer.h"
#include "common/transfer/SafeStreamTransfer.h"

#include <string_view>

namespace
{

TransferResult Refuse(TransferControl&)
{
    return TransferResult::Failure("No transfer handler for the URL protocol");
}

struct TransferKind {
    std::string_view scheme;
    TransferBackEnd send, receive;
    bool canBrowse;
};

constexpr TransferKind unknownKind = {"", Refuse, Refuse, false};
constexpr TransferKind transferKinds[] = {
    {"ftp", SendAsPart, ReceiveByCurl, true},
    {"ftps", SendAsPart, ReceiveByCurl, true},
    {"sftp", SendAsPart, ReceiveByCurl, true},
    {"http", SendByCurl, ReceiveByCurl, false},
    {"https", SendByCurl, ReceiveByCurl, false},
    {"s3", SendToS3, ReceiveFromS3, false},
    {"fasp", SendByAspera, ReceiveByAspera, true},
    {"faspex", SendByFaspex, ReceiveByFaspex, false},
    {"ss", SendToSafeStream, ReceiveFromSafeStream, false},
};

const TransferKind& FindKind(const FileTransferAccount& account)
{
    const std::string scheme = StringToLower(account.url.scheme);
    for (const TransferKind& kind : transferKinds)
        if (kind.scheme == scheme)
            return kind;
    return unknownKind;
}

/// A peer can give an item an address of another kind than its account. The back-ends rely on the class, so
/// the transfer then runs on an account of the address's class with the same common settings.
std::shared_ptr<FileTransferAccount> MatchScheme(const std::shared_ptr<FileTransferAccount>& account)
{
    const std::shared_ptr<FileTransferAccount> matching = CreateAccountForURL(account->url);
    if (!matching || std::string_view(matching->GetTypeName()) == account->GetTypeName())
        return account;
    matching->resume = account->resume;
    matching->writeLog = account->writeLog;
    matching->hostsMedia = account->hostsMedia;
    matching->encryptFiles = account->encryptFiles;
    matching->useProxy = account->useProxy;
    return matching;
}

} // namespace

std::shared_ptr<IDataStream> MakeSendDataStream(const std::shared_ptr<FileTransferAccount>& account)
{
    return std::make_shared<DataStream>(MatchScheme(account), DataStream::Direction::Send,
                                        FindKind(*account).send);
}

std::shared_ptr<IDataStream> MakeReceiveDataStream(const std::shared_ptr<FileTransferAccount>& account)
{
    return std::make_shared<DataStream>(MatchScheme(account), DataStream::Direction::Receive,
                                        FindKind(*account).receive);
}

std::shared_ptr<IRemoteBrowser> CreateRemoteBrowser(const std::shared_ptr<FileTransferAccount>& account)
{
    return std::make_shared<RemoteBrowser>(FindKind(*account).canBrowse ? MatchScheme(account) : nullptr);
}
