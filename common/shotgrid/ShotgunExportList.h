#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/shotgrid/ShotgunRecords.h"

#include <set>
#include <string>
#include <vector>

/// What the session has to say about one Version.
struct ShotgunExportNote {
    int serial = 0; ///< names it in the list
    MovieIndex movieIndex = MovieIndex_Invalid;
    int projectId = -1, versionId = -1, playlistId = -1;
    std::string subject, content;
    std::vector<ShotgunAttachment> attachments;
    std::set<std::string> hashes; ///< of its parts (ExportNote)

    ShotgunNote target; ///< the site's note that it is merged into, as the user has seen it; else without id
    std::string statusCode; ///< that the user has picked for the Version; empty: it stays as it is
    std::set<ShotgunAddressee> addressees; ///< beside those of all notes

    bool IsEmpty() const { return content.empty() && attachments.empty(); }
};

/// The notes that wait to be published, and what the user does to them first. A serial that is no longer in
/// the list is ignored.
class ShotgunExportList
{
public:
    void SetNotes(std::vector<ShotgunExportNote> collected);
    /// What the session has to say by now, with all that the user has done to the notes so far.
    void Renew(std::vector<ShotgunExportNote> collected);
    void ForgetSession(); ///< the notes stay, but those of another take nothing over
    const std::vector<ShotgunExportNote>& GetNotes() const { return notes; }
    const ShotgunExportNote* Find(int serial) const;
    void Remove(int serial);

    /// Not while another note of the list is to replace that one: the later would overwrite the earlier. A
    /// site's note often belongs to several Versions.
    bool MayMerge(int serial, const ShotgunNote& existing) const;
    /// Starts again from the note's own text and frames, and appends those of `existing`. Null: it becomes a
    /// new note. Nothing happens when that is its target already, unless the note was emptied, which would
    /// delete the site's.
    void ChooseTarget(int serial, const ShotgunNote* existing);
    void ChooseStatus(int serial, const std::string& code);
    /// What does not come from the site's note is the note's own text and frames from now on.
    void Edit(int serial, const std::string& content, const std::vector<ShotgunAttachment>& attachments);

    static constexpr int allNotes = -1; ///< in place of a serial
    /// Somebody who gets all notes cannot be taken off a single one.
    void ToggleAddressee(int serial, const ShotgunAddressee& addressee);
    std::set<ShotgunAddressee> GetAddressees(int serial) const;

    std::string GetSummary() const; ///< "2 new notes will be created and 1 note will be deleted."

private:
    ShotgunExportNote* FindToChange(int serial);

    std::vector<ShotgunExportNote> notes;
    std::vector<ShotgunExportNote> originalNotes; ///< as they were handed over or edited
    std::vector<ShotgunExportNote> sessionNotes;  ///< as they were handed over
    std::set<ShotgunAddressee> addresseesOfAll;
    int lastSerial = 0;
};
