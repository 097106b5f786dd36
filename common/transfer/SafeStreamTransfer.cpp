#include "common/transfer/SafeStreamTransfer.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/transfer/CurlConnection.h"
#include "common/transfer/CurlTransfer.h"
#include "common/transfer/SafeStreamAccount.h"

namespace
{

using Announce = TransferControl::Announce;

const SafeStreamAccount& GetAccount(const TransferControl& control)
{
    return dynamic_cast<const SafeStreamAccount&>(*control.Access().account);
}

void SetMedia(TransferControl& control, const std::string& id, bool processing, Announce announce)
{
    control.ChangeAccount(
        [&](FileTransferAccount& account) {
            auto& safeStream = dynamic_cast<SafeStreamAccount&>(account);
            safeStream.mediaId = id;
            safeStream.processing = processing;
        },
        announce);
}

/// Inside the texts only, so that a quote in the custom text breaks nothing.
JSONValue PutCustomText(const JSONValue& value, const std::string& customText)
{
    if (value.IsString()) {
        std::string text = value.GetString();
        ReplaceAll(text, "CUSTOMTEXT", customText);
        return text;
    }
    if (value.IsArray()) {
        JSONValue::Array array = value.GetArray();
        for (JSONValue& each : array)
            each = PutCustomText(each, customText);
        return array;
    }
    if (value.IsObject()) {
        JSONValue::Object object = value.GetObject();
        for (auto& [name, each] : object)
            each = PutCustomText(each, customText);
        return object;
    }
    return value;
}

/// The service's calls, each of which sets the stream's status.
class SafeStreamClient
{
public:
    explicit SafeStreamClient(TransferControl& control) : control(control)
    {
        const URL& url = GetAccount(control).url;
        URL service("https://api.safestream.com/1.0/");
        if (!url.host.empty())
            service.host = url.host;
        service.SetPort(url.port);
        base = service.ToString();
    }

    TransferResult LogIn()
    {
        control.SetStage(DataStreamStatus::SafeStreamAuthorizing);
        CurlConnection connection(control.Access());
        connection.AddHeader("x-api-client-id", GetAccount(control).url.user);
        connection.AddHeader("x-api-key", GetAccount(control).url.password);
        JSONValue answer;
        TransferResult result = connection.CallService(base + "authenticate/accessToken", nullptr, answer);
        token = GetAnswerText(answer, "token");
        return result.IsDone() && token.empty() ? TransferResult::Failure(strangeAnswerText) : result;
    }

    /// Puts the stream's file where the service can take it from, and tells that address.
    TransferResult Upload(std::string& address)
    {
        const std::string name = control.GetOpenFiles().at(0).name;
        const std::string type =
            StringToLower(GetFileExtension(name)) == "mov" ? "video/quicktime" : "video/mp4";
        JSONValue place;
        if (TransferResult result =
                Call(base + "upload", JSONValue::Object{{"fileName", name}, {"contentType", type}}, place);
            !result.IsDone())
            return result;
        address = GetAnswerText(place, "fileUrl");

        control.SetStage(DataStreamStatus::SafeStreamTransferring);
        CurlConnection connection(control.Access());
        connection.OpenWebAddress(address);
        connection.AddHeader("Content-Type", type);
        connection.AddHeader("Authorization", GetAnswerText(place, "authorization"));
        connection.AddHeader("x-amz-date", GetAnswerText(place, "amzDate"));
        connection.AddHeader("x-amz-acl", GetAnswerText(place, "amzAcl"));
        return UploadFile(control, connection);
    }

    /// Has the service take in the film at `source` under the name `key`, and waits until it has.
    TransferResult Ingest(const std::string& key, const std::string& source)
    {
        JSONValue answer;
        if (TransferResult result =
                Call(base + "videos", JSONValue::Object{{"key", key}, {"sourceUrl", source}}, answer);
            !result.IsDone())
            return result;
        return WaitFor("INGESTED", base + "videos?key=" + UrlEncode(key), answer);
    }

    /// Tells the address of the watermarked copy when that is ready.
    TransferResult Watermark(const std::string& key, const JSONValue& settings, std::string& address)
    {
        control.SetStage(DataStreamStatus::SafeStreamInProgress);
        const JSONValue::Object order = {
            {"key", key}, {"settings", settings}, {"containers", MakeJSONStringArray({"mp4"})}};
        JSONValue answer;
        TransferResult result = Call(base + "watermark", order, answer);
        if (result.IsDone())
            result = WaitFor("READY", GetAnswerText(answer, "href"), answer);
        const JSONValue* const containers = answer.Child("containers");
        address = GetAnswerText(containers ? *containers : answer, "mp4");
        return result.IsDone() && address.empty() ? TransferResult::Failure(strangeAnswerText) : result;
    }

private:
    TransferResult Call(const std::string& address, const JSONValue& body, JSONValue& answer)
    {
        CurlConnection connection(control.Access());
        connection.AddHeader("Authorization", "Bearer " + token);
        return connection.CallService(address, body, answer);
    }

    TransferResult WaitFor(const std::string& wanted, const std::string& address, JSONValue& answer)
    {
        control.SetStage(DataStreamStatus::SafeStreamInProgress);
        do {
            if (TransferResult result = Call(address, nullptr, answer); !result.IsDone())
                return result;
            if (!answer.GetArray().empty())
                answer = JSONValue(answer.GetArray().front());
            const std::string status = GetAnswerText(answer, "status");
            if (status == wanted)
                return TransferResult::Done;
            if (status.starts_with("FAILED"))
                return TransferResult::Failure("SafeStream could not process the file");
        } while (control.Wait(std::chrono::seconds(3)));
        return TransferResult::Cancelled;
    }

    TransferControl& control;
    std::string base;
    std::string token;
};

} // namespace

TransferResult SendToSafeStream(TransferControl& control)
{
    SafeStreamClient client(control);
    TransferResult result = client.LogIn();
    if (!result.IsDone())
        return result;
    control.SetStage(DataStreamStatus::SafeStreamPreparing);
    SetMedia(control, "", true, Announce::ToPeers);
    const std::string key = RandomAlphanumericString(32);
    std::string address;
    result = client.Upload(address);
    if (result.IsDone())
        result = client.Ingest(key, address);
    // The end of a good upload is announced anyway; after any other the peers must stop waiting.
    SetMedia(control, result.IsDone() ? key : "", false, result.IsDone() ? Announce::No : Announce::ToPeers);
    return result;
}

TransferResult ReceiveFromSafeStream(TransferControl& control)
{
    const SafeStreamAccount& account = GetAccount(control);
    const TransferSettings& settings = control.Access().settings;
    const std::optional<JSONValue> layout = JSONValue::Parse(
        account.watermarkTemplate.empty() ? settings.watermarkConfig : account.watermarkTemplate);
    if (!layout)
        return TransferResult::Failure("The watermark template is not valid JSON");
    if (account.mediaId.empty() && account.sourceUrl.empty())
        return TransferResult::Failure(fileNotOnServerText);

    SafeStreamClient client(control);
    if (TransferResult result = client.LogIn(); !result.IsDone())
        return result;
    control.SetStage(DataStreamStatus::SafeStreamPreparing);
    if (account.mediaId.empty()) {
        const std::string key = RandomAlphanumericString(32);
        if (TransferResult result = client.Ingest(key, account.sourceUrl); !result.IsDone())
            return result;
        SetMedia(control, key, false, Announce::ToPeers);
    }
    std::string address;
    if (TransferResult result =
            client.Watermark(account.mediaId, PutCustomText(*layout, settings.watermarkText), address);
        !result.IsDone())
        return result;

    control.SetStage(DataStreamStatus::Transferring);
    CurlConnection connection(control.Access());
    connection.OpenWebAddress(address);
    connection.Set(CURLOPT_FOLLOWLOCATION, 1L);
    return DownloadFile(control, connection);
}
