#include "common/nim/NIMClient.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Text.h"
#include "common/foundations/URL.h"
#include "common/trackers/ReplyValues.h"

#include <utility>

// Pictures and uploads never hold up a query.
static TrackerLane queryLane(2), iconLane(1), uploadLane(1);

bool NIMReply::IsKeyRefused() const
{
    return error.starts_with("API Key") || error == "Failed to validate user.";
}

void NIMClient::SetServer(const std::string& url, const std::string& user)
{
    if (url == settings.url && user == settings.user)
        return;
    settings.url = url;
    settings.user = user;
    userId = -1;
    sendsKey = false;
}

CurlHandle NIMClient::MakeRequest(const std::string& url) const
{
    CurlHandle request = MakeTrackerRequest(url);
    if (sendsKey && !settings.user.empty() && !settings.key.empty()) {
        request.AddHeader("X-NIM-API-USER", settings.user);
        request.AddHeader("X-NIM-API-KEY", settings.key);
    }
    return request;
}

void NIMClient::Send(TrackerRequests& requests, TrackerLane& lane, std::function<CurlHandle()> makeRequest,
                     Handler handler)
{
    requests.Send(
        lane, makeRequest(),
        [=, this, &requests, &lane, hadKey = sendsKey, asked = settings.url](const TrackerReply& answer) {
            NIMReply reply{answer.Ok(), answer.timedOut, answer.text, ParseReply(answer.text)};
            reply.error = FindNimError(reply.value);
            if (hadKey || settings.key.empty() || !reply.IsKeyRefused() || asked != settings.url)
                return handler(reply);
            sendsKey = true;
            Send(requests, lane, makeRequest, handler);
        });
}

void NIMClient::Query(TrackerRequests& requests, const std::string& query, Handler handler)
{
    Send(
        requests, queryLane, [this, query] { return MakeRequest(settings.url + "/nimAPI.php?q=" + query); },
        std::move(handler));
}

void NIMClient::Upload(TrackerRequests& requests, const std::string& query, const std::string& imagePath,
                       Handler handler)
{
    const auto makeRequest = [=, this] {
        CurlHandle request = MakeRequest(settings.url + "/nimAPI.php?q=" + query);
        request.AddHeader("Expect:");
        if (imagePath.empty())
            request.SetBody("");
        else // fails without a file, and the note can be sent again when it is back
            request.AddFormFile("file", imagePath, GetPictureType(imagePath));
        return request;
    };
    Send(requests, uploadLane, makeRequest, std::move(handler));
}

void NIMClient::RequestUserID(TrackerRequests& requests, std::function<void(Identity)> done)
{
    if (userId != -1)
        return done(Identity::Known);
    if (settings.url.empty() || settings.user.empty())
        return done(Identity::SetupNeeded);
    Query(requests, "getUserID&u=" + UrlEncodePiece(settings.user),
          [=, this, &requests, asked = settings](const NIMReply& reply) {
              if (asked.url != settings.url || asked.user != settings.user) // changed in the other window
                  return RequestUserID(requests, done);
              if (reply.IsKeyRefused())
                  return done(Identity::KeyNeeded);
              for (const JSONValue& element : reply.value.GetArray())
                  userId = ReadNimId(element, "ID");
              done(userId == -1 ? Identity::SetupNeeded : Identity::Known);
          });
}

std::string NIMClient::GetFileUrl(const std::string& path) const
{
    std::string address = settings.url + path;
    ReplaceAll(address, "#", "%23"); // part of the file's name
    return URL(address).ToString();
}

void NIMClient::DownloadIcon(TrackerRequests& requests, const std::string& url,
                             std::function<void(const std::string&)> deliver)
{
    requests.Send(iconLane, MakeRequest(url),
                  [deliver](const TrackerReply& reply) { deliver(reply.Ok() ? reply.text : ""); });
}
