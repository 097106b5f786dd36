#include "common/nim/NimExportNote.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/nim/NIMClient.h"
#include "common/trackers/ReplyValues.h"

#include <algorithm>
#include <deque>

namespace
{

struct NoteUpload {
    std::string query, imagePath;
    bool* sent; ///< in the run's notes
};

struct Uploads {
    NIMClient& client;
    TrackerRequests& requests;
    std::shared_ptr<NimExportNotes> notes;
    PublishRun::Step step;
    std::string& refusal;
    std::string server; ///< their numbers name something else on another one, which the user may choose
    std::deque<NoteUpload> waiting;
};

/// Old servers answer "1", newer ones an object, or an array with one.
bool IsAccepted(const NIMReply& reply)
{
    if (!reply.isOk || !reply.error.empty())
        return false;
    const JSONValue& answer = reply.value.IsArray() ? Element(reply.value, 0) : reply.value;
    if (!answer.IsObject())
        return TrimWhiteSpace(reply.text).starts_with('1') || answer.GetBool();
    const JSONValue& success = Member(answer, "success");
    return success != JSONValue(false) && success != JSONValue("false");
}

void SendNext(const std::shared_ptr<Uploads>& uploads)
{
    if (uploads->waiting.empty()) {
        if (CountUnsentNotes(*uploads->notes) == 0)
            uploads->step.Succeed();
        return;
    }
    const NoteUpload next = uploads->waiting.front();
    uploads->waiting.pop_front();
    uploads->client.Upload(uploads->requests, next.query, next.imagePath,
                           [uploads, sent = next.sent](const NIMReply& reply) {
                               *sent = IsAccepted(reply);
                               if (uploads->refusal.empty())
                                   uploads->refusal = ToValidUtf8(reply.error);
                               // A silent server would keep the user waiting once for every note.
                               if (!reply.timedOut && uploads->client.GetSettings().url == uploads->server)
                                   SendNext(uploads);
                           });
}

/// A PDF saves the same picture once more, under another name.
bool IsSamePicture(const std::string& path, const std::string& before)
{
    return path == before || WaitForDisk([&] {
               const std::optional<std::string> picture = ReadWholeFile(path);
               return picture && picture == ReadWholeFile(before);
           });
}

} // namespace

int CountUnsentNotes(const NimExportNotes& notes)
{
    int count = 0;
    for (const NimExportNote& item : notes) {
        count += !item.movieNote.empty() && !item.movieNoteSent;
        count += static_cast<int>(std::ranges::count(item.frameNotes, false, &NimFrameNote::sent));
    }
    return count;
}

void MarkSentNotes(NimExportNotes& notes, const NimExportNotes& before)
{
    for (NimExportNote& item : notes)
        for (const NimExportNote& earlier : before) {
            if (earlier.dailiesId != item.dailiesId)
                continue;
            item.movieNoteSent |= earlier.movieNoteSent && earlier.movieNote == item.movieNote;
            for (NimFrameNote& note : item.frameNotes)
                note.sent |= std::ranges::any_of(earlier.frameNotes, [&note](const NimFrameNote& other) {
                    return other.sent && other.frame == note.frame && other.note == note.note &&
                           IsSamePicture(note.imagePath, other.imagePath);
                });
        }
}

void UploadNotes(NIMClient& client, TrackerRequests& requests, const std::shared_ptr<NimExportNotes>& notes,
                 const PublishRun::Step& step, std::string& refusal)
{
    refusal.clear();
    const auto uploads = std::make_shared<Uploads>(
        Uploads{client, requests, notes, step, refusal, client.GetSettings().url, {}});
    for (NimExportNote& item : *notes) {
        const auto add = [&](const std::string& text, const std::string& imagePath, int frame, bool& sent) {
            if (!sent)
                uploads->waiting.push_back(
                    {FormatText("uploadDailiesNote&dailiesID=%d&name=%s&note=%s&frame=%d&timer=-1&userID=%d",
                                item.dailiesId, UrlEncodePiece(GetFileNameFromPath(imagePath)).c_str(),
                                UrlEncode(text, true).c_str(), frame, client.GetUserId()),
                     imagePath, &sent});
        };
        for (auto note = item.frameNotes.rbegin(); note != item.frameNotes.rend(); ++note)
            add(note->note, note->imagePath, note->frame, note->sent);
        if (!item.movieNote.empty())
            add("Movie Note\n\n" + item.movieNote, "", 0, item.movieNoteSent);
    }
    SendNext(uploads);
}
