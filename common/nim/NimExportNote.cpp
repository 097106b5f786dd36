#include "common/nim/NimExportNote.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/nim/NIMClient.h"
#include "common/session/OrderedMovieList.h"
#include "common/trackers/ExportNotes.h"
#include "common/trackers/ReplyValues.h"

#include <algorithm>
#include <deque>

namespace
{

struct NoteUpload {
    std::string query, imagePath;
    int dailiesId;
    std::string hash;
    bool* sent; ///< in the run's notes
};

struct Uploads {
    NIMClient& client;
    TrackerRequests& requests;
    std::shared_ptr<NimExportNotes> notes;
    OrderedMovieList& playList;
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

std::string HashNote(const NimExportNote& item)
{
    return HashHex(HashKind::Sha1, FormatText("NIM %d\n", item.dailiesId) + item.movieNote);
}

std::string HashNote(const NimExportNote& item, const NimFrameNote& note, bool hasPicture)
{
    return HashHex(HashKind::Sha1, FormatText("NIM %d, frame %d\n", item.dailiesId, note.frame) +
                                       (hasPicture ? note.drawings : "") + "\n" + note.note);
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
    uploads->client.Upload(
        uploads->requests, next.query, next.imagePath, [uploads, next](const NIMReply& reply) {
            *next.sent = IsAccepted(reply);
            if (*next.sent)
                RememberSentNotes(uploads->playList,
                                  [&](const MovieListEntry& item) {
                                      return item.trackerIds.nimDailiesId == next.dailiesId;
                                  },
                                  {next.hash});
            if (uploads->refusal.empty())
                uploads->refusal = ToValidUtf8(reply.error);
            // A silent server would keep the user waiting once for every note.
            if (!reply.timedOut && uploads->client.GetSettings().url == uploads->server)
                SendNext(uploads);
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

void MarkSentNotes(NimExportNote& item, const std::set<std::string>& sentNotes)
{
    item.movieNoteSent = sentNotes.contains(HashNote(item));
    for (NimFrameNote& note : item.frameNotes)
        note.sent = sentNotes.contains(HashNote(item, note, true)) ||
                    (note.imagePath.empty() && sentNotes.contains(HashNote(item, note, false)));
}

void UploadNotes(NIMClient& client, TrackerRequests& requests, const std::shared_ptr<NimExportNotes>& notes,
                 OrderedMovieList& playList, const PublishRun::Step& step, std::string& refusal)
{
    refusal.clear();
    const auto uploads = std::make_shared<Uploads>(
        Uploads{client, requests, notes, playList, step, refusal, client.GetSettings().url, {}});
    for (NimExportNote& item : *notes) {
        const auto add = [&](const std::string& text, const std::string& imagePath, int frame,
                             const std::string& hash, bool& sent) {
            if (!sent)
                uploads->waiting.push_back(
                    {FormatText("uploadDailiesNote&dailiesID=%d&name=%s&note=%s&frame=%d&timer=-1&userID=%d",
                                item.dailiesId, UrlEncodePiece(GetFileNameFromPath(imagePath)).c_str(),
                                UrlEncode(text, true).c_str(), frame, client.GetUserId()),
                     imagePath, item.dailiesId, hash, &sent});
        };
        for (auto note = item.frameNotes.rbegin(); note != item.frameNotes.rend(); ++note)
            add(note->note, note->imagePath, note->frame, HashNote(item, *note, !note->imagePath.empty()),
                note->sent);
        if (!item.movieNote.empty())
            add("Movie Note\n\n" + item.movieNote, "", 0, HashNote(item), item.movieNoteSent);
    }
    SendNext(uploads);
}
