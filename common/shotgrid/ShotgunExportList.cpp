#include "common/shotgrid/ShotgunExportList.h"

#include "common/trackers/TakeOverEdits.h"

#include <algorithm>
#include <utility>

void ShotgunExportList::SetNotes(std::vector<ShotgunExportNote> collected)
{
    for (ShotgunExportNote& note : collected)
        note.serial = ++lastSerial;
    notes = originalNotes = sessionNotes = std::move(collected);
    addresseesOfAll.clear();
}

void ShotgunExportList::Renew(std::vector<ShotgunExportNote> collected)
{
    const ShotgunExportList earlier = std::exchange(*this, {});
    lastSerial = earlier.lastSerial;
    SetNotes(std::move(collected));
    addresseesOfAll = earlier.addresseesOfAll;
    for (size_t row = 0; row < notes.size(); ++row) {
        const ShotgunExportNote now = sessionNotes[row];
        const auto edited = std::ranges::find_if(earlier.notes, [&](const ShotgunExportNote& note) {
            return note.movieIndex == now.movieIndex && note.versionId == now.versionId;
        });
        if (edited == earlier.notes.end())
            continue;
        const auto find = [&](const std::vector<ShotgunExportNote>& all) {
            return *std::ranges::find(all, edited->serial, &ShotgunExportNote::serial);
        };
        const ShotgunExportNote before = find(earlier.sessionNotes);
        const auto renew = [&](ShotgunExportNote note, const std::string& merged) {
            note.content = TakeOverEdits(note.content, before.content, now.content, merged);
            note.attachments = TakeOverEdits(note.attachments, before.attachments, now.attachments,
                                             &ShotgunAttachment::path);
            note.hashes = now.hashes;
            return note;
        };
        notes[row] = renew(*edited, edited->target.content);
        originalNotes[row] = renew(find(earlier.originalNotes), "");
        sessionNotes[row].serial = edited->serial;
    }
}

void ShotgunExportList::ForgetSession()
{
    for (ShotgunExportNote& note : notes) {
        note.movieIndex = MovieIndex_Invalid;
        note.addressees.insert(addresseesOfAll.begin(), addresseesOfAll.end());
    }
    addresseesOfAll.clear();
}

const ShotgunExportNote* ShotgunExportList::Find(int serial) const
{
    const auto found = std::ranges::find(notes, serial, &ShotgunExportNote::serial);
    return found == notes.end() ? nullptr : &*found;
}

ShotgunExportNote* ShotgunExportList::FindToChange(int serial)
{
    return const_cast<ShotgunExportNote*>(Find(serial));
}

void ShotgunExportList::Remove(int serial)
{
    std::erase_if(notes, [serial](const ShotgunExportNote& note) { return note.serial == serial; });
}

bool ShotgunExportList::MayMerge(int serial, const ShotgunNote& existing) const
{
    return std::ranges::none_of(notes, [&](const ShotgunExportNote& note) {
        return note.serial != serial && note.target.id == existing.id;
    });
}

void ShotgunExportList::ChooseTarget(int serial, const ShotgunNote* existing)
{
    ShotgunExportNote* const note = FindToChange(serial);
    const bool isTargetAlready = note && existing && existing->id == note->target.id;
    if (!note || (isTargetAlready && !note->IsEmpty()))
        return;
    const ShotgunExportNote& original = *std::ranges::find(originalNotes, serial, &ShotgunExportNote::serial);
    note->content = original.content;
    note->attachments = original.attachments;
    note->target = existing ? *existing : ShotgunNote();
    if (existing) {
        note->content = AppendNoteText(original.content, existing->content);
        note->attachments.insert(note->attachments.end(), existing->attachments.begin(),
                                 existing->attachments.end());
    }
}

void ShotgunExportList::ChooseStatus(int serial, const std::string& code)
{
    if (ShotgunExportNote* const note = FindToChange(serial))
        note->statusCode = code;
}

void ShotgunExportList::Edit(int serial, const std::string& content,
                             const std::vector<ShotgunAttachment>& attachments)
{
    ShotgunExportNote* const note = FindToChange(serial);
    if (!note)
        return;
    note->content = content;
    note->attachments = attachments;

    ShotgunExportNote own = *note;
    own.content = GetOwnText(content, note->target.content);
    std::erase_if(own.attachments,
                  [](const ShotgunAttachment& attachment) { return !attachment.IsLocalOnly(); });
    if (!own.IsEmpty())
        *std::ranges::find(originalNotes, serial, &ShotgunExportNote::serial) = std::move(own);
}

void ShotgunExportList::ToggleAddressee(int serial, const ShotgunAddressee& addressee)
{
    const auto toggle = [&](std::set<ShotgunAddressee>& chosen) {
        if (!chosen.erase(addressee))
            chosen.insert(addressee);
    };
    if (serial == allNotes) {
        toggle(addresseesOfAll);
        for (ShotgunExportNote& note : notes)
            note.addressees.erase(addressee);
    } else if (ShotgunExportNote* const note = FindToChange(serial);
               note && !addresseesOfAll.contains(addressee)) {
        toggle(note->addressees);
    }
}

std::set<ShotgunAddressee> ShotgunExportList::GetAddressees(int serial) const
{
    std::set<ShotgunAddressee> addressees = addresseesOfAll;
    if (const auto note = std::ranges::find(notes, serial, &ShotgunExportNote::serial); note != notes.end())
        addressees.insert(note->addressees.begin(), note->addressees.end());
    return addressees;
}

std::string ShotgunExportList::GetSummary() const
{
    int created = 0, deleted = 0, modified = 0;
    for (const ShotgunExportNote& note : notes)
        if (note.target.id != -1)
            ++(note.IsEmpty() ? deleted : modified);
        else if (!note.IsEmpty())
            ++created;

    std::string text;
    const auto add = [&](int count, const char* joint, const char* one, const char* several) {
        if (count > 0)
            text += (text.empty() ? "" : joint) + (count == 1 ? one : std::to_string(count) + several);
    };
    add(created, "", "1 new note will be created", " new notes will be created");
    add(deleted, modified > 0 ? ", " : " and ", "1 note will be deleted", " notes will be deleted");
    add(modified, " and ", "1 note will be modified", " notes will be modified");
    return text.empty() ? text : text + ".";
}
