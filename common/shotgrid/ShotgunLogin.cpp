/*
 * Fills the ShotgunSession singleton from a password, a script key or a token that exists already.
 * Each way starts with Begin, which drops the former session and checks the address's scheme. The
 * first two then ask the site for its version and, once that answer has passed, for a session
 * token; a desktop token is taken over without waiting for the check. The outcome reaches the
 * owner through `report`. After NeedsCode the host and the user's password are still in place, so
 * SubmitTwoFactorCode can ask again.
 */
#include "common/shotgrid/ShotgunLogin.h"

#include "common/preferences/Preferences.h"
#include "common/shotgrid/ShotgunSession.h"
#include "common/trackers/ReplyValues.h"

namespace
{

using Result = ShotgunLogin::Result;

/// Sites put it at the top of their answer, or into its results.
const JSONValue& FindMember(const ShotgunReply& reply, const char* name)
{
    return reply.root.Child(name) ? Member(reply.root, name) : Member(reply.GetResults(), name);
}

// Goes by the site's error code. 102 stands for a locked account as well as for other refusals,
// and only the message's text tells them apart. A code that is not listed counts as a failed
// connection.
Result ReadRefusal(const ShotgunReply& reply)
{
    enum { Refused = 102, CodeNeeded = 106, SingleSignOnOnly = 108, IdentityServiceOnly = 110 };
    switch (reply.GetErrorCode()) {
    case CodeNeeded:
        return Result::NeedsCode;
    case Refused:
        return MemberText(reply.root, "message").find("is locked") == std::string::npos
                   ? Result::AuthenticationError
                   : Result::AccountLocked;
    case SingleSignOnOnly:
    case IdentityServiceOnly:
        return Result::AuthenticationError;
    default:
        return Result::ConnectionFailed;
    }
}

} // namespace

void ShotgunLogin::LoginWithPassword(const std::string& login, const std::string& password,
                                     const std::string& address)
{
    if (!Begin(address))
        return;
    // Only after Begin, whose Logout empties `user`.
    user = {login, password};
    SubmitTwoFactorCode("");
}

void ShotgunLogin::SubmitTwoFactorCode(const std::string& code)
{
    RequestSessionToken(ShotgunRequests::TokenForUser(user.login, user.password, code));
}

void ShotgunLogin::LoginWithApiKey(const std::string& scriptName, const std::string& key,
                                   const std::string& address)
{
    if (Begin(address))
        RequestSessionToken(ShotgunRequests::TokenForScript(scriptName, key));
}

void ShotgunLogin::LoginWithSessionToken(const std::string& token, const std::string& login,
                                         const std::string& address)
{
    if (!Begin(address))
        return;
    user.login = login;
    // Nothing has to follow the check here; it is made for the upload setting and for the failures
    // that it reports. Until the answer comes, s3DirectUploads is false, as Logout left it.
    CheckSite([] {});
    Succeed(token, true);
}

void ShotgunLogin::Logout()
{
    // An answer still under way could otherwise fill the session again through Succeed.
    network.CancelAll();
    user = {};
    ShotgunSession& session = ShotgunSession::GetInstance();
    session.loggedIn = session.s3DirectUploads = false;
    session.sessionToken.clear();
}

bool ShotgunLogin::Begin(const std::string& address)
{
    // Comes before the look at the address, so a bad one ends the former session too.
    Logout();
    host = address;
    const bool isWebAddress = host.starts_with("https://") || host.starts_with("http://");
    if (!isWebAddress)
        report(Result::BadAddress);
    return isWebAddress;
}

void ShotgunLogin::CheckSite(std::function<void()> next)
{
    network.CallWithoutLogin(host, ShotgunRequests::Info(), [this, next](const ShotgunReply& reply) {
        if (!reply.root.IsObject() || reply.root.Child("exception"))
            return report(Result::ConnectionFailed);
        ShotgunSession::GetInstance().s3DirectUploads =
            FindMember(reply, "s3_direct_uploads_enabled").GetBool();
        const JSONValue& version = FindMember(reply, "version");
        // Pairs compare the major number first: 5.3 and 6.0 pass, 5.2 and 4.9 do not.
        if (std::pair(Element(version, 0).GetInt(), Element(version, 1).GetInt()) <
            std::pair(oldestMajor, oldestMinor))
            return report(Result::SiteTooOld);
        next();
    });
}

void ShotgunLogin::RequestSessionToken(const ShotgunCall& call)
{
    CheckSite([this, call] {
        network.CallWithoutLogin(host, call, [this](const ShotgunReply& reply) {
            const std::string& token = FindMember(reply, "session_id").GetString();
            if (token.empty())
                report(ReadRefusal(reply));
            else
                Succeed(token, false);
        });
    });
}

void ShotgunLogin::Succeed(const std::string& token, bool isDesktopAppToken)
{
    ShotgunSession& session = ShotgunSession::GetInstance();
    session.host = host;
    session.sessionToken = token;
    // The exchange also drops the password, which no further step needs. After a log-in with a
    // script's key the name is empty, because Begin cleared it and nothing has set it since.
    session.userLogin = std::exchange(user, {}).login;
    session.isDesktopAppToken = isDesktopAppToken;
    session.loggedIn = true;
    // Comes last, so that whoever hears of it finds the session complete.
    report(Result::LoggedIn);
}

std::string GetSavedShotgunPassword(const std::string& host, const std::string& user)
{
    std::string name = user, password;
    if (!name.empty()) // an empty name would find anybody's
        Preferences::GetInstance().credentials.passwords.GetWithUser(host, name, password);
    return password;
}
