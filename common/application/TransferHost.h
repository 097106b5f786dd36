#pragma once

#include "common/foundations/UserPassword.h"
#include "common/transfer/ITransferHost.h"

#include <functional>
#include <optional>

struct URL;

/// The program as file transfers see it: the user's settings and passwords, the session's keys, and the
/// signals that tell the session and the windows. It is the host as long as it lives. GUI thread.
class TransferHost final : public ITransferHost
{
public:
    /// What only windows can do; handed in at start-up.
    struct Windows {
        /// The server has refused the log-in in the URL. Nothing when the user gives up.
        std::function<std::optional<UserPassword>(const URL&)> askUrlLogin;
        std::function<void()> faspexPackageReady;
        std::function<void(const std::vector<std::string>&)> faspexInvalidUsers;
        std::function<void(const std::vector<FaspexAddressBookEntry>&)> addressBookReady;
    };

    explicit TransferHost(Windows windows);
    ~TransferHost() override;
    TransferHost(const TransferHost&) = delete;
    TransferHost& operator=(const TransferHost&) = delete;

    TransferSettings Settings() override;
    bool FillSavedLogin(FileTransferAccount& account) override;
    bool GetUrlCredentials(FileTransferAccount& account) override;
    void LoginAccepted(const URL& url) override;
    void StreamStatusChanged(std::weak_ptr<IDataStream> stream) override;
    void DataTransferred(std::weak_ptr<IDataStream> stream) override;
    void BrowserStatusChanged(std::shared_ptr<IRemoteBrowser> browser) override;
    void AccountChanged(std::shared_ptr<FileTransferAccount> before,
                        std::shared_ptr<FileTransferAccount> now) override;
    void FaspexPackageReady() override;
    void FaspexInvalidUsers(std::vector<std::string> users) override;
    void AddressBookReady(std::vector<FaspexAddressBookEntry> entries) override;

private:
    const Windows windows;
};
