#pragma once

#include "common/foundations/ProxySettings.h"

#include <curl/curl.h>

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

/// Owns a libcurl easy handle with its header list and form, and starts with what every request of the
/// program needs: no signals, certificate chain and host name checked, 30 s to connect, 60 s without a byte
/// to give up, a sign of life each minute, no proxy whatever the environment says, only the URL's own
/// protocol, redirects only to http and https, when they are followed at all (CURLOPT_FOLLOWLOCATION).
///
/// Settings and tokens are copied in before the job is queued; none is read on the worker.
class CurlHandle
{
public:
    CurlHandle();
    ~CurlHandle();
    CurlHandle(CurlHandle&&) noexcept;
    CurlHandle& operator=(CurlHandle&&) noexcept;

    /// The file that servers' certificates are checked against: set once at start-up, before the first
    /// handle.
    static void SetCaFile(const std::string& path);

    template <class Value> void Set(CURLoption option, Value value)
    {
        curl_easy_setopt(handle, option, value);
    }
    void SetUrl(const std::string& url);
    void AddHeader(const std::string& line);
    /// For texts from outside. The header ends at the first line break, which would begin another one.
    void AddHeader(const std::string& name, const std::string& value);
    void SetBody(std::string body); ///< makes it a POST
    /// A part of a multipart form; with a file name the content is sent as that file.
    void AddFormField(const std::string& name, const std::string& content, const std::string& fileName = "",
                      const std::string& contentType = "");
    /// A file that can't be read makes Perform fail.
    void AddFormFile(const std::string& name, const std::string& path, const std::string& contentType = "");
    void UseProxy(const ProxySettings& proxy);
    /// Asked on the transfer's thread, at least once a second: true breaks the transfer off.
    void GiveUpWhen(std::function<bool()> condition);
    CURL* Get() { return handle; }

    struct Result {
        CURLcode code = CURLE_OK;
        long status = 0;       ///< of the server's answer
        std::string errorText; ///< for the log, without addresses
        bool Ok() const { return code == CURLE_OK && status < 400; }
    };
    Result Perform();
    /// Performs and collects the answer's body, at most `limit` bytes: more is a failure.
    Result Fetch(std::string& body, size_t limit = size_t(256) << 20);

private:
    curl_mimepart* AddPart(const std::string& name, const std::string& contentType);

    CURL* handle = nullptr;
    curl_slist* headers = nullptr;
    curl_mime* form = nullptr;
    std::unique_ptr<std::function<bool()>> giveUp;
    CURLcode prepared = CURLE_OK; ///< why the request can't be sent as it was meant
};
