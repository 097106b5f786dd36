// What file transfers need of the program around them.
#pragma once

#include "common/foundations/EncryptionKeys.h"
#include "common/foundations/ProxySettings.h"
#include "common/transfer/FaspexAddressBookEntry.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class FileTransferAccount;
class IDataStream;
class IRemoteBrowser;
struct URL;

/// A copy, taken on the GUI thread when a stream or a browser starts.
struct TransferSettings {
    ProxySettings proxy; ///< for the accounts that ask for it
    EncryptionKeys keys;
    bool offline = false; ///< nothing is enciphered then
    bool logAll = false;  ///< also for accounts that ask for no log
    std::string desktopFolder;
    std::string tempFolder;
    std::string hostKeyFile; ///< the keys of the SFTP servers met so far
    std::string watermarkConfig;
    std::string watermarkText;
};

/// The program implements it, tests give their own. Every call comes on the GUI thread.
class ITransferHost
{
public:
    virtual ~ITransferHost() = default;

    virtual TransferSettings Settings() = 0;

    /// Puts the stored log-in for the account's server into the account, without asking anybody. False when
    /// there is none.
    virtual bool FillSavedLogin(FileTransferAccount& account) = 0;
    /// The server has refused the log-in in the account's URL: puts another one there, a stored one or else
    /// the user's answer. `loginAttempts` tells how often this was called before. False when the user
    /// declines.
    virtual bool GetUrlCredentials(FileTransferAccount& account) = 0;
    /// The server has accepted the log-in in the URL, which GetUrlCredentials has given. Any other one would
    /// be refused again if it were remembered.
    virtual void LoginAccepted(const URL& url) = 0;

    virtual void StreamStatusChanged(std::weak_ptr<IDataStream> stream) = 0;
    virtual void DataTransferred(std::weak_ptr<IDataStream> stream) = 0; ///< ten times a second at most
    virtual void BrowserStatusChanged(std::shared_ptr<IRemoteBrowser> browser) = 0;
    /// The account of a stream's items has learned something that the other participants need: `now` is to
    /// take its place.
    virtual void AccountChanged(std::shared_ptr<FileTransferAccount> before,
                                std::shared_ptr<FileTransferAccount> now) = 0;

    /// Once for every Faspex upload: its package is set up, or never will be.
    virtual void FaspexPackageReady() = 0;
    /// A Faspex upload was cancelled, since the server does not know these recipients.
    virtual void FaspexInvalidUsers(std::vector<std::string> users) = 0;
    virtual void AddressBookReady(std::vector<FaspexAddressBookEntry> entries) = 0;
};

/// GUI thread. Without a host nobody is told or asked anything.
void SetTransferHost(ITransferHost* host);
ITransferHost* GetTransferHost();

/// Any thread: the call is made later on the GUI thread, if there is a host then.
void TellTransferHost(std::function<void(ITransferHost&)> call);

/// At the end of the program: every transfer and listing gives up, until a host is set again.
void CancelAllTransfers();
bool AreAllTransfersCancelled();
