#include "common/ftrack/FtrackExportList.h"

#include "common/trackers/TakeOverEdits.h"

#include <algorithm>
#include <iterator>
#include <utility>

static std::string GetOrigin(const FtrackExportNote& note)
{
    std::string origin = note.content;
    for (const FtrackExportFrame& frame : note.frames)
        origin += "\n" + frame.imagePath + frame.existingComponentId;
    return origin;
}

void FtrackExportList::Reset(std::vector<FtrackExportNote> prepared)
{
    exportNotes = std::move(prepared);
    emptiedNotes.clear();
    baselineExportNotes.clear();
    for (FtrackExportNote& note : exportNotes) {
        note.serial = ++lastSerial;
        note.origin = GetOrigin(note);
        baselineExportNotes[note.serial] = note;
    }
    sessionNotes = baselineExportNotes;
}

void FtrackExportList::Renew(std::vector<FtrackExportNote> prepared)
{
    FtrackExportList earlier = std::exchange(*this, {});
    lastSerial = earlier.lastSerial;
    Reset(std::move(prepared));
    std::ranges::move(earlier.emptiedNotes, std::back_inserter(earlier.exportNotes));
    // A version may be in the session twice, so those go first of which the session says the same as before.
    for (const bool saysTheSame : {true, false})
        for (FtrackExportNote& note : exportNotes) {
            const auto edited = std::ranges::find_if(earlier.exportNotes, [&](const FtrackExportNote& other) {
                return earlier.sessionNotes.contains(other.serial) && other.versionId == note.versionId &&
                       (other.origin == note.origin) == saysTheSame;
            });
            const bool isRenewed = note.serial <= earlier.lastSerial;
            if (isRenewed || edited == earlier.exportNotes.end())
                continue;
            TakeOver(note, *edited, earlier);
            earlier.exportNotes.erase(edited);
        }
    SetEmptiedAside();
}

/// The note gets the serial of the `edited` one too, by which it is known how far that was published.
void FtrackExportList::TakeOver(FtrackExportNote& note, const FtrackExportNote& edited,
                                FtrackExportList& earlier)
{
    const FtrackExportNote now = note, before = earlier.sessionNotes[edited.serial];
    const auto renew = [&](FtrackExportNote other, const std::string& merged) {
        other.content = TakeOverEdits(other.content, before.content, now.content, merged);
        other.frames = TakeOverEdits(other.frames, before.frames, now.frames, &FtrackExportFrame::imagePath);
        other.origin = now.origin;
        other.hashes = now.hashes;
        return other;
    };
    note = renew(edited, edited.mergeNoteContent);
    baselineExportNotes.erase(now.serial);
    baselineExportNotes[note.serial] = renew(earlier.baselineExportNotes[note.serial], "");
    sessionNotes[note.serial] = now;
}

const FtrackExportNote* FtrackExportList::Find(int serial) const
{
    const auto found = std::ranges::find(exportNotes, serial, &FtrackExportNote::serial);
    return found == exportNotes.end() ? nullptr : &*found;
}

FtrackExportNote* FtrackExportList::FindToChange(int serial)
{
    return const_cast<FtrackExportNote*>(Find(serial));
}

void FtrackExportList::CompleteFrom(const FtrackVersion& version)
{
    for (FtrackExportNote& note : exportNotes) {
        if (note.versionId != version.id)
            continue;
        note.projectId = version.projectId;
        if (!note.statusChanged)
            note.status = {version.statusId, version.statusName};
    }
}

bool FtrackExportList::MayMerge(int serial, const FtrackNote& existing) const
{
    const auto takesIt = [&](const FtrackExportNote& note) {
        return note.serial != serial && note.mergeNoteId == existing.id;
    };
    return std::ranges::none_of(exportNotes, takesIt);
}

void FtrackExportList::ChooseTarget(int serial, const FtrackNote* existing)
{
    FtrackExportNote* const note = FindToChange(serial);
    if (!note || (existing && existing->id == note->mergeNoteId))
        return;
    note->content = baselineExportNotes[serial].content;
    note->frames = baselineExportNotes[serial].frames;
    note->mergeNoteId.clear();
    note->mergeNoteContent.clear();
    if (!existing)
        return;
    note->content = AppendNoteText(note->content, existing->content);
    for (const std::string& component : existing->componentIds)
        note->frames.push_back({"", component});
    note->mergeNoteId = existing->id;
    note->mergeNoteContent = existing->content;
}

void FtrackExportList::ChooseStatus(int serial, const FtrackStatus& status)
{
    if (FtrackExportNote* const note = FindToChange(serial)) {
        note->status = status;
        note->statusChanged = true;
    }
}

void FtrackExportList::Edit(int serial, const std::string& content,
                            const std::vector<FtrackExportFrame>& frames)
{
    FtrackExportNote* const note = FindToChange(serial);
    if (!note)
        return;
    note->content = content;
    note->frames = frames;
    if (content.empty() && frames.empty()) {
        note->mergeNoteId.clear(); // the tracker's note stays as it is
        note->mergeNoteContent.clear();
        baselineExportNotes[serial] = *note;
        return SetEmptiedAside();
    }
    FtrackExportNote own = *note;
    own.content = GetOwnText(content, note->mergeNoteContent);
    std::erase_if(own.frames,
                  [](const FtrackExportFrame& frame) { return !frame.existingComponentId.empty(); });
    if (!own.content.empty() || !own.frames.empty())
        baselineExportNotes[serial] = std::move(own);
}

void FtrackExportList::SetEmptiedAside()
{
    const auto emptied = std::ranges::stable_partition(exportNotes, [](const FtrackExportNote& note) {
        return !note.content.empty() || !note.frames.empty();
    });
    std::ranges::move(emptied, std::back_inserter(emptiedNotes));
    exportNotes.erase(emptied.begin(), emptied.end());
}

void FtrackExportList::Remove(int serial)
{
    std::erase_if(exportNotes, [serial](const FtrackExportNote& note) { return note.serial == serial; });
    baselineExportNotes.erase(serial);
}
