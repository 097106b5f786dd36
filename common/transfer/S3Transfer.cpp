#include "common/transfer/S3Transfer.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/transfer/CurlConnection.h"
#include "common/transfer/CurlTransfer.h"
#include "common/transfer/S3Account.h"

#include <ctime>

namespace
{

/// A paused transfer may ask once more, days later. The service allows no longer time.
constexpr int requestSeconds = 7 * 24 * 3600;
constexpr int64_t largestUpload = int64_t(5) << 30; // the service's limit for one request

const S3Account& GetAccount(const TransferControl& control)
{
    return dynamic_cast<const S3Account&>(*control.Access().account);
}

/// Newer buckets refuse signatures without a region. The service tells everybody in which one a bucket lies.
void LearnRegion(TransferControl& control)
{
    const S3Account& account = GetAccount(control);
    if (!account.region.empty() || account.secretAccessKey.empty())
        return;
    URL bucket = account.url;
    bucket.scheme = "https";
    bucket.directory = "/";
    bucket.fileName.clear();
    bucket.query.clear();
    CurlConnection connection(control.Access());
    connection.OpenWebAddress(bucket.ToString());
    connection.Set(CURLOPT_NOBODY, 1L);
    connection.Perform();
    curl_header* region = nullptr;
    if (curl_easy_header(connection.Get(), "x-amz-bucket-region", 0, CURLH_HEADER, -1, &region) == CURLHE_OK)
        control.ChangeAccount(
            [name = ToValidUtf8(region->value)](FileTransferAccount& learning) {
                dynamic_cast<S3Account&>(learning).region = name;
            },
            TransferControl::Announce::No);
}

TransferResult Request(TransferControl& control, const std::string& method,
                       TransferResult (*move)(TransferControl&, CurlConnection&))
{
    LearnRegion(control);
    const S3Account& account = GetAccount(control);
    URL url = account.url;
    url.scheme = "https";
    url.host = account.GetRequestHost();
    if (!account.secretAccessKey.empty())
        url.query = SignS3Query(account, method, std::time(nullptr), requestSeconds);
    CurlConnection connection(control.Access());
    connection.OpenWebAddress(url.ToString());
    TransferResult result = move(control, connection);

    long status = 0;
    curl_easy_getinfo(connection.Get(), CURLINFO_RESPONSE_CODE, &status);
    return status == 401 || status == 403 ? TransferResult::UnAuthorised : result;
}

} // namespace

TransferResult SendToS3(TransferControl& control)
{
    control.SetStage(DataStreamStatus::Connecting);
    if (GetFileSize(control.GetOpenFiles().at(0).path) > largestUpload)
        return TransferResult::Failure("Files above 5 GB can't be sent to S3");
    if (!SettleUploadName(control))
        return TransferResult::Failure(unusableNameText);
    control.TellFormerKept();
    TransferResult result = Request(control, "PUT", UploadFile);
    if (result.IsDone() && !GetAccount(control).secretAccessKey.empty()) {
        S3Account linked = GetAccount(control);
        linked.SignLink(std::time(nullptr));
        control.ChangeAccount([&](FileTransferAccount& account) { account.url.query = linked.url.query; },
                              TransferControl::Announce::No);
    }
    return result;
}

TransferResult ReceiveFromS3(TransferControl& control)
{
    control.SetStage(DataStreamStatus::Connecting);
    return Request(control, "GET", DownloadFile);
}
