/*
 * Sends a picture to ShotGrid, either as one form to the site or by asking for a link, putting the
 * file into the storage and linking it. Both ways go through Send, which makes a Sender with
 * copies of the settings and the session, hands it to ShotgunNetwork::Run as work and turns the
 * last reply into a ShotgunUploadResult. The copies of a sender share the flag for a doubled
 * attachment, which the work sets and the result handler reads. A step that fails ends the work
 * with a reply that is no agreement.
 */
#include "common/shotgrid/ShotgunUploads.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/foundations/URL.h"
#include "common/preferences/Preferences.h"
#include "common/shotgrid/ShotgunNetwork.h"
#include "common/shotgrid/ShotgunSession.h"

#include <atomic>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace
{

using Perform = TrackerRequests::Perform;

/// Whoever shows the attachment reads the number of the frame out of its name.
std::string MakeFileName(const ShotgunUpload& upload)
{
    // Atomic, so that threads making names at once get different counts. With the count 12, the
    // random number 345 and frame 7, a png is called annot_12345, then the client's id, then
    // .7.png; a frame below 1 leaves its part out.
    static std::atomic<unsigned> counter = 0;
    return FormatText("annot_%u%u", counter++ % 4095, RandomNumber(9999)) + GetClientId() +
           (upload.frame < 1 ? "" : "." + std::to_string(upload.frame)) + "." + GetFileExtension(upload.path);
}

/// The site agrees with a "1", which a colon or a new line parts from the rest.
bool IsAgreement(const TrackerReply& reply)
{
    // "1:567" agrees. "12" begins with a 1 as well, and is turned away by the comparison of the
    // number.
    return reply.Ok() && reply.text.starts_with('1') && ParseInt(reply.text) == 1;
}

/// Until `isDone` likes the reply. A site that has kept silent is not waited for again.
TrackerReply Repeat(int attempts, const std::function<TrackerReply()>& attempt,
                    const std::function<bool(const TrackerReply&)>& isDone)
{
    // With 3 attempts the count falls to 2, 1 and 0, so there are at most three calls. On giving
    // up only timedOut is kept: a refused reply may still begin with "1", and its text would pass
    // for an agreement later.
    for (;;) {
        const TrackerReply reply = attempt();
        if (isDone(reply))
            return reply;
        if (reply.timedOut || --attempts == 0)
            return {.timedOut = reply.timedOut};
    }
}

/// One upload with its copies of all settings: it is made on the GUI thread and sent on another.
class Sender
{
public:
    explicit Sender(ShotgunUpload upload) : upload(std::move(upload))
    {
        if (Preferences::GetInstance()->ShotgunConnectViaProxy)
            proxy = Preferences::GetInstance().GetLocalProxy();
    }

    // Send's work asks this just before sending, so the file has to be readable then; the login is
    // the one found when the sender was made.
    bool CanSend() const { return loggedIn && IsReadable(upload.path); }
    /// Whether a frame was linked once more because an answer had been lost. Known when the file is sent.
    std::shared_ptr<const bool> MayBeDoubled() const { return mayBeDoubled; }

    TrackerReply SendToSite(const Perform& perform) const
    {
        const std::optional<std::string> content = ReadWholeFile(upload.path);
        if (!content)
            return {};
        CurlHandle request =
            MakeForm(host + (IsThumbnail() ? "/upload/publish_thumbnail" : "/upload/upload_file"),
                     {{"entity_id", std::to_string(upload.entityId)}, {"session_token", token}});
        // A thumbnail keeps the name of its file here, while a frame gets one from MakeFileName,
        // which IsOwnUpload can recognise.
        if (IsThumbnail())
            request.AddFormField("thumb_image", *content, GetFileNameFromPath(upload.path),
                                 GetPictureType(upload.path));
        else
            request.AddFormField("file", *content, MakeFileName(upload), GetPictureType(upload.path));
        request.AddFormField("entity_type", IsThumbnail() ? "Version" : "Project");
        return perform(std::move(request));
    }

    TrackerReply SendToStorage(const Perform& perform) const
    {
        std::string name;
        // An answer that has come across ends the asking, even if it is a refusal; only a broken
        // transfer is repeated. Each attempt makes a new name, and the captured reference keeps
        // the last one, for which the link was given.
        const TrackerReply linkInfo = Repeat(
            3, [&] { return perform(AskForLink(name = MakeFileName(upload))); }, &TrackerReply::transferred);
        const std::vector<std::string> lines = SplitString(linkInfo.text, '\n');
        if (!IsAgreement(linkInfo) || lines.size() < 2)
            return {.timedOut = linkInfo.timedOut};
        // The second line of the answer is the address for the file.
        const TrackerReply stored = Repeat(
            3, [&] { return perform(Put(TrimWhiteSpace(lines[1]), name)); }, &TrackerReply::Ok);
        if (!stored.Ok())
            return stored;
        // Set when a link request brought no answer: the site may have acted on it all the same,
        // so the next attempt marks the file as perhaps doubled. Without a next attempt the mark
        // stays as it was.
        bool isAnswerLost = false;
        return Repeat(
            5,
            [&] {
                *mayBeDoubled = *mayBeDoubled || isAnswerLost;
                const TrackerReply reply = perform(Link(linkInfo.text));
                isAnswerLost = !reply.transferred;
                return reply;
            },
            [](const TrackerReply& reply) {
                // An answer without a content type has no text. The file may be linked: not once more.
                return (reply.Ok() && reply.contentType.empty()) ||
                       (IsAgreement(reply) && reply.text.find("errors") == std::string::npos);
            });
    }

private:
    bool IsThumbnail() const { return upload.kind == ShotgunUpload::VersionThumbnail; }

    CurlHandle MakeRequest(const std::string& url) const
    {
        CurlHandle request = MakeTrackerRequest(url);
        if (proxy)
            request.UseProxy(*proxy);
        return request;
    }

    CurlHandle MakeForm(const std::string& url,
                        const std::vector<std::pair<std::string, std::string>>& fields) const
    {
        CurlHandle request = MakeRequest(url);
        // The empty header keeps libcurl from announcing a larger body and waiting for the
        // server's go-ahead.
        request.AddHeader("Expect:");
        for (const auto& [name, value] : fields)
            request.AddFormField(name, value);
        return request;
    }

    CurlHandle AskForLink(const std::string& name) const
    {
        return MakeForm(host + "/upload/api_get_upload_link_info",
                        {{"session_token", token},
                         {"upload_type", IsThumbnail() ? "Thumbnail" : "Attachment"},
                         {"filename", name},
                         {"multipart_upload", "false"}});
    }

    CurlHandle Put(const std::string& url, const std::string& name) const
    {
        CurlHandle request = MakeRequest(url);
        SetFileToPut(request, upload.path);
        request.AddHeader("Content-Type", GetPictureType(upload.path));
        request.AddHeader("Content-Disposition", "attachment; filename=\"" + name + "\"");
        return request;
    }

    CurlHandle Link(const std::string& linkInfo) const
    {
        // The path has no leading slash, unlike the one in AskForLink, so GetServerAddress has to
        // end with one.
        return MakeForm(URL(host).GetServerAddress() + "upload/api_link_file",
                        {{"session_token", token},
                         {"entity_type", IsThumbnail() ? "Version" : "Note"},
                         {"entity_id", std::to_string(upload.entityId)},
                         {"upload_link_info", linkInfo}});
    }

    const ShotgunUpload upload;
    const bool loggedIn = ShotgunSession::GetInstance().loggedIn;
    const std::string host = ShotgunSession::GetInstance().host;
    const std::string token = ShotgunSession::GetInstance().sessionToken;
    std::optional<ProxySettings> proxy;
    // Held by pointer, because Send copies the sender into the work and the handler must see what
    // that copy writes.
    const std::shared_ptr<bool> mayBeDoubled = std::make_shared<bool>(false);
};

void Send(ShotgunNetwork& network, const ShotgunUpload& upload,
          TrackerReply (Sender::*way)(const Perform&) const, ShotgunUploadHandler handler)
{
    const Sender sender(upload);
    network.Run(
        [sender, way](const Perform& perform) {
            return sender.CanSend() ? (sender.*way)(perform) : TrackerReply();
        },
        [handler = std::move(handler), mayBeDoubled = sender.MayBeDoubled()](const TrackerReply& reply) {
            // "1:567" gives the pieces 1 and 567, and so the id 567; a bare "1" is accepted with
            // the id -1.
            const std::vector<std::string> pieces = SplitStringOnAny(reply.text, ":\n");
            const int id = IsAgreement(reply) && pieces.size() > 1 ? ParseInt(pieces[1]) : 0;
            handler({IsAgreement(reply), id > 0 ? id : -1, *mayBeDoubled, reply.timedOut});
        });
}

} // namespace

bool IsOwnUpload(const std::string& fileName)
{
    return fileName.find(GetClientId()) != std::string::npos;
}

// ShotgunSendFileS3 does not ask this itself, so the choice between the two ways lies with the
// caller.
bool UseS3Upload()
{
    return ShotgunSession::GetInstance().s3DirectUploads &&
           !Preferences::GetInstance()->ShotgunForceDirectUpload;
}

void ShotgunSendFile(ShotgunNetwork& network, const ShotgunUpload& upload, ShotgunUploadHandler handler)
{
    Send(network, upload, &Sender::SendToSite, std::move(handler));
}

void ShotgunSendFileS3(ShotgunNetwork& network, const ShotgunUpload& upload, ShotgunUploadHandler handler)
{
    Send(network, upload, &Sender::SendToStorage, std::move(handler));
}
