#include "common/shotgrid/ShotgunExportList.h"

#include <algorithm>
#include <utility>

void ShotgunExportList::SetNotes(std::vector<ShotgunExportNote> collected)
{
    for (ShotgunExportNote& note : collected)
        note.serial = ++lastSerial;
    notes = originalNotes = std::move(collected);
    addresseesOfAll.clear();
}

ShotgunExportNote* ShotgunExportList::Find(int serial)
{
    const auto found = std::ranges::find(notes, serial, &ShotgunExportNote::serial);
    return found == notes.end() ? nullptr : &*found;
}

void ShotgunExportList::Remove(int serial)
{
    std::erase_if(notes, [serial](const ShotgunExportNote& note) { return note.serial == serial; });
}

void ShotgunExportList::ChooseTarget(int serial, const ShotgunNote* existing)
{
    ShotgunExportNote* const note = Find(serial);
    if (!note)
        return;
    const ShotgunExportNote& original = *std::ranges::find(originalNotes, serial, &ShotgunExportNote::serial);
    Edit(serial, original.content, original.attachments);
    note->target = existing ? *existing : ShotgunNote();
    if (existing) {
        note->content += existing->content;
        note->attachments.insert(note->attachments.end(), existing->attachments.begin(),
                                 existing->attachments.end());
    }
}

void ShotgunExportList::ChooseStatus(int serial, const std::string& code)
{
    if (ShotgunExportNote* const note = Find(serial))
        note->statusCode = code;
}

void ShotgunExportList::Edit(int serial, const std::string& content,
                             const std::vector<ShotgunAttachment>& attachments)
{
    if (ShotgunExportNote* const note = Find(serial)) {
        note->content = content;
        note->attachments = attachments;
    }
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
    } else if (ShotgunExportNote* const note = Find(serial); note && !addresseesOfAll.contains(addressee)) {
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
    add(modified, " and ", "1 note will be modfied", " notes will be modfied");
    return text.empty() ? text : text + ".";
}
