/*
 * Turns questions about managed sessions into HTTPS form posts and their JSON replies into a
 * ManagedSessionAnswer. The request methods build a form and hand it to Post, which queues the
 * request; when the reply comes, ReadAnswer interprets it by kind, the results are stored, and the
 * handler is called. SetService has to come first, because Post joins the path to the address kept
 * there.
 */
#include "common/connection/GuestAuthenticationManager.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/JSONValue.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/WebRequest.h"

#include <initializer_list>
#include <utility>

namespace
{
/// Seconds. A box without a button waits for most of these answers, and a service that is down must not keep
/// each guest for as long as a busy one may.
constexpr long connectLimit = 8, timeLimit = 30;

std::string MakeForm(std::initializer_list<std::pair<const char*, std::string>> fields)
{
    // Only the values are encoded: an & within a password would otherwise begin a new field. The
    // result looks like username=ann&password=x.
    std::string form;
    for (const auto& [name, value] : fields)
        form += (form.empty() ? "" : "&") + std::string(name) + "=" + UrlEncode(value, true);
    return form;
}

ManagedSessionAnswer ReadAnswer(ManagedSessionAnswer::Kind kind, const WebRequest::Reply& reply)
{
    ManagedSessionAnswer answer;
    answer.kind = kind;
    // Stays when the transfer fails or the body does not parse; otherwise the service's own code
    // replaces it.
    answer.code = "error";
    const auto json = reply.result.code == CURLE_OK ? JSONValue::Parse(reply.body) : std::nullopt;
    const auto read = [&](const char* name) { return json ? GetJSONString(json->Child(name)) : ""; };
    if (json)
        answer.code = read("response_code");
    const bool ok = answer.code == "ok";
    switch (kind) {
    case ManagedSessionAnswer::Checked:
        // Anything but a clear yes counts as no, so a failed request gives "false" with the code
        // "error".
        answer.value = ok && read("response") == "true" ? "true" : "false";
        break;
    case ManagedSessionAnswer::Joined:
        answer.value = read(ok ? "quorvane_session_key" : "response");
        break;
    default:
        // GetSessionKeys uses this kind, too. After a failure `keys` stays without a value, so
        // callers must look before they use it.
        if (ok) {
            answer.value = read("managed_session_key");
            answer.keys = EncryptionKeys{read("session_ivec"), read("session_ckey")};
        }
    }
    return answer;
}

JobQueue& GetQueue()
{
    // Allocated and not deleted, so no destructor runs for it at exit, when a request could still
    // be under way.
    static JobQueue& queue = *new JobQueue(1); // lives as long as the program
    return queue;
}
} // namespace

GuestAuthenticationManager& GuestAuthenticationManager::GetInstance()
{
    static GuestAuthenticationManager manager;
    return manager;
}

void GuestAuthenticationManager::SetService(const std::string& url, const ProxySettings& changed)
{
    webUrl = url;
    proxy = changed;
}

void GuestAuthenticationManager::CheckManagedSession(const std::string& key, Handler handler)
{
    // Kept at once, while the results change only when the reply comes, so the key may belong to a
    // later request than they do.
    sessionKey = key;
    Post(ManagedSessionAnswer::Checked, "/api/ismanaged/", MakeForm({{"session_key", key}}),
         std::move(handler));
}

void GuestAuthenticationManager::JoinManagedSession(const std::string& user, const std::string& password,
                                                    const std::string& key, Handler handler)
{
    sessionKey = key;
    Post(ManagedSessionAnswer::Joined, "/api/joinsession/",
         MakeForm({{"username", user}, {"password", password}, {"managed_session_key", key}}),
         std::move(handler));
}

void GuestAuthenticationManager::CreateManagedSession(const std::string& user, const std::string& password,
                                                      const std::string& key, Handler handler)
{
    sessionKey = key;
    Post(ManagedSessionAnswer::Created, "/api/createmanagedsession/",
         MakeForm({{"username", user}, {"password", password}, {"quorvane_session_key", key}}),
         std::move(handler));
}

void GuestAuthenticationManager::GetSessionKeys(const std::string& user, const std::string& password,
                                                Handler handler)
{
    Post(ManagedSessionAnswer::Created, "/api/getkeys/",
         MakeForm({{"username", user}, {"password", password}}), std::move(handler));
}

void GuestAuthenticationManager::Post(ManagedSessionAnswer::Kind kind, const std::string& path,
                                      std::string form, Handler handler)
{
    CurlHandle request;
    request.SetUrl(webUrl + path);
    request.Set(CURLOPT_PROTOCOLS_STR, "https"); // passwords travel here
    request.Set(CURLOPT_CONNECTTIMEOUT, connectLimit);
    // Covers the whole transfer: a connect of 8 seconds leaves 22 for the rest.
    request.Set(CURLOPT_TIMEOUT, timeLimit);
    request.SetBody(std::move(form));
    request.UseProxy(proxy);
    WebRequest::Submit(GetQueue(), std::move(request),
                       [this, kind, handler = std::move(handler)](const WebRequest::Reply& reply) {
                           const ManagedSessionAnswer answer = ReadAnswer(kind, reply);
                           // Stored before the handler runs, so that it can use the getters. A
                           // check leaves the code empty and tells its outcome by the value alone.
                           resultCode = kind == ManagedSessionAnswer::Checked ? "" : answer.code;
                           resultValue = answer.value;
                           if (handler)
                               handler(answer);
                       });
}
