#include "common/transfer/CurlConnection.h"

#include "common/foundations/Text.h"
#include "common/transfer/FASPAccount.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/HTTPAccount.h"
#include "common/transfer/HostKeys.h"
#include "common/transfer/SFTPAccount.h"
#include "common/transfer/TransferLog.h"

#include <string_view>
#include <utility>

CurlConnection::CurlConnection(const ServerAccess& access) : access(access)
{
    GiveUpWhen([&access] { return access.IsCancelled(); });
    if (access.account->writeLog || access.settings.logAll) {
        Set(CURLOPT_VERBOSE, 1L);
        Set(CURLOPT_DEBUGFUNCTION, &OnLog);
        Set(CURLOPT_DEBUGDATA, this);
    }
}

// -- Where it leads -----------------------------------------------------------------------------------------

void CurlConnection::OpenAccountUrl(URL url)
{
    url.scheme = StringToLower(url.scheme);
    Protocol chosen = Protocol::Http;
    if (url.scheme == "ftp" || url.scheme == "ftps") {
        chosen = Protocol::Ftp;
        PrepareFtp(url);
    } else if (url.scheme == "sftp" || url.scheme == "fasp") {
        chosen = Protocol::Sftp;
        PrepareSftp(url);
    } else {
        PrepareHttp();
    }
    // Web servers count a name without a password as one more refused log-in of that user.
    if (!url.user.empty() && (chosen != Protocol::Http || !url.password.empty())) {
        Set(CURLOPT_USERNAME, url.user.c_str());
        Set(CURLOPT_PASSWORD, url.password.c_str());
    }
    Aim(chosen, url.ToString(false, chosen == Protocol::Http));
}

void CurlConnection::OpenWebAddress(const std::string& address)
{
    Aim(Protocol::Http, address);
    Set(CURLOPT_PROTOCOLS_STR, "http,https");
}

void CurlConnection::Aim(Protocol chosen, const std::string& address)
{
    protocol = chosen;
    SetUrl(address);
    if (IsHttp())
        Set(CURLOPT_PROTOCOLS_STR, "http,https"); // a redirect may lead from one to the other
    if (!access.account->useProxy || access.settings.proxy.host.empty())
        return;
    UseProxy(access.settings.proxy);
    // Without a tunnel the proxy would be asked to speak FTP itself, and its error page taken for the file.
    Set(CURLOPT_HTTPPROXYTUNNEL, address.starts_with("http://") ? 0L : 1L);
}

void CurlConnection::PrepareFtp(URL& url)
{
    const auto& account = dynamic_cast<const FTPAccount&>(*access.account);
    const bool usesTls = account.useTls || url.scheme == "ftps";
    url.scheme = usesTls && account.implicitTls ? "ftps" : "ftp";
    if (usesTls)
        Set(CURLOPT_USE_SSL, static_cast<long>(CURLUSESSL_ALL));
    // When the server connects, many a libcurl enciphers the commands alone and sends the film in the clear.
    isCalledBack = !account.passive && !usesTls;
    if (isCalledBack) {
        Set(CURLOPT_FTPPORT, "-");
        Set(CURLOPT_ACCEPTTIMEOUT_MS, 15'000L);
    }
    Set(CURLOPT_HEADERFUNCTION, &OnReply);
    Set(CURLOPT_HEADERDATA, this);
    Set(CURLOPT_FTP_USE_EPSV, static_cast<long>(account.extendedPassive));
    Set(CURLOPT_FTP_USE_EPRT, static_cast<long>(account.extendedPassive));
    if (!account.verifyCertificate)
        SkipCertificateChecks();
}

void CurlConnection::PrepareSftp(URL& url)
{
    if (const auto* const aspera = dynamic_cast<const FASPAccount*>(access.account.get()))
        url.port = aspera->sshPort;
    url.scheme = "sftp";
    sftpServer = url;
    Set(CURLOPT_SSH_AUTH_TYPES, static_cast<long>(CURLSSH_AUTH_PASSWORD | CURLSSH_AUTH_KEYBOARD));
    Set(CURLOPT_SSH_HOSTKEYFUNCTION, &OnHostKey);
    Set(CURLOPT_SSH_HOSTKEYDATA, this);
}

void CurlConnection::PrepareHttp()
{
    const auto& account = dynamic_cast<const HTTPAccount&>(*access.account);
    Set(CURLOPT_HTTPAUTH, CURLAUTH_ANY);
    Set(CURLOPT_FOLLOWLOCATION, 1L);
    if (!account.cookieLine.empty()) {
        Set(CURLOPT_COOKIEFILE, "");
        Set(CURLOPT_COOKIELIST, account.cookieLine.c_str());
    }
    if (!account.verifyCertificate)
        SkipCertificateChecks();
}

void CurlConnection::SkipCertificateChecks()
{
    Set(CURLOPT_SSL_VERIFYPEER, 0L);
    Set(CURLOPT_SSL_VERIFYHOST, 0L);
}

// -- Callbacks ----------------------------------------------------------------------------------------------

int CurlConnection::OnLog(CURL*, curl_infotype kind, char* text, size_t length, void* self)
{
    const ServerAccess& access = static_cast<CurlConnection*>(self)->access;
    if (kind == CURLINFO_TEXT || kind == CURLINFO_HEADER_IN || kind == CURLINFO_HEADER_OUT)
        WriteTransferLog(access.settings.desktopFolder, LocalFileName(access.account->url.fileName),
                         {text, length});
    return 0;
}

/// For libcurl the server is being connected to until the film's own connection stands. A server may take its
/// time for all the answers before that: libcurl would give up, and tell of another fault. That connection
/// itself has as long as the first one, since many a firewall swallows it.
size_t CurlConnection::OnReply(char* text, size_t, size_t length, void* self)
{
    CurlConnection& connection = *static_cast<CurlConnection*>(self);
    const std::string_view reply(text, length);
    const bool isConnectionNext = reply.starts_with("227") || reply.starts_with("229");
    curl_off_t microseconds = 0;
    curl_easy_getinfo(connection.Get(), CURLINFO_TOTAL_TIME_T, &microseconds);
    const auto seconds = static_cast<long>(microseconds / 1'000'000);
    connection.Set(CURLOPT_CONNECTTIMEOUT, isConnectionNext ? seconds + 30 : 600);
    connection.lastReply.assign(text, length);
    return length;
}

int CurlConnection::OnHostKey(void* self, int, const char* key, size_t length)
{
    CurlConnection& connection = *static_cast<CurlConnection*>(self);
    const URL& server = connection.sftpServer;
    const bool isSame =
        CheckHostKey(connection.access.settings.hostKeyFile, server.host, server.port, {key, length});
    const auto* const account = dynamic_cast<const SFTPAccount*>(connection.access.account.get());
    connection.isHostKeyRefused = !isSame && (!account || account->verifyCertificate);
    return connection.isHostKeyRefused ? CURLKHMATCH_MISMATCH : CURLKHMATCH_OK;
}

// -- How it has ended ---------------------------------------------------------------------------------------

static bool HasNotBeenCalledBack(const CurlHandle::Result& result)
{
    constexpr long noDataConnection = 425;
    return result.code == CURLE_FTP_PORT_FAILED || result.code == CURLE_FTP_ACCEPT_FAILED ||
           result.code == CURLE_FTP_ACCEPT_TIMEOUT ||
           (result.code != CURLE_OK && result.status == noDataConnection);
}

bool CurlConnection::IsServerFull(const Result& result) const
{
    if (result.code == CURLE_OK || IsHttp())
        return false;
    if (IsSftp()) // after the log-in
        return result.errorText.find("Unable to startup channel") != std::string::npos;
    const std::string reply = StringToLower(lastReply);
    const auto tellsOf = [&](const char* words) { return reply.find(words) != std::string::npos; };
    // 530 refuses a log-in, and only its text tells why.
    const bool isAboutNumber = tellsOf("maximum") || tellsOf("too many");
    return result.status == 421 ||
           (result.status == 530 && isAboutNumber && !tellsOf("attempt") && !tellsOf("fail"));
}

bool CurlConnection::IsAnswerMissing(const Result& result) const
{
    switch (result.code) {
    case CURLE_SEND_ERROR:
    case CURLE_RECV_ERROR:
    case CURLE_GOT_NOTHING:
    case CURLE_OPERATION_TIMEDOUT:
    case CURLE_PARTIAL_FILE:
    case CURLE_SSH:
        return !IsHttp() || result.status < 400;
    default:
        return IsServerFull(result); // one that takes us for idle says the same
    }
}

TransferResult CurlConnection::Judge(const Result& result) const
{
    if (result.code != CURLE_OK && access.IsCancelled())
        return TransferResult::Cancelled;
    if (isHostKeyRefused)
        return TransferResult::Failure("The server's host key has changed");
    if (IsHttp() && (result.status >= 400 || (result.code == CURLE_OK && result.status / 100 != 2))) {
        if (result.status == 401)
            return TransferResult::LoginRefused;
        const bool isMissing = result.status == 404 || result.status == 410;
        return TransferResult::Failure(isMissing ? fileNotOnServerText
                                                 : FormatText("The server answered %ld", result.status));
    }
    if (IsServerFull(result))
        return TransferResult::ServerBusy;
    if (isCalledBack && HasNotBeenCalledBack(result))
        return TransferResult::NotCalledBack;
    switch (result.code) {
    case CURLE_OK:
        return TransferResult::Done;
    case CURLE_LOGIN_DENIED:
        return TransferResult::LoginRefused;
    case CURLE_PEER_FAILED_VERIFICATION:
        return TransferResult::Failure("The server's certificate could not be verified");
    case CURLE_SSL_CONNECT_ERROR:
    case CURLE_USE_SSL_FAILED:
        if (IsHttp())
            break;
        return TransferResult::Failure("The server does not use SSL in this way");
    case CURLE_REMOTE_FILE_NOT_FOUND:
    case CURLE_REMOTE_ACCESS_DENIED:
        return TransferResult::Failure(fileNotOnServerText);
    case CURLE_UPLOAD_FAILED:
        return TransferResult::Failure(fileNotTakenText);
    case CURLE_PARTIAL_FILE:
        return TransferResult::Failure(connectionLostText);
    default:
        break;
    }
    // libcurl keeps the first text, and that of a server that connects to us is about its address.
    std::string text = isCalledBack ? curl_easy_strerror(result.code) : ToValidUtf8(result.errorText);
    text.erase(text.find_last_not_of(". \r\n") + 1);
    return TransferResult::Failure(text);
}

std::optional<bool> CurlConnection::HasFileOfSize(uint64_t size)
{
    Set(CURLOPT_UPLOAD, 0L);
    Set(CURLOPT_NOBODY, 1L);
    const Result result = Perform();
    if (result.code == CURLE_REMOTE_FILE_NOT_FOUND)
        return false;
    curl_off_t there = -1;
    curl_easy_getinfo(Get(), CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &there);
    if (result.code != CURLE_OK || there < 0)
        return std::nullopt;
    return static_cast<uint64_t>(there) == size;
}

TransferResult CurlConnection::CallService(const std::string& address, const JSONValue& body,
                                           JSONValue& answer)
{
    OpenWebAddress(address);
    AddHeader("Accept: application/json");
    if (!body.IsNull()) {
        AddHeader("Content-Type: application/json");
        SetBody(body.Serialize());
    }
    std::string text;
    if (TransferResult result = Judge(Fetch(text, size_t(64) << 20)); !result.IsDone())
        return result;
    std::optional<JSONValue> parsed = JSONValue::Parse(text);
    if (!parsed)
        return TransferResult::Failure(strangeAnswerText);
    answer = std::move(*parsed);
    return TransferResult::Done;
}

std::string GetAnswerText(const JSONValue& answer, std::string_view name)
{
    const JSONValue* const value = answer.Child(name);
    return value && value->IsNumber() ? FormatShortest(value->GetNumber())
                                      : ToValidUtf8(GetJSONString(value));
}
