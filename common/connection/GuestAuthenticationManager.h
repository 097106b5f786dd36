#pragma once

#include "common/foundations/EncryptionKeys.h"
#include "common/foundations/ProxySettings.h"

#include <functional>
#include <optional>
#include <string>

/// The service's answer about a managed session.
struct ManagedSessionAnswer {
    enum Kind { Created = 0, Joined = 1, Checked = 2 };
    Kind kind = Created;
    /// "ok" is success, and nothing else; "error" also when the service was not reached.
    std::string code;
    /// Created: the managed session's key. Joined: the key to join, or the reason of the refusal (empty when
    /// there was no usable answer). Checked: "true" or "false".
    std::string value;
    std::optional<EncryptionKeys> keys; ///< with Created, for the session
};

/// Requests to the web service that keeps managed sessions: those whose guests must log in with a user name
/// and a password. They run one after another and end within 30 seconds. GUI thread.
class GuestAuthenticationManager
{
public:
    /// On the GUI thread, once for each request.
    using Handler = std::function<void(const ManagedSessionAnswer&)>;

    static GuestAuthenticationManager& GetInstance();

    /// The service's address, "https://host[:port]", and the proxy for the way there (without a host: none).
    void SetService(const std::string& webUrl, const ProxySettings& proxy);

    void CheckManagedSession(const std::string& sessionKey, Handler handler);
    void JoinManagedSession(const std::string& user, const std::string& password,
                            const std::string& sessionKey, Handler handler);
    void CreateManagedSession(const std::string& user, const std::string& password,
                              const std::string& sessionKey, Handler handler);
    void GetSessionKeys(const std::string& user, const std::string& password, Handler handler);

    // What the last finished request brought, and the key of the last one that had a key.
    const std::string& GetResponse() const { return resultCode; }
    const std::string& GetResult() const { return resultValue; }
    const std::string& GetCheckedSessionKey() const { return sessionKey; }

private:
    GuestAuthenticationManager() = default;
    void Post(ManagedSessionAnswer::Kind kind, const std::string& path, std::string form, Handler handler);

    std::string webUrl;
    ProxySettings proxy;
    std::string sessionKey, resultCode, resultValue;
};
