#pragma once

#include "common/foundations/CurlHandle.h"
#include "common/foundations/JSONValue.h"
#include "common/foundations/URL.h"
#include "common/transfer/ServerAccess.h"

#include <cstdint>
#include <optional>
#include <string>

/// A libcurl handle for an account's server: with its proxy, its log and its way to be cancelled. On a
/// worker.
class CurlConnection : public CurlHandle
{
public:
    explicit CurlConnection(const ServerAccess& access);
    CurlConnection(CurlConnection&&) = delete; // the callbacks point to it

    /// Aims at a place on the account's FTP, SFTP or HTTP server, with the account's options and the log-in
    /// of `url`. For an Aspera account that is its SFTP side.
    void OpenAccountUrl(URL url);
    /// Aims at an http or https address, without a log-in. Other addresses make the request fail.
    void OpenWebAddress(const std::string& address);

    bool IsHttp() const { return protocol == Protocol::Http; }
    bool IsSftp() const { return protocol == Protocol::Sftp; }

    /// What the end of a request means for the user.
    TransferResult Judge(const Result& result) const;

    /// The server takes no further connection for now: of this user, of everybody, or of all behind one
    /// address. Many allow two.
    bool IsServerFull(const Result& result) const;

    /// The connection broke, or the server has hung up, before it said whether it has done what it was asked.
    bool IsAnswerMissing(const Result& result) const;

    /// Asks whether the file at which this is aimed has that size. Nothing when the server does not tell.
    std::optional<bool> HasFileOfSize(uint64_t size);

    /// A request to a web service: a POST of `body`, or a GET when that is null. A good answer that is no
    /// JSON is a failure.
    TransferResult CallService(const std::string& address, const JSONValue& body, JSONValue& answer);

private:
    enum class Protocol { Ftp, Sftp, Http };

    void Aim(Protocol chosen, const std::string& address);
    void PrepareFtp(URL& url);
    void PrepareSftp(URL& url);
    void PrepareHttp();
    void SkipCertificateChecks();

    static int OnLog(CURL*, curl_infotype kind, char* text, size_t length, void* self);
    static size_t OnReply(char* text, size_t, size_t length, void* self);
    static int OnHostKey(void* self, int type, const char* key, size_t length);

    const ServerAccess& access;
    Protocol protocol = Protocol::Http;
    std::string lastReply; ///< of an FTP server to a command
    URL sftpServer;
    bool isHostKeyRefused = false;
    bool isCalledBack = false; ///< the FTP server connects to us for the file's bytes
};

/// The text of a service's answer under `name`; a number is written out. Empty when there is neither.
std::string GetAnswerText(const JSONValue& answer, std::string_view name);
