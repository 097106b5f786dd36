#include "common/ftrack/FtrackPublisher.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/ftrack/FtrackExportList.h"
#include "common/ftrack/FtrackLogin.h"
#include "common/ftrack/FtrackNetwork.h"
#include "common/ftrack/FtrackQueries.h"
#include "common/ftrack/FtrackReply.h"
#include "common/trackers/ReplyValues.h"

#include <optional>
#include <set>
#include <utility>

using namespace FtrackNetwork;

struct FtrackPublisher::Progress {
    std::map<std::string, std::string> componentByPath; ///< pictures that are in the server's storage
    std::set<std::string> olderNoteIds;
    /// Something was written to the version, though its answer may have been lost.
    bool wasSent = false;
    std::optional<std::string> unconfirmedContent;          ///< of a note that may have been created
    std::string publishedNoteId;                            ///< of one that was
    std::set<std::pair<std::string, std::string>> attached; ///< note and component
};

namespace
{

std::string EscapeNoteContent(std::string text)
{
    ReplaceAll(text, "\n", "<br>");
    ReplaceAll(text, "\t", "    ");
    return text;
}

std::optional<Upload> DescribeUpload(const std::string& path)
{
    const std::string content = IsReadable(path) ? ReadWholeFile(path).value_or("") : "";
    if (content.empty())
        return std::nullopt;
    Hasher hasher(HashKind::Md5);
    hasher.Add(content);
    return Upload{path, RandomAlphanumericString(16) + "." + GetFileExtension(path),
                  Base64Encode(hasher.Bytes()), content.size()};
}

} // namespace

void FtrackPublisher::Send(CurlHandle request, TrackerRequests::Handler handler)
{
    requests.Send(PublishLane(), std::move(request),
                  [this, handler = std::move(handler)](const TrackerReply& reply) {
                      // The user sits behind the busy box: a silent server is not waited for again and again.
                      if (reply.timedOut)
                          requests.CancelAll();
                      else
                          handler(reply);
                  });
}

FtrackPublisher::Step FtrackPublisher::Then(std::function<void()> next)
{
    return PublishRun([alive = std::weak_ptr(lifetime), next = std::move(next)](bool allSucceeded) {
               if (allSucceeded && !alive.expired())
                   next();
           })
        .AddStep();
}

void FtrackPublisher::PublishNotes(const PublishRun& run, const std::vector<FtrackVersion>& versions)
{
    std::erase_if(progressBySerial, [this](const auto& entry) { return !list.Find(entry.first); });
    std::vector<Job> jobs;
    for (const FtrackExportNote& note : list.GetNotes()) {
        std::shared_ptr<Progress>& progress = progressBySerial[note.serial];
        if (!progress) {
            progress = std::make_shared<Progress>();
            for (const FtrackVersion& version : versions)
                progress->olderNoteIds.insert(version.noteIds.begin(), version.noteIds.end());
        }
        jobs.push_back({note, "", progress});
    }
    FindNoteCategory([this, jobs, step = run.AddStep()](const std::string& categoryId) {
        for (Job job : jobs) {
            job.categoryId = categoryId;
            StartNote(job, step.AddStep());
        }
        step.Succeed();
    });
}

void FtrackPublisher::FindNoteCategory(std::function<void(const std::string& id)> found)
{
    Send(Query({FtrackQueries::NoteCategory()}), [this, found](const TrackerReply& answer) {
        const FtrackReply reply(answer);
        for (const FtrackReply::Entity& category : reply.GetEntities())
            if (!category.Text("id").empty())
                return found(category.Text("id"));
        Send(Create("NoteCategory", {{"name", FtrackQueries::noteCategoryName}, {"color", "#3DA7EB"}}),
             [found](const TrackerReply& answer) {
                 if (const FtrackReply created(answer); created.IsConfirmed())
                     found(created.GetNewId());
             });
    });
}

void FtrackPublisher::StartNote(const Job& job, const Step& whole)
{
    const Step step = Then([this, serial = job.note.serial, whole] {
        list.Remove(serial);
        whole.Succeed();
    });
    if (!job.progress->wasSent)
        return UploadFrames(job, step);
    Send(Query({FtrackQueries::NotesOfVersion(job.note.versionId)}), [=, this](const TrackerReply& answer) {
        if (const FtrackReply reply(answer); reply.HasResults()) {
            LearnWhatArrived(job, reply);
            UploadFrames(job, step);
        }
    });
}

/// A request whose answer was lost may have been carried out all the same.
void FtrackPublisher::LearnWhatArrived(const Job& job, const FtrackReply& notes)
{
    Progress& progress = *job.progress;
    for (const FtrackReply::Entity& note : notes.GetEntities()) {
        const std::string id = note.Text("id");
        for (const FtrackReply::Entity& attachment : note.List("note_components"))
            progress.attached.emplace(id, attachment.Text("component_id"));
        if (progress.unconfirmedContent == note.Text("content") && !progress.olderNoteIds.contains(id) &&
            note.Text("user_id") == FtrackLogin::GetInstance().userId)
            NoteWasCreated(job, id);
    }
}

void FtrackPublisher::UploadFrames(const Job& job, const Step& step)
{
    const Step uploads = Then([=, this] { PublishNote(job, step); });
    for (const FtrackExportFrame& frame : job.note.frames)
        if (frame.existingComponentId.empty() && !job.progress->componentByPath.contains(frame.imagePath))
            UploadFrame(job, frame.imagePath, uploads.AddStep());
    uploads.Succeed();
}

void FtrackPublisher::UploadFrame(const Job& job, const std::string& path, const Step& step)
{
    const std::optional<Upload> upload = DescribeUpload(path);
    if (!upload)
        return;
    Send(GetPutMetadata(*upload), [=, this](const TrackerReply& reply) {
        const JSONValue metadata = ParseReply(reply.text);
        const std::string componentId = MemberText(metadata, "componentId");
        if (!reply.Ok() || componentId.empty() || MemberText(metadata, "url").empty())
            return;
        Send(PutFile(*upload, metadata), [=, this](const TrackerReply& stored) {
            if (stored.Ok())
                RegisterComponent(job, path, componentId, step);
        });
    });
}

void FtrackPublisher::RegisterComponent(const Job& job, const std::string& path, const std::string& id,
                                        const Step& step)
{
    Send(Create("ComponentLocation", {{"location_id", serverLocationId}, {"component_id", id}}),
         [=](const TrackerReply& reply) {
             if (!FtrackReply(reply).IsConfirmed())
                 return;
             job.progress->componentByPath[path] = id;
             step.Succeed();
         });
}

void FtrackPublisher::PublishNote(const Job& job, const Step& step)
{
    const FtrackExportNote& note = job.note;
    const std::string content = EscapeNoteContent(note.content);
    const std::string existingId =
        note.mergeNoteId.empty() ? job.progress->publishedNoteId : note.mergeNoteId;
    job.progress->wasSent = true;
    if (!existingId.empty()) {
        Send(Update("Note", existingId, {{"content", content}}), [=, this](const TrackerReply& reply) {
            if (FtrackReply(reply).IsConfirmed())
                CompleteNote(job, existingId, step);
        });
        return;
    }
    JSONValue::Object attributes = {{"content", content},
                                    {"user_id", FtrackLogin::GetInstance().userId},
                                    {"parent_id", note.versionId},
                                    {"parent_type", "AssetVersion"}};
    if (!job.categoryId.empty())
        attributes["category_id"] = job.categoryId;
    job.progress->unconfirmedContent = content;
    Send(Create("Note", std::move(attributes)), [=, this](const TrackerReply& reply) {
        if (const std::string id = FtrackReply(reply).GetNewId(); !id.empty()) {
            NoteWasCreated(job, id);
            CompleteNote(job, id, step);
        }
    });
}

void FtrackPublisher::NoteWasCreated(const Job& job, const std::string& id)
{
    job.progress->publishedNoteId = id;
    job.progress->unconfirmedContent.reset();
    for (const auto& [serial, progress] : progressBySerial) // another note may have the same text
        progress->olderNoteIds.insert(id);
    if (onNoteCreated)
        onNoteCreated(id, job.note.versionId);
}

void FtrackPublisher::CompleteNote(const Job& job, const std::string& noteId, const Step& step)
{
    const auto sendAsStep = [&](CurlHandle request) {
        Send(std::move(request), [part = step.AddStep()](const TrackerReply& reply) {
            if (FtrackReply(reply).IsConfirmed())
                part.Succeed();
        });
    };
    if (job.note.statusChanged)
        sendAsStep(Update("AssetVersion", job.note.versionId, {{"status_id", job.note.status.id}}));
    for (const FtrackExportFrame& frame : job.note.frames) {
        if (!frame.existingComponentId.empty())
            continue;
        const std::string& componentId = job.progress->componentByPath.at(frame.imagePath);
        if (!job.progress->attached.contains({noteId, componentId}))
            sendAsStep(Create("NoteComponent", {{"component_id", componentId}, {"note_id", noteId}}));
    }
    step.Succeed();
}
