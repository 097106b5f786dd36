#include "common/shotgrid/ShotgunPublisher.h"

#include "common/foundations/Text.h"
#include "common/shotgrid/ShotgunClient.h"
#include "common/shotgrid/ShotgunExportList.h"
#include "common/shotgrid/ShotgunSession.h"
#include "common/shotgrid/ShotgunSite.h"
#include "common/shotgrid/ShotgunUploads.h"
#include "common/trackers/MergedText.h"
#include "common/trackers/ReplyValues.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <utility>

using namespace ShotgunRequests;

struct ShotgunPublisher::Progress {
    ShotgunExportNote note; ///< as it was last tried
    /// The frames that the site has taken. -1 where it has not told the attachment's id.
    std::map<std::string, int> attachmentIdByPath;
    int newestOlderNoteId = 0;                     ///< of the notes that the Version had before
    std::optional<std::string> unconfirmedContent; ///< of a note that may have been created
    int createdNoteId = -1;                        ///< of one that was
    MergedText mergedText;                         ///< of the note that it is merged into
    bool mayHoldDoubles = false;                   ///< the site may have attached a frame twice
};

struct ShotgunPublisher::Chain {
    ShotgunExportNote note; ///< with all its addressees
    ShotgunEntityRef linkedEntity;
    bool viaStorage;
    std::shared_ptr<Progress> progress;
    PublishRun::Step step;
    JSONValue::Array earlierAddressees = {}; ///< of the note that it is merged into

    int GetNoteId() const { return note.target.id != -1 ? note.target.id : progress->createdNoteId; }

    /// Those that the site has, in the note's order.
    JSONValue::Array GetAttachments() const
    {
        JSONValue::Array attachments;
        for (const ShotgunAttachment& attachment : note.attachments)
            if (!attachment.IsLocalOnly())
                attachments.push_back(EntityRef("Attachment", attachment.attachmentId));
            else if (progress->attachmentIdByPath.contains(attachment.path))
                attachments.push_back(
                    EntityRef("Attachment", progress->attachmentIdByPath.at(attachment.path)));
        return attachments;
    }

    JSONValue::Array GetLinks() const
    {
        JSONValue::Array links{EntityRef("Version", note.versionId)};
        if (linkedEntity.IsSet())
            links.push_back(EntityRef(linkedEntity.type, linkedEntity.id));
        if (note.playlistId != -1)
            links.push_back(EntityRef("Playlist", note.playlistId));
        return links;
    }

    /// None when nobody was chosen: then an update leaves them as they are. Otherwise it replaces them.
    JSONValue::Array GetAddressees() const
    {
        JSONValue::Array addressees;
        for (const bool groups : {false, true})
            for (const ShotgunAddressee& addressee : note.addressees)
                if (addressee.isGroup == groups)
                    addressees.push_back(EntityRef(groups ? "Group" : "HumanUser", addressee.id));
        if (!addressees.empty())
            std::ranges::copy_if(earlierAddressees, std::back_inserter(addressees),
                                 [&](const JSONValue& one) { return !std::ranges::count(addressees, one); });
        return addressees;
    }

    /// An update replaces the attachments, so one whose upload was never confirmed does not stay as a double.
    ShotgunFieldValues GetFields() const
    {
        const bool isNew = GetNoteId() == -1;
        ShotgunFieldValues fields;
        if (isNew)
            fields.emplace_back("subject", note.subject);
        fields.emplace_back("content", note.content);
        if (isNew) {
            fields.emplace_back("project", EntityRef("Project", note.projectId));
            fields.emplace_back("note_links", GetLinks());
        }
        if (JSONValue::Array attachments = GetAttachments(); !isNew || !attachments.empty())
            fields.emplace_back("attachments", std::move(attachments));
        if (JSONValue::Array addressees = GetAddressees(); !addressees.empty())
            fields.emplace_back("addressings_to", std::move(addressees));
        return fields;
    }
};

namespace
{

/// Whether writing `note` over `tried` loses none of its text and none of its frames.
bool Repeats(const ShotgunExportNote& note, const ShotgunExportNote& tried)
{
    return note.versionId == tried.versionId && note.movieIndex == tried.movieIndex &&
           note.subject == tried.subject && note.content == tried.content &&
           std::ranges::all_of(tried.attachments, [&](const ShotgunAttachment& attachment) {
               return std::ranges::count(note.attachments, attachment.frame, &ShotgunAttachment::frame) > 0;
           });
}

/// Brings the files of a note, prepared for its target as the user saw it, to what that holds `now`: what
/// somebody else has attached since joins them, and what they took off goes.
void FollowTarget(ShotgunExportNote& note, const ShotgunNote& now)
{
    const ShotgunNote& seen = note.target;
    const auto holds = [](const ShotgunNote& target, const ShotgunAttachment& file) {
        return std::ranges::count(target.attachments, file.attachmentId, &ShotgunAttachment::attachmentId) >
               0;
    };
    std::erase_if(note.attachments, [&](const ShotgunAttachment& attachment) {
        return !attachment.IsLocalOnly() && !holds(now, attachment);
    });
    for (const ShotgunAttachment& attachment : now.attachments)
        if (!holds(seen, attachment) && !IsOwnUpload(attachment.path))
            note.attachments.push_back(attachment);
}

/// Colleagues publish the notes of the same session, with the same texts. A script has no login, and not
/// everybody may see those of others: then the texts alone have to tell.
bool MayBeOwnNote(const JSONValue& note)
{
    const std::string user = FoldCase(ShotgunSession::GetInstance().userLogin);
    const std::string author = FoldCase(MemberText(note, "created_by.HumanUser.login"));
    return author.empty() ||
           (!user.empty() &&
            (user == author || user == FoldCase(MemberText(note, "created_by.HumanUser.email"))));
}

ShotgunFindRequest FindNotes(int versionId)
{
    return {"Note",
            {"subject", "content", "created_by.HumanUser.login", "created_by.HumanUser.email"},
            JSONValue::Array{Is("note_links", EntityRef("Version", versionId))},
            {"created_at", false}};
}

} // namespace

/// After a failure the user may have opened the preview anew, which gives all notes new serials. What was
/// created for the same note is then brought up to date, with all its pictures: they may have been drawn on.
std::shared_ptr<ShotgunPublisher::Progress> ShotgunPublisher::GetProgress(const ShotgunExportNote& note)
{
    for (const std::shared_ptr<Progress>& progress : begun)
        if (progress->note.serial == note.serial) {
            progress->note = note;
            return progress;
        }
    for (const std::shared_ptr<Progress>& progress : begun) {
        ShotgunExportNote& tried = progress->note;
        if (Repeats(note, tried) &&
            std::ranges::count(list.GetNotes(), tried.serial, &ShotgunExportNote::serial) == 0) {
            tried = note;
            progress->attachmentIdByPath.clear();
            return progress;
        }
    }
    return begun.emplace_back(std::make_shared<Progress>(Progress{note}));
}

void ShotgunPublisher::PublishNotes(const PublishRun& run, const ShotgunClient& client)
{
    refusal.clear();
    for (ShotgunExportNote note : std::vector(list.GetNotes())) {
        const ShotgunVersion& version = client.FindVersion(note.versionId);
        const std::shared_ptr<Progress> progress = GetProgress(note);
        std::erase_if(progress->attachmentIdByPath, [](const auto& entry) { return entry.second == -1; });
        if (!progress->unconfirmedContent)
            for (const ShotgunNote& older : version.notes)
                progress->newestOlderNoteId = std::max(progress->newestOlderNoteId, older.id);
        note.addressees = list.GetAddressees(note.serial);
        const Job job = std::make_shared<Chain>(
            Chain{note, version.linkedEntity, UseS3Upload(), progress, run.AddStep()});
        if (version.id == -1 && !note.IsEmpty())
            ReadVersion(job);
        else
            Start(job);
    }
}

/// The preview could not: without this the note would not appear with the Version's shot, and an older one
/// with the same text might be taken for it.
void ShotgunPublisher::ReadVersion(const Job& job)
{
    const ShotgunFindRequest find{"Version", {"entity"}, JSONValue::Array{Is("id", job->note.versionId)}};
    Call(find.ToCall(), [this, job](const ShotgunReply& reply) {
        const std::vector<JSONValue> found = reply.GetEntities();
        if (found.empty())
            return;
        const auto complete = std::make_shared<Chain>(*job);
        complete->linkedEntity = ::ReadVersion(found[0]).linkedEntity;
        if (job->progress->unconfirmedContent)
            return Start(complete);
        Call(FindNotes(job->note.versionId).ToCall(), [this, complete](const ShotgunReply& notes) {
            if (!notes.HasEntities())
                return;
            int& newest = complete->progress->newestOlderNoteId;
            for (const JSONValue& note : notes.GetEntities())
                newest = std::max(newest, ReadId(note));
            Start(complete);
        });
    });
}

void ShotgunPublisher::Start(const Job& job)
{
    // The target is read right before it is written: others may write there while the frames go up.
    const bool isMerged = job->note.target.id != -1 && !job->note.IsEmpty();
    if (isMerged && job->viaStorage)
        ReadTarget(job);
    else if (isMerged)
        UploadFrames(job, [this, job] { ReadTarget(job); });
    else if (job->progress->unconfirmedContent || job->progress->createdNoteId != -1)
        LookForCreatedNote(job);
    else
        Begin(job);
}

void ShotgunPublisher::Call(const ShotgunCall& call, ShotgunNetwork::Handler next,
                            std::function<bool()> tryOtherwise)
{
    const auto handle = [this, next = std::move(next),
                         tryOtherwise = std::move(tryOtherwise)](const ShotgunReply& reply) {
        // The user sits behind the busy box: a silent site is not waited for again and again.
        if (reply.timedOut)
            return Cancel();
        if (!reply.GetResults().IsNull())
            return next(reply);
        const bool goesOn = reply.WasRefused() && tryOtherwise && tryOtherwise();
        if (!goesOn && refusal.empty())
            refusal = reply.GetRefusal();
    };
    network.Call(call, handle);
}

void ShotgunPublisher::ReadTarget(const Job& job)
{
    const ShotgunFindRequest find{"Note",
                                  {"content", "attachments", "addressings_to"},
                                  JSONValue::Array{Is("id", job->note.target.id)}};
    Call(find.ToCall(), [this, job](const ShotgunReply& reply) {
        const std::vector<JSONValue> found = reply.GetEntities();
        if (found.empty())
            return;
        ShotgunNote now = ReadNote(found[0]);
        for (const JSONValue& file : Member(found[0], "attachments").GetArray())
            now.attachments.push_back({.path = ReadText(file, "name"), .attachmentId = ReadId(file)});
        const auto current = std::make_shared<Chain>(*job);
        FollowTarget(current->note, now);
        for (const JSONValue& one : Member(found[0], "addressings_to").GetArray())
            current->earlierAddressees.push_back(EntityRef(MemberText(one, "type"), ReadId(one)));
        current->note.content =
            job->progress->mergedText.Update(job->note.content, job->note.target.content, now.content);
        Begin(current);
    });
}

/// Of an earlier try. A request whose answer was lost may have been carried out all the same, and a note that
/// was created may have been deleted since.
void ShotgunPublisher::LookForCreatedNote(const Job& job)
{
    Call(FindNotes(job->note.versionId).ToCall(), [this, job](const ShotgunReply& reply) {
        if (!reply.HasEntities())
            return;
        Progress& progress = *job->progress;
        const int createdId = std::exchange(progress.createdNoteId, -1);
        for (const JSONValue& note : reply.GetEntities())
            if (ReadId(note) == createdId ||
                (progress.unconfirmedContent && ReadId(note) > progress.newestOlderNoteId &&
                 MayBeOwnNote(note) && ReadText(note, "subject") == job->note.subject &&
                 TrimWhiteSpace(ReadText(note, "content")) == TrimWhiteSpace(*progress.unconfirmedContent)))
                progress.createdNoteId = std::max(progress.createdNoteId, ReadId(note));
        progress.unconfirmedContent.reset();
        if (progress.createdNoteId == -1)
            progress.attachmentIdByPath.clear(); // the files may have gone with it
        Begin(job);
    });
}

void ShotgunPublisher::Begin(const Job& job)
{
    if (job->note.IsEmpty() && job->GetNoteId() == -1) {
        SetVersionStatus(job);
    } else if (job->note.IsEmpty()) {
        Call(Delete("Note", job->GetNoteId()), [this, job](const ShotgunReply& reply) {
            if (reply.GetResults().IsBool()) // false: it was gone already
                SetVersionStatus(job);
        });
    } else if (job->viaStorage) {
        WriteNote(job);
    } else {
        UploadFrames(job, [this, job] { WriteNote(job); });
    }
}

/// Those that the site lacks, one after the other, so that they keep their order there.
void ShotgunPublisher::UploadFrames(const Job& job, std::function<void()> next)
{
    const auto frame = std::ranges::find_if(job->note.attachments, [&](const ShotgunAttachment& attachment) {
        return attachment.IsLocalOnly() && !job->progress->attachmentIdByPath.contains(attachment.path);
    });
    if (frame == job->note.attachments.end())
        return next();
    const ShotgunUpload upload{ShotgunUpload::Frame, frame->path, frame->frame,
                               job->viaStorage ? job->GetNoteId() : job->note.projectId};
    const auto uploaded = [this, job, upload, next](const ShotgunUploadResult& result) {
        if (result.timedOut)
            return Cancel();
        if (!result.isAccepted || (!job->viaStorage && result.attachmentId == -1))
            return;
        job->progress->attachmentIdByPath[upload.path] = result.attachmentId;
        job->progress->mayHoldDoubles |= result.mayBeDoubled;
        site.attachmentFrames[result.attachmentId] = upload.frame;
        UploadFrames(job, next);
    };
    (job->viaStorage ? ShotgunSendFileS3 : ShotgunSendFile)(network, upload, uploaded);
}

void ShotgunPublisher::WriteNote(const Job& job)
{
    const bool isNew = job->GetNoteId() == -1;
    if (isNew)
        job->progress->unconfirmedContent = job->note.content;
    const auto writeWithoutPlaylist = [this, job, isNew] {
        if (!isNew || job->note.playlistId == -1)
            return false;
        const auto unlisted = std::make_shared<Chain>(*job);
        unlisted->note.playlistId = -1; // the session may have outlived it on the site
        WriteNote(unlisted);
        return true;
    };
    Call(
        isNew ? Create("Note", job->GetFields()) : Update("Note", job->GetNoteId(), job->GetFields()),
        [this, job, isNew](const ShotgunReply& reply) {
            const int id = ReadId(reply.GetWritten());
            if (id == -1)
                return;
            if (isNew) {
                job->progress->createdNoteId = id;
                job->progress->unconfirmedContent.reset();
            }
            UploadFrames(job, [this, job] { RemoveDoubles(job); });
        },
        writeWithoutPlaylist);
}

void ShotgunPublisher::RemoveDoubles(const Job& job)
{
    if (!std::exchange(job->progress->mayHoldDoubles, false))
        return SetVersionStatus(job);
    Call(Update("Note", job->GetNoteId(), {{"attachments", job->GetAttachments()}}),
         [this, job](const ShotgunReply& reply) {
             if (ReadId(reply.GetWritten()) != -1)
                 SetVersionStatus(job);
         });
}

void ShotgunPublisher::SetVersionStatus(const Job& job)
{
    if (job->note.statusCode.empty())
        return Finish(job);
    Call(Update("Version", job->note.versionId, {{"sg_status_list", job->note.statusCode}}),
         [this, job](const ShotgunReply& reply) {
             if (ReadId(reply.GetWritten()) != -1)
                 Finish(job);
         });
}

void ShotgunPublisher::Finish(const Job& job)
{
    list.Remove(job->note.serial);
    std::erase(begun, job->progress);
    onNotePublished(job->note);
    job->step.Succeed();
}

void CreateVersion(ShotgunNetwork& network, const ShotgunNewVersion& version,
                   std::function<void(std::optional<int> id)> done)
{
    const ShotgunCall create = Create("Version", {{"code", version.code},
                                                  {"project", EntityRef("Project", version.projectId)},
                                                  {"description", version.description},
                                                  {"sg_path_to_movie", version.pathToMovie}});
    network.Call(create, [&network, version, done = std::move(done)](const ShotgunReply& reply) {
        const int id = ReadId(reply.GetWritten());
        if (id != -1)
            (UseS3Upload() ? ShotgunSendFileS3 : ShotgunSendFile)(
                network, {ShotgunUpload::VersionThumbnail, version.thumbnailPath, -1, id},
                [](const ShotgunUploadResult&) {});
        done(id != -1 || reply.WasRefused() ? std::optional(id) : std::nullopt);
    });
}
