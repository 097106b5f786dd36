// The requests that an ftrack server understands, in the name of whoever is logged in. GUI thread.
#pragma once

#include "common/foundations/JSONValue.h"
#include "common/trackers/TrackerRequests.h"

#include <string>
#include <vector>

struct FtrackConnection;

namespace FtrackNetwork
{

/// The server's own storage, among the places where a component can lie.
inline constexpr char serverLocationId[] = "3a372bde-05bc-11e4-8908-20c9d081909b";
/// There a component is named by a plain id. Everything else is a path in the studio's storage, often below a
/// prefix that only the studio's own programs know.
bool IsOnServer(const std::string& resourceIdentifier);

// Pictures never hold up queries, and publishing runs beside both.
TrackerLane& QueryLane();
TrackerLane& ThumbnailLane();
TrackerLane& PublishLane();

CurlHandle Query(const FtrackConnection& connection, const std::vector<std::string>& expressions);
CurlHandle Query(const std::vector<std::string>& expressions); ///< one result for each
CurlHandle Create(const std::string& entityType, JSONValue::Object attributes);
CurlHandle Update(const std::string& entityType, const std::string& id, JSONValue::Object attributes);

CurlHandle GetThumbnail(const std::string& componentId, int size);
/// Asks where the component's media finally lies, without fetching it.
CurlHandle GetMovieUrl(const std::string& componentId);
/// The address from the reply to GetMovieUrl; empty when there is none.
std::string ReadMovieUrl(const TrackerReply& reply);
/// The reply to GetMovieUrl says that the server has no such media, which it will hardly get in a minute.
bool SaysThereIsNone(const TrackerReply& reply);
/// A server that does not redirect leaves the user's key in the address: such an address must not be passed
/// on.
bool HoldsCredentials(const std::string& url);

/// A file for the server's storage.
struct Upload {
    std::string path;
    std::string fileName; ///< that it gets there
    std::string checksum; ///< MD5 in Base64
    size_t size = 0;
};
// Any thread
CurlHandle GetPutMetadata(const FtrackConnection& connection, const Upload& upload);
CurlHandle PutFile(const Upload& upload, const JSONValue& metadata);

} // namespace FtrackNetwork
