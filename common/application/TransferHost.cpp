#include "common/application/TransferHost.h"

#include "common/application/ApplicationInterface.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/operations/SessionController.h"
#include "common/operations/Transfers.h"
#include "common/operations/Watermarks.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/SessionState.h"
#include "common/transfer/S3Account.h"

#include <utility>

namespace
{

/// For an empty user name the server's first.
std::optional<UserPassword> FindSaved(const std::string& server, const std::string& user)
{
    UserPassword login{user, ""};
    if (App().credentials.passwords.GetWithUser(server, login.user, login.password))
        return login;
    return std::nullopt;
}

bool PutLogin(URL& url, const std::optional<UserPassword>& login)
{
    if (login) {
        url.user = login->user;
        url.password = login->password;
    }
    return login.has_value();
}

/// The saved log-in, then the one remembered for this run. Each has its turn once, and counts as an attempt.
std::optional<UserPassword> TakeStoredLogin(FileTransferAccount& account)
{
    const std::string server = account.url.GetServerAddress();
    const std::optional<UserPassword> own = FindSaved(server, account.url.user);
    const std::optional<UserPassword> stored[] = {own ? own : FindSaved(server, ""),
                                                  App().credentials.GetRemembered(server)};
    const UserPassword refused{account.url.user, account.url.password};
    for (int& turn = account.loginAttempts; turn < 2; ++turn)
        if (stored[turn] && stored[turn] != refused)
            return stored[turn];
    return std::nullopt;
}

} // namespace

TransferHost::TransferHost(Windows windows) : windows(std::move(windows))
{
    SetTransferHost(this);
}

TransferHost::~TransferHost()
{
    SetTransferHost(nullptr);
}

TransferSettings TransferHost::Settings()
{
    const ApplicationPreferences preferences = App().preferences.Copy();
    TransferSettings settings;
    settings.proxy = App().preferences.GetLocalProxy();
    settings.keys = App().session.GetSessionState()->encryptionKeys.Copy();
    settings.offline = App().session.IsOffline();
    settings.logAll = preferences.LogAllFileTransfers;
    settings.desktopFolder = GetDesktopDirectory();
    settings.tempFolder = GetTempDirectory();
    settings.hostKeyFile = JoinPath(GetUserConfigFolder(), "host-keys");
    settings.watermarkConfig = GetSafeStreamConfigText(preferences.WatermarkConfig2);
    settings.watermarkText = preferences.WatermarkCompanyName;
    return settings;
}

bool TransferHost::FillSavedLogin(FileTransferAccount& account)
{
    if (auto* const s3 = dynamic_cast<S3Account*>(&account)) {
        if (s3->secretAccessKey.empty())
            s3->secretAccessKey = FindSavedS3Secret(*s3);
        return !s3->secretAccessKey.empty();
    }
    URL& url = account.url;
    if (PutLogin(url, FindSaved(url.GetServerAddress(), url.user)))
        return true;
    const std::optional<UserPassword> remembered = App().credentials.GetRemembered(url.GetServerAddress());
    return remembered && (url.user.empty() || url.user == remembered->user) && PutLogin(url, remembered);
}

bool TransferHost::GetUrlCredentials(FileTransferAccount& account)
{
    if (PutLogin(account.url, TakeStoredLogin(account)))
        return true;
    const std::optional<UserPassword> typed = windows.askUrlLogin(account.url);
    if (!typed)
        return false;
    return PutLogin(account.url, UserPassword{TrimWhiteSpace(typed->user), TrimWhiteSpace(typed->password)});
}

void TransferHost::LoginAccepted(const URL& url)
{
    if (url.user.empty() || url.password.empty())
        return;
    const std::string server = url.GetServerAddress();
    const bool isToBeSaved = App().preferences->saveUsernamePassword;
    if (!isToBeSaved || !App().credentials.passwords.Set(server, url.user, url.password))
        App().credentials.RememberCredentials(server, {url.user, url.password});
}

void TransferHost::StreamStatusChanged(std::weak_ptr<IDataStream> stream)
{
    SignalCentre::GetInstance().DataStreamStatus(stream);
}

void TransferHost::DataTransferred(std::weak_ptr<IDataStream> stream)
{
    SignalCentre::GetInstance().DataTransferred(stream);
}

void TransferHost::BrowserStatusChanged(std::shared_ptr<IRemoteBrowser> browser)
{
    SignalCentre::GetInstance().RemoteBrowserStatus(browser);
}

void TransferHost::AccountChanged(std::shared_ptr<FileTransferAccount> before,
                                  std::shared_ptr<FileTransferAccount> now)
{
    App().session.GetSessionController()->GetTransfers().ReplaceAccount(before, now);
}

void TransferHost::FaspexPackageReady()
{
    windows.faspexPackageReady();
}

void TransferHost::FaspexInvalidUsers(std::vector<std::string> users)
{
    windows.faspexInvalidUsers(users);
}

void TransferHost::AddressBookReady(std::vector<FaspexAddressBookEntry> entries)
{
    windows.addressBookReady(entries);
}
