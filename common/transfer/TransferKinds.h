// The way into this folder: streams and browsers for an account, chosen by the scheme of its URL.
//
//     const auto stream = MakeReceiveDataStream(account);
//     stream->AddFile(localPath);
//     stream->Start(); // the ITransferHost hears how it goes
#pragma once

#include <memory>

class FileTransferAccount;
class IDataStream;
class IRemoteBrowser;

/// Never null: for a scheme that the program does not know the stream ends in an Error when it starts.
std::shared_ptr<IDataStream> MakeSendDataStream(const std::shared_ptr<FileTransferAccount>& account);
std::shared_ptr<IDataStream> MakeReceiveDataStream(const std::shared_ptr<FileTransferAccount>& account);

/// GUI thread. A browser of the folder that the account's URL names now. Only FTP, SFTP and Aspera servers
/// can be browsed: for others it has the status Error.
std::shared_ptr<IRemoteBrowser> CreateRemoteBrowser(const std::shared_ptr<FileTransferAccount>& account);
