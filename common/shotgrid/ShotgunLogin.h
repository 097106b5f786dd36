#pragma once

#include "common/shotgrid/ShotgunNetwork.h"

#include <functional>
#include <string>
#include <utility>

/// Logs in to a site in one of three ways, and fills ShotgunSession. `host` is the site's address with its
/// scheme. GUI thread.
class ShotgunLogin
{
public:
    enum class Result {
        LoggedIn,
        NeedsCode, ///< go on with SubmitTwoFactorCode
        AuthenticationError,
        AccountLocked,
        ConnectionFailed,
        BadAddress, ///< neither http nor https
        SiteTooOld,
    };
    static constexpr int oldestMajor = 5, oldestMinor = 3;

    explicit ShotgunLogin(std::function<void(Result)> report) : report(std::move(report)) {}

    void LoginWithPassword(const std::string& login, const std::string& password, const std::string& host);
    void SubmitTwoFactorCode(const std::string& code);
    void LoginWithApiKey(const std::string& scriptName, const std::string& key, const std::string& host);
    /// With the desktop application's token. That counts as logged in at once; a failure is reported after
    /// it.
    void LoginWithSessionToken(const std::string& token, const std::string& login, const std::string& host);
    void Logout();

private:
    bool Begin(const std::string& address);
    void CheckSite(std::function<void()> next);
    void RequestSessionToken(const ShotgunCall& call);
    void Succeed(const std::string& token, bool isDesktopAppToken);

    const std::function<void(Result)> report;
    std::string host;
    struct {
        std::string login, password;
    } user; ///< kept while the site may still ask for a code
    ShotgunNetwork network{ShotgunPriority::Browser};
};

/// The password that was saved for this site and this user; empty when there is none.
std::string GetSavedShotgunPassword(const std::string& host, const std::string& user);
