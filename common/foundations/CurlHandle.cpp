/*
 * Wraps a libcurl easy handle together with the header list, form and callback that libcurl only
 * points to, so that they live as long as it does. The constructor sets the defaults, callers add
 * address, headers and body or form, and Perform or Fetch runs the transfer on the calling thread.
 * A failure noted during preparation makes Perform return without starting. The path of the
 * certificate file is shared by the process and read when a handle is made, so SetCaFile does not
 * reach handles that exist already.
 */
#include "common/foundations/CurlHandle.h"

#include "common/foundations/BrokenPipeGuard.h"

#include <array>
#include <mutex>

namespace
{

/// Once for the process, before any other thread uses libcurl.
void StartLibrary()
{
    static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
    (void)started;
}

struct CaFile {
    std::mutex mutex;
    std::string path;
};

CaFile& GetCaFile()
{
    static CaFile& file = *new CaFile;
    return file;
}

/// Without it libcurl prints answers to the standard output.
size_t Discard(char*, size_t size, size_t count, void*)
{
    return size * count;
}

struct Collector {
    std::string& body;
    size_t limit;
    bool isFull = false;
};

size_t Collect(char* data, size_t size, size_t count, void* target)
{
    auto& collector = *static_cast<Collector*>(target);
    const size_t length = size * count;
    // Subtracting cannot wrap, as the body starts empty and never outgrows the limit. With a limit
    // of 100 and 90 bytes stored, 10 more fit and 11 are refused.
    if (length > collector.limit - collector.body.size()) {
        collector.isFull = true;
        // Fewer bytes than were offered make libcurl end the transfer with a write error.
        return 0;
    }
    collector.body.append(data, length);
    return length;
}

} // namespace

CurlHandle::CurlHandle()
{
    StartLibrary();
    handle = curl_easy_init();
    // Keeps libcurl from using signals for its timeouts, which would disturb a program with
    // several threads.
    Set(CURLOPT_NOSIGNAL, 1L);
    Set(CURLOPT_CONNECTTIMEOUT, 30L);
    // Gives up after 60 seconds below one byte a second. The whole transfer has no limit here, so
    // a large file may take hours.
    Set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    Set(CURLOPT_LOW_SPEED_TIME, 60L);
    Set(CURLOPT_TCP_KEEPALIVE, 1L); // routers forget a quiet connection, such as FTP's while a film travels
    Set(CURLOPT_PROXY, "");         // not even the environment's
    Set(CURLOPT_NOPROXY, "");
    Set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    Set(CURLOPT_MAXREDIRS, 10L);
    Set(CURLOPT_SSL_VERIFYPEER, 1L);
    Set(CURLOPT_SSL_VERIFYHOST, 2L);
    Set(CURLOPT_WRITEFUNCTION, &Discard);
    CaFile& caFile = GetCaFile();
    const std::lock_guard lock(caFile.mutex);
    if (!caFile.path.empty()) {
        // libcurl copies the path, so the lock need not outlast the constructor.
        Set(CURLOPT_CAINFO, caFile.path.c_str());
        Set(CURLOPT_CAPATH, static_cast<const char*>(nullptr)); // the file alone counts
    }
}

CurlHandle::~CurlHandle()
{
    // The handle goes first because it still refers to the headers and the form. Both of their
    // functions accept null.
    if (handle)
        curl_easy_cleanup(handle);
    curl_slist_free_all(headers);
    curl_mime_free(form);
}

CurlHandle::CurlHandle(CurlHandle&& other) noexcept
    : handle(std::exchange(other.handle, nullptr)), headers(std::exchange(other.headers, nullptr)),
      form(std::exchange(other.form, nullptr)), giveUp(std::move(other.giveUp)), prepared(other.prepared)
{
}

CurlHandle& CurlHandle::operator=(CurlHandle&& other) noexcept
{
    // What this object held moves to the other one, whose destructor frees it.
    std::swap(handle, other.handle);
    std::swap(headers, other.headers);
    std::swap(form, other.form);
    std::swap(giveUp, other.giveUp);
    std::swap(prepared, other.prepared);
    return *this;
}

void CurlHandle::SetCaFile(const std::string& path)
{
    CaFile& caFile = GetCaFile();
    const std::lock_guard lock(caFile.mutex);
    caFile.path = path;
}

void CurlHandle::SetUrl(const std::string& url)
{
    const size_t end = url.find("://");
    const std::string scheme = end == std::string::npos ? "http,https" : url.substr(0, end);
    Set(CURLOPT_PROTOCOLS_STR, scheme.c_str());
    Set(CURLOPT_URL, url.c_str());
}

void CurlHandle::AddHeader(const std::string& line)
{
    // On failure the result is null and the old list stays valid, so only that line is lost.
    if (curl_slist* longer = curl_slist_append(headers, line.c_str()))
        headers = longer;
    Set(CURLOPT_HTTPHEADER, headers);
}

void CurlHandle::AddHeader(const std::string& name, const std::string& value)
{
    const std::string line = name + ": " + value;
    // Cut at the first line break, so that a value cannot begin another header: "a\r\nb" is sent
    // as "a".
    AddHeader(line.substr(0, line.find_first_of("\r\n")));
}

void CurlHandle::SetBody(std::string body)
{
    // The size has to be set before the copy is made. Without it libcurl would measure the body as
    // a C string and stop at a zero byte.
    Set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body.size()));
    Set(CURLOPT_COPYPOSTFIELDS, body.data());
}

void CurlHandle::AddFormField(const std::string& name, const std::string& content,
                              const std::string& fileName, const std::string& contentType)
{
    curl_mimepart* part = AddPart(name, contentType);
    curl_mime_data(part, content.data(), content.size());
    if (!fileName.empty())
        curl_mime_filename(part, fileName.c_str());
}

void CurlHandle::AddFormFile(const std::string& name, const std::string& path, const std::string& contentType)
{
    const CURLcode code = curl_mime_filedata(AddPart(name, contentType), path.c_str());
    // Kept for Perform to report, since this method returns nothing. The content itself is read
    // only during the transfer, so the file has to stay until then.
    if (code != CURLE_OK)
        prepared = code;
}

curl_mimepart* CurlHandle::AddPart(const std::string& name, const std::string& contentType)
{
    if (!form)
        form = curl_mime_init(handle);
    curl_mimepart* part = curl_mime_addpart(form);
    curl_mime_name(part, name.c_str());
    if (!contentType.empty())
        curl_mime_type(part, contentType.c_str());
    Set(CURLOPT_MIMEPOST, form);
    return part;
}

void CurlHandle::UseProxy(const ProxySettings& proxy)
{
    Set(CURLOPT_PROXY, proxy.host.c_str());
    Set(CURLOPT_PROXYTYPE, static_cast<long>(CURLPROXY_HTTP));
    if (proxy.port != 0)
        Set(CURLOPT_PROXYPORT, static_cast<long>(proxy.port));
    // A name without a password, or the reverse, is left out altogether.
    if (!proxy.user.empty() && !proxy.password.empty()) {
        Set(CURLOPT_PROXYUSERNAME, proxy.user.c_str());
        Set(CURLOPT_PROXYPASSWORD, proxy.password.c_str());
    }
}

void CurlHandle::GiveUpWhen(std::function<bool()> condition)
{
    // Held on the heap because libcurl keeps the address, which has to stay the same when the
    // CurlHandle is moved.
    giveUp = std::make_unique<std::function<bool()>>(std::move(condition));
    const curl_xferinfo_callback ask = [](void* asked, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
        return (*static_cast<std::function<bool()>*>(asked))() ? 1 : 0;
    };
    Set(CURLOPT_XFERINFOFUNCTION, ask);
    Set(CURLOPT_XFERINFODATA, giveUp.get());
    // libcurl asks the callback only when progress is switched on; an answer of 1 aborts the
    // transfer.
    Set(CURLOPT_NOPROGRESS, 0L);
}

CurlHandle::Result CurlHandle::Perform()
{
    Result result;
    if (!handle || prepared != CURLE_OK) {
        result.code = handle ? prepared : CURLE_FAILED_INIT;
        result.errorText = curl_easy_strerror(result.code);
        return result;
    }
    std::array<char, CURL_ERROR_SIZE> detail{};
    Set(CURLOPT_ERRORBUFFER, detail.data());
    {
        const BrokenPipeGuard guard;
        result.code = curl_easy_perform(handle);
    }
    // The buffer ends with this call, so the handle must not keep its address.
    Set(CURLOPT_ERRORBUFFER, static_cast<char*>(nullptr));
    curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &result.status);
    if (result.code != CURLE_OK) {
        result.errorText = detail.data();
        const bool hasAddress = result.errorText.find("://") != std::string::npos; // it may be a signed one
        if (result.errorText.empty() || hasAddress)
            result.errorText = curl_easy_strerror(result.code);
    }
    return result;
}

// Lends the handle a collector that lives only during this call, then goes back to Discard. After
// an answer that is too long, the body holds the pieces that still fitted and the result keeps
// libcurl's error code.
CurlHandle::Result CurlHandle::Fetch(std::string& body, size_t limit)
{
    body.clear();
    Collector collector{body, limit};
    if (handle) {
        Set(CURLOPT_WRITEFUNCTION, &Collect);
        Set(CURLOPT_WRITEDATA, &collector);
    }
    Result result = Perform();
    if (handle) {
        Set(CURLOPT_WRITEFUNCTION, &Discard);
        Set(CURLOPT_WRITEDATA, static_cast<void*>(nullptr));
    }
    if (collector.isFull)
        result.errorText = "The answer is too long";
    return result;
}
