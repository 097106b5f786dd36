#pragma once

#include "common/ftrack/FtrackRecords.h"

#include <map>
#include <string>
#include <vector>

/// The notes that are about to be published, and what the user does with them first. Notes are named by their
/// serial; nothing happens for one that has left the list.
class FtrackExportList
{
public:
    /// Gives each a serial of its own, and its origin.
    void Reset(std::vector<FtrackExportNote> prepared);
    /// What the session has to say by now, with all that the user has done to the notes so far.
    void Renew(std::vector<FtrackExportNote> prepared);
    void ForgetSession() { sessionNotes.clear(); } ///< the notes stay, but those of another take nothing over
    const std::vector<FtrackExportNote>& GetNotes() const { return exportNotes; }
    const FtrackExportNote* Find(int serial) const;

    /// The version's project and status, for the notes about it. A status that the user chose stays.
    void CompleteFrom(const FtrackVersion& version);

    /// Not while another note of the list is to replace that one: the later would overwrite the earlier.
    bool MayMerge(int serial, const FtrackNote& existing) const;
    /// Starts again from the note's own text and frames, and appends those of the existing note that it is to
    /// replace. Null: it becomes a new note. Nothing happens when that is its target already.
    void ChooseTarget(int serial, const FtrackNote* existing);
    void ChooseStatus(int serial, const FtrackStatus& status);
    /// What does not come from the existing note is the note's own text and frames from now on. A note
    /// without either leaves the list, until the session has more to say.
    void Edit(int serial, const std::string& content, const std::vector<FtrackExportFrame>& frames);
    void Remove(int serial);

private:
    FtrackExportNote* FindToChange(int serial);
    void TakeOver(FtrackExportNote& note, const FtrackExportNote& edited, FtrackExportList& earlier);
    void SetEmptiedAside();

    std::vector<FtrackExportNote> exportNotes;
    std::vector<FtrackExportNote> emptiedNotes; ///< by the user; they come back when the session adds to them
    std::map<int, FtrackExportNote> baselineExportNotes; ///< as prepared or edited, by serial
    std::map<int, FtrackExportNote> sessionNotes;        ///< as this session has them, by serial
    int lastSerial = 0;
};
