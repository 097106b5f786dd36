#include "common/transfer/S3Account.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Text.h"

namespace
{

std::string GetEscapedPath(const URL& url)
{
    const std::string path = UrlEncode(url.GetPath());
    return path.starts_with('/') ? path : "/" + path;
}

std::string SignVersion2(const S3Account& account, const std::string& method, time_t expiry)
{
    const std::string expires = std::to_string(expiry);
    const std::string request =
        method + "\n\n\n" + expires + "\n/" + account.bucket + GetEscapedPath(account.url);
    return "AWSAccessKeyId=" + UrlEncodePiece(account.keyId) + "&Expires=" + expires + "&Signature=" +
           UrlEncodePiece(Base64Encode(Hmac(HashKind::Sha1, account.secretAccessKey, request)));
}

std::string SignVersion4(const S3Account& account, const std::string& method, time_t now, int seconds)
{
    tm parts{};
    gmtime_r(&now, &parts);
    const std::string day = FormatText("%04d%02d%02d", parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_mday);
    const std::string moment = day + FormatText("T%02d%02d%02dZ", parts.tm_hour, parts.tm_min, parts.tm_sec);
    const std::string scope = day + "/" + account.region + "/s3/aws4_request";
    const std::string query =
        "X-Amz-Algorithm=AWS4-HMAC-SHA256&X-Amz-Credential=" + UrlEncodePiece(account.keyId + "/" + scope) +
        "&X-Amz-Date=" + moment + "&X-Amz-Expires=" + std::to_string(seconds) + "&X-Amz-SignedHeaders=host";

    const URL& url = account.url;
    const std::string host =
        account.GetRequestHost() + (url.port != 0 && url.port != 443 ? ":" + std::to_string(url.port) : "");
    const std::string request =
        method + "\n" + GetEscapedPath(url) + "\n" + query + "\nhost:" + host + "\n\nhost\nUNSIGNED-PAYLOAD";

    std::string key = "AWS4" + account.secretAccessKey;
    for (const std::string& step : SplitString(scope, '/'))
        key = Hmac(HashKind::Sha256, key, step);
    const std::string signedText =
        "AWS4-HMAC-SHA256\n" + moment + "\n" + scope + "\n" + HashHex(HashKind::Sha256, request);
    return query + "&X-Amz-Signature=" + ToHex(Hmac(HashKind::Sha256, key, signedText));
}

} // namespace

std::string SignS3Query(const S3Account& account, const std::string& method, time_t now, int seconds)
{
    return account.region.empty() ? SignVersion2(account, method, now + seconds)
                                  : SignVersion4(account, method, now, seconds);
}

std::string S3Account::GetRequestHost() const
{
    const bool isGeneral = url.host == bucket + ".s3.amazonaws.com";
    return isGeneral && !region.empty() ? bucket + ".s3." + UrlEncode(region) + ".amazonaws.com" : url.host;
}

void S3Account::SignLink(time_t now)
{
    url.query = SignS3Query(*this, "GET", now, 3600);
}
