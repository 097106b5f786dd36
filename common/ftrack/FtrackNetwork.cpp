#include "common/ftrack/FtrackNetwork.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Text.h"
#include "common/foundations/URL.h"
#include "common/ftrack/FtrackLogin.h"
#include "common/preferences/Preferences.h"
#include "common/trackers/ReplyValues.h"

#include <algorithm>
#include <cctype>
#include <utility>

namespace
{

const FtrackConnection& Connection()
{
    return FtrackLogin::GetInstance().connection;
}

CurlHandle MakeRequest(const std::string& url)
{
    const bool viaProxy = Preferences::GetInstance()->ftrackConnectViaProxy;
    return MakeTrackerRequest(url, viaProxy);
}

/// The server reads headers as Latin-1, and addresses as UTF-8.
std::string ToHeaderText(const std::string& text)
{
    std::string latin1;
    for (const char32_t character : ToCharacters(text)) {
        if (character > 0xff)
            return text;
        latin1 += static_cast<char>(character);
    }
    return latin1;
}

CurlHandle MakeApiRequest(const FtrackConnection& connection, JSONValue::Array operations)
{
    CurlHandle request = MakeRequest(connection.serverUrl + "/api");
    request.AddHeader("ftrack-user", ToHeaderText(connection.userName));
    request.AddHeader("ftrack-api-key", connection.apiKey);
    request.AddHeader("content-type", "application/json");
    request.SetBody(JSONValue(std::move(operations)).Serialize());
    return request;
}

JSONValue::Object MakeOperation(const char* action, const std::string& entityType, JSONValue::Object data)
{
    data["__entity_type__"] = entityType;
    return {{"action", action}, {"entity_type", entityType}, {"entity_data", std::move(data)}};
}

std::string GetCredentialsQuery(const FtrackConnection& connection)
{
    return "username=" + UrlEncodePiece(connection.userName) + "&apiKey=" + UrlEncodePiece(connection.apiKey);
}

/// Without the API's headers, which would follow the redirect to a foreign host.
CurlHandle MakeComponentRequest(const std::string& what, const std::string& id, const std::string& more)
{
    CurlHandle request =
        MakeRequest(Connection().serverUrl + "/component/" + what + "?id=" + UrlEncodePiece(id) + "&" +
                    GetCredentialsQuery(Connection()) + more);
    request.Set(CURLOPT_FOLLOWLOCATION, 1L);
    return request;
}

} // namespace

namespace FtrackNetwork
{

bool IsOnServer(const std::string& resourceIdentifier)
{
    return !resourceIdentifier.empty() &&
           std::ranges::all_of(resourceIdentifier, [](unsigned char character) {
               return std::isalnum(character) || character == '-';
           });
}

TrackerLane& QueryLane()
{
    static TrackerLane lane(2);
    return lane;
}

TrackerLane& ThumbnailLane()
{
    static TrackerLane lane(3);
    return lane;
}

TrackerLane& PublishLane()
{
    static TrackerLane lane(2);
    return lane;
}

CurlHandle Query(const FtrackConnection& connection, const std::vector<std::string>& expressions)
{
    JSONValue::Array operations;
    for (const std::string& expression : expressions)
        operations.push_back(JSONValue::Object{{"action", "query"}, {"expression", expression}});
    return MakeApiRequest(connection, std::move(operations));
}

CurlHandle Query(const std::vector<std::string>& expressions)
{
    return Query(Connection(), expressions);
}

CurlHandle Create(const std::string& entityType, JSONValue::Object attributes)
{
    return MakeApiRequest(Connection(), {MakeOperation("create", entityType, std::move(attributes))});
}

CurlHandle Update(const std::string& entityType, const std::string& id, JSONValue::Object attributes)
{
    JSONValue::Object operation = MakeOperation("update", entityType, std::move(attributes));
    operation["entity_key"] = id;
    return MakeApiRequest(Connection(), {std::move(operation)});
}

CurlHandle GetThumbnail(const std::string& componentId, int size)
{
    return MakeComponentRequest("thumbnail", componentId, "&size=" + std::to_string(size));
}

CurlHandle GetMovieUrl(const std::string& componentId)
{
    CurlHandle request = MakeComponentRequest("get", componentId, "");
    request.Set(CURLOPT_NOBODY, 1L);
    return request;
}

std::string ReadMovieUrl(const TrackerReply& reply)
{
    // A link that is signed for GET is right although it refuses HEAD. A refusal by the tracker is none.
    const bool isRefused = !reply.Ok() && HoldsCredentials(reply.finalUrl);
    return isRefused ? "" : reply.finalUrl;
}

bool SaysThereIsNone(const TrackerReply& reply)
{
    return reply.status == 404 || reply.status == 410;
}

bool HoldsCredentials(const std::string& url)
{
    const std::string& key = Connection().apiKey;
    return URL(url).GetQueryParameters().contains("apiKey") ||
           (!key.empty() && url.find(UrlEncodePiece(key)) != std::string::npos);
}

CurlHandle GetPutMetadata(const FtrackConnection& connection, const Upload& upload)
{
    return MakeRequest(connection.serverUrl + "/component/getPutMetadata?" + GetCredentialsQuery(connection) +
                       "&fileSize=" + std::to_string(upload.size) + "&fileName=" +
                       UrlEncodePiece(upload.fileName) + "&checksum=" + UrlEncodePiece(upload.checksum));
}

CurlHandle PutFile(const Upload& upload, const JSONValue& metadata)
{
    CurlHandle request = MakeRequest(MemberText(metadata, "url"));
    SetFileToPut(request, upload.path);
    const JSONValue::Object& headers = Member(metadata, "headers").GetObject();
    for (const auto& [name, value] : headers)
        request.AddHeader(name, value.IsString() ? value.GetString() : value.Serialize());
    if (headers.empty()) {
        request.AddHeader("Content-Type", GetPictureType(upload.fileName));
        request.AddHeader("Content-MD5", upload.checksum);
        request.AddHeader("Content-Disposition", "attachment; filename=\"" + upload.fileName + "\"");
    }
    return request;
}

} // namespace FtrackNetwork
