#include "common/shotgrid/ShotgunClient.h"

#include "common/foundations/Text.h"
#include "common/shotgrid/ShotgunSite.h"
#include "common/trackers/ReplyValues.h"

#include <algorithm>
#include <utility>

using namespace ShotgunRequests;
using Entities = ShotgunNetwork::Entities;

namespace
{

std::vector<std::string> GetVersionFields()
{
    return SplitFieldList(
        "cached_display_name,image,entity,project,view_by_current_user,created_at,created_by,"
        "created_by.HumanUser.image,user,description,sg_task,sg_status_list");
}

bool Holds(const std::string& text, const std::string& searchText)
{
    return searchText.empty() || FoldCase(text).find(FoldCase(searchText)) != std::string::npos;
}

} // namespace

ShotgunClient::ShotgunClient(const ShotgunSite& site, ShotgunPriority priority,
                             std::function<void()> onChanged)
    : site(site), onChanged(std::move(onChanged)), projectRequests(priority), listRequests(priority),
      thumbnailRequests(priority)
{
}

// -- Asking -------------------------------------------------------------------------------------------------

void ShotgunClient::FindProjects()
{
    projectRequests.CancelAll();
    hasFailed = false;
    const JSONValue::Array active{Is("archived", false), Is("is_template", false),
                                  Condition("name", "is_not", "Template Project")};
    projectRequests.FindAll({"Project", {"cached_display_name", "image"}, active, {"cached_display_name"}},
                            [this](const Entities& entities) {
                                if (!entities)
                                    return Fail();
                                projects.clear();
                                for (const JSONValue& entity : *entities)
                                    projects.push_back(ReadProject(entity));
                                onChanged();
                            });
}

void ShotgunClient::FindPlaylists(const ShotgunListing& listing)
{
    ShotgunFindRequest find{"Playlist",
                            {"cached_display_name", "project", "updated_at", "updated_by"},
                            JSONValue::Array{Is("project", EntityRef("Project", listing.projectId))},
                            {"cached_display_name"}};
    if (listing.sortPlaylistsByDate)
        find.sort = {"updated_at", false};
    if (listing.IsPaged() && !listing.searchText.empty())
        find.conditions->push_back(Condition("cached_display_name", "contains", listing.searchText));
    playlists.clear();
    FindList(find, listing, [this](const JSONValue& entity) { playlists.push_back(ReadPlaylist(entity)); });
}

void ShotgunClient::FindVersions(const ShotgunListing& listing)
{
    ShotgunFindRequest find = VersionsWithMedia(listing.projectId, listing.playlistId);
    find.returnFields = GetVersionFields();
    JSONValue::Array& conditions = *find.conditions;
    if (listing.linkedEntity.IsSet()) {
        conditions.push_back(Is("entity", EntityRef(listing.linkedEntity.type, listing.linkedEntity.id)));
        if (listing.excludedVersionId != -1)
            conditions.push_back(Condition("id", "is_not", listing.excludedVersionId));
    }
    if (listing.IsPaged() && !listing.searchText.empty())
        conditions.push_back(listing.searchByStatus
                                 ? Is("sg_status_list", site.StatusCodeFromName(listing.searchText))
                                 : Condition("cached_display_name", "contains", listing.searchText));
    FindList(find, listing, [this](const JSONValue& entity) { versions.push_back(ReadVersion(entity)); });
}

void ShotgunClient::BeginList()
{
    CancelPendingRequests();
    versions.clear();
    pageCount = 1;
}

void ShotgunClient::FindList(ShotgunFindRequest find, const ShotgunListing& listing,
                             std::function<void(const JSONValue&)> take)
{
    BeginList();
    const auto takeAll = [this, take](const Entities& entities) {
        if (!entities)
            return Fail();
        std::ranges::for_each(*entities, take);
        onChanged();
    };
    if (!listing.IsPaged())
        return listRequests.FindAll(find, takeAll);
    find.page = listing.page;
    find.entitiesPerPage = listing.pageSize;
    listRequests.FindPage(find, [this, takeAll](const ShotgunReply& reply, const ShotgunFindRequest& page) {
        pageCount = std::max(reply.GetPageCount(page), page.page);
        takeAll(reply.HasEntities() ? Entities(reply.GetEntities()) : std::nullopt);
    });
}

void ShotgunClient::FindVersionsById(const std::vector<int>& ids)
{
    BeginList();
    for (const int id : ids) {
        const ShotgunFindRequest find{
            "Version", GetVersionFields(), JSONValue::Array{Is("id", id)}, {"created_at", false}};
        listRequests.Call(find.ToCall(), [this, id](const ShotgunReply& reply) {
            const std::vector<JSONValue> found = reply.GetEntities();
            if (found.empty() || ReadId(found[0]) != id)
                return Fail();
            if (FindVersion(id).id == -1) {
                versions.push_back(ReadVersion(found[0]));
                FindNotes(id);
            }
            onChanged();
        });
    }
}

ShotgunVersion& ShotgunClient::GetStored(int versionId)
{
    // Whatever empties the list cancels the requests that come here.
    return *std::ranges::find(versions, versionId, &ShotgunVersion::id);
}

void ShotgunClient::FindNotes(int versionId)
{
    const ShotgunFindRequest find{
        "Note",
        {"content", "created_at", "created_by", "created_by.HumanUser.image", "client_note"},
        JSONValue::Array{Is("note_links", EntityRef("Version", versionId))},
        {"created_at", false}};
    listRequests.Call(find.ToCall(), [this, versionId](const ShotgunReply& reply) {
        if (!reply.HasEntities())
            return Fail();
        for (const JSONValue& entity : reply.GetEntities())
            GetStored(versionId).notes.push_back(ReadNote(entity));
        FindAttachments(versionId);
        onChanged();
    });
}

void ShotgunClient::FindAttachments(int versionId)
{
    const ShotgunFindRequest find{
        "Attachment",
        {"this_file", "image", "created_at", "created_by", "created_by.HumanUser.image", "attachment_links"},
        JSONValue::Array{Is("attachment_links.Note.note_links", EntityRef("Version", versionId))},
        {"created_at"}};
    const auto take = [this, versionId](const Entities& entities) {
        if (!entities)
            return Fail();
        ShotgunVersion& version = GetStored(versionId);
        for (const JSONValue& entity : *entities) {
            ShotgunAttachment attachment = ReadAttachment(entity);
            if (attachment.frame == -1 && site.attachmentFrames.contains(attachment.attachmentId))
                attachment.frame = site.attachmentFrames.at(attachment.attachmentId);
            for (const JSONValue& link : Member(entity, "attachment_links").GetArray()) {
                const auto note = std::ranges::find(version.notes, ReadId(link), &ShotgunNote::id);
                if (note != version.notes.end() && MemberText(link, "type") == "Note")
                    note->attachments.push_back(attachment);
            }
        }
        version.attachmentsLoaded = true;
        onChanged();
    };
    listRequests.FindAll(find, take, ShotgunNetwork::LastPage::FirstEmpty);
}

void ShotgunClient::Fail()
{
    hasFailed = true;
    onChanged();
}

void ShotgunClient::DownloadThumbnail(const ShotgunPicture& picture, DeliverBytes deliver)
{
    thumbnailRequests.DownloadFile(picture.url, [this, picture, deliver](const TrackerReply& reply) {
        const bool isRefused = reply.transferred && !reply.Ok();
        isRefused ? DownloadAnew(picture, deliver) : deliver(reply.Ok() ? reply.text : "");
    });
}

/// The window may have been open for hours, and the address have run out: asks the site for the present one.
void ShotgunClient::DownloadAnew(const ShotgunPicture& picture, const DeliverBytes& deliver)
{
    const ShotgunFindRequest find{
        picture.entityType, {picture.field}, JSONValue::Array{Is("id", picture.entityId)}};
    thumbnailRequests.Call(find.ToCall(), [this, field = picture.field, deliver](const ShotgunReply& reply) {
        const std::vector<JSONValue> found = reply.GetEntities();
        if (found.empty())
            return deliver("");
        thumbnailRequests.DownloadFile(
            ReadPicture(found[0], field).url,
            [deliver](const TrackerReply& answer) { deliver(answer.Ok() ? answer.text : ""); });
    });
}

void ShotgunClient::CancelPendingRequests()
{
    listRequests.CancelAll();
    thumbnailRequests.CancelQueued();
    hasFailed = false;
}

void ShotgunClient::Forget()
{
    BeginList();
    projectRequests.CancelAll();
    projects.clear();
    playlists.clear();
}

// -- The answers --------------------------------------------------------------------------------------------

std::vector<ShotgunProject> ShotgunClient::GetProjects(const std::string& searchText) const
{
    std::vector<ShotgunProject> found = projects;
    std::erase_if(found, [&](const ShotgunProject& project) { return !Holds(project.name, searchText); });
    return found;
}

std::vector<ShotgunPlaylist> ShotgunClient::GetPlaylists(const ShotgunListing& listing) const
{
    std::vector<ShotgunPlaylist> found = playlists;
    if (listing.IsPaged())
        return found;
    std::erase_if(found, [&](const ShotgunPlaylist& list) { return !Holds(list.name, listing.searchText); });
    if (listing.sortPlaylistsByDate)
        std::ranges::stable_sort(found, std::greater(), &ShotgunPlaylist::updatedAtValue);
    else
        std::ranges::stable_sort(found, {}, &ShotgunPlaylist::name);
    return found;
}

std::vector<ShotgunVersion> ShotgunClient::GetVersions(const ShotgunListing& listing) const
{
    std::vector<ShotgunVersion> found;
    for (const ShotgunVersion& version : versions) {
        const std::string text =
            listing.searchByStatus ? site.StatusNameFromCode(version.statusCode) : version.name;
        if (listing.IsPaged() || text.empty() || Holds(text, listing.searchText))
            found.push_back(version);
    }
    return found;
}

const ShotgunVersion& ShotgunClient::FindVersion(int id) const
{
    static const ShotgunVersion none;
    const auto found = std::ranges::find(versions, id, &ShotgunVersion::id);
    return found == versions.end() ? none : *found;
}

std::string ShotgunClient::FindPlaylistName(int id) const
{
    const auto found = std::ranges::find(playlists, id, &ShotgunPlaylist::id);
    return found == playlists.end() ? "" : found->name;
}
