#include "common/ftrack/FtrackPublisher.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/ftrack/FtrackExportList.h"
#include "common/ftrack/FtrackLogin.h"
#include "common/ftrack/FtrackNetwork.h"
#include "common/ftrack/FtrackQueries.h"
#include "common/ftrack/FtrackReply.h"
#include "common/trackers/MergedText.h"
#include "common/trackers/ReplyValues.h"

#include <algorithm>
#include <map>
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
    MergedText mergedText;                                  ///< of the existing note that it replaces
};

namespace
{

std::string EscapeNoteContent(std::string text)
{
    ReplaceAll(text, "\n", "<br>");
    ReplaceAll(text, "\t", "    ");
    return text;
}

/// So that texts can be compared, whether they have been to the server or not.
std::string UnescapeNoteContent(std::string text)
{
    ReplaceAll(text, "<br>", "\n");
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

/// On the lane's thread, so that only the pictures under way are read and held, and the signed address is
/// used at once. The reply is the storage's, or a failure.
TrackerReply StoreFile(const TrackerRequests::Perform& perform, const FtrackConnection& connection,
                       const std::string& path, std::string& componentId)
{
    const std::optional<Upload> upload = DescribeUpload(path);
    if (!upload)
        return {};
    const TrackerReply reply = perform(GetPutMetadata(connection, *upload));
    const JSONValue metadata = ParseReply(reply.text);
    componentId = MemberText(metadata, "componentId");
    if (!reply.Ok() || componentId.empty() || MemberText(metadata, "url").empty())
        return {.timedOut = reply.timedOut};
    return perform(PutFile(*upload, metadata));
}

} // namespace

/// The user sits behind the busy box: a silent server is not waited for again and again.
TrackerRequests::Handler FtrackPublisher::GivingUpOnSilence(TrackerRequests::Handler handler)
{
    return [this, handler = std::move(handler)](const TrackerReply& reply) {
        if (reply.timedOut)
            requests.CancelAll();
        else
            handler(reply);
    };
}

void FtrackPublisher::Send(CurlHandle request, TrackerRequests::Handler handler)
{
    requests.Send(PublishLane(), std::move(request),
                  GivingUpOnSilence([this, handler = std::move(handler)](const TrackerReply& reply) {
                      if (FtrackLogin::GetInstance().IsEndedBy(reply))
                          return;
                      if (const std::string reason = ReadRefusal(reply); !reason.empty() && refusal.empty())
                          refusal = "The site says: " + reason;
                      handler(reply);
                  }));
}

FtrackPublisher::Step FtrackPublisher::Then(std::function<void()> next)
{
    return PublishRun([alive = std::weak_ptr(lifetime), next = std::move(next)](bool allSucceeded) {
               if (allSucceeded && !alive.expired())
                   next();
           })
        .AddStep();
}

/// The user may have chosen "Export" anew after a failure: the list then has the same notes under new
/// serials.
std::shared_ptr<FtrackPublisher::Progress> FtrackPublisher::TakeEarlierProgress(const FtrackExportNote& note)
{
    auto found =
        std::ranges::find_if(begunJobs, [&](const Job& job) { return job.note.serial == note.serial; });
    if (found == begunJobs.end())
        found = std::ranges::find_if(begunJobs, [&](const Job& job) {
            return !list.Find(job.note.serial) && job.note.versionId == note.versionId &&
                   job.note.origin == note.origin;
        });
    if (found == begunJobs.end())
        return nullptr;
    const std::shared_ptr<Progress> progress = found->progress;
    begunJobs.erase(found);
    return progress;
}

void FtrackPublisher::PublishNotes(const PublishRun& run, const std::vector<FtrackVersion>& versions)
{
    refusal.clear();
    std::vector<Job> jobs;
    for (const FtrackExportNote& note : list.GetNotes()) {
        std::shared_ptr<Progress> progress = TakeEarlierProgress(note);
        if (!progress) {
            progress = std::make_shared<Progress>();
            for (const FtrackVersion& version : versions)
                progress->olderNoteIds.insert(version.noteIds.begin(), version.noteIds.end());
        }
        jobs.push_back({note, "", progress});
    }
    begunJobs.insert(begunJobs.end(), jobs.begin(), jobs.end());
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
        if (!reply.HasResults()) // there may be one: each try would add another
            return;
        Send(Create("NoteCategory", {{"name", FtrackQueries::noteCategoryName}, {"color", "#3DA7EB"}}),
             [this, found](const TrackerReply& answer) {
                 if (const FtrackReply created(answer); created.IsConfirmed())
                     return found(created.GetNewId());
                 if (const std::string reason = ReadRefusal(answer); !reason.empty())
                     refusal = FormatText("The site refuses the note category \"%s\": %s",
                                          FtrackQueries::noteCategoryName, reason.c_str());
             });
    });
}

void FtrackPublisher::StartNote(const Job& job, const Step& whole)
{
    const Step step = Then([this, note = job.note, whole] {
        std::erase_if(begunJobs, [&](const Job& begun) { return begun.note.serial == note.serial; });
        list.Remove(note.serial);
        onNotePublished(note);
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
    const std::vector<FtrackReply::Entity> present = notes.GetEntities();
    const auto isOurs = [&](const auto& note) { return note.Text("id") == progress.publishedNoteId; };
    if (std::ranges::none_of(present, isOurs)) // somebody may have deleted the unfinished note
        progress.publishedNoteId.clear();
    for (const FtrackReply::Entity& note : present) {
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
    const auto componentId = std::make_shared<std::string>();
    requests.Run(
        PublishLane(),
        [connection = FtrackLogin::GetInstance().connection, path, componentId](const auto& perform) {
            return StoreFile(perform, connection, path, *componentId);
        },
        GivingUpOnSilence([=, this](const TrackerReply& stored) {
            if (stored.Ok())
                RegisterComponent(job, path, *componentId, step);
        }));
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
    job.progress->wasSent = true;
    if (!note.mergeNoteId.empty())
        return MergeNote(job, step);
    if (!job.progress->publishedNoteId.empty())
        return UpdateNote(job, job.progress->publishedNoteId, content, step);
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

void FtrackPublisher::MergeNote(const Job& job, const Step& step)
{
    const FtrackExportNote& note = job.note;
    Send(Query({FtrackQueries::NotesOfVersion(note.versionId)}), [=, this](const TrackerReply& answer) {
        const FtrackReply reply(answer);
        for (const FtrackReply::Entity& existing : reply.GetEntities()) {
            if (existing.Text("id") != note.mergeNoteId)
                continue;
            const std::string content = job.progress->mergedText.Update(
                UnescapeNoteContent(note.content), UnescapeNoteContent(note.mergeNoteContent),
                UnescapeNoteContent(existing.Text("content")));
            UpdateNote(job, note.mergeNoteId, EscapeNoteContent(content), step);
        }
    });
}

void FtrackPublisher::UpdateNote(const Job& job, const std::string& id, const std::string& content,
                                 const Step& step)
{
    Send(Update("Note", id, {{"content", content}}), [=, this](const TrackerReply& reply) {
        if (FtrackReply(reply).IsConfirmed())
            CompleteNote(job, id, step);
    });
}

void FtrackPublisher::NoteWasCreated(const Job& job, const std::string& id)
{
    job.progress->publishedNoteId = id;
    job.progress->unconfirmedContent.reset();
    for (const Job& other : begunJobs) // another note may have the same text
        other.progress->olderNoteIds.insert(id);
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
