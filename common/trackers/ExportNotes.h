// What a session has to say to a tracker: for each item its notes and the pictures of its drawn frames.
#pragma once

#include "common/annotations/MovieIndex.h"

#include <functional>
#include <set>
#include <string>
#include <vector>

class OrderedMovieList;
class SessionState;
struct DrawingCamera;
struct MovieListEntry;

struct ExportFrame {
    /// Empty only in ExportForm::NotePerFrame, for a note whose picture is missing.
    std::string imagePath;
    int frameNumber = 0;  ///< from 1
    std::string note;     ///< on that frame
    std::string drawings; ///< names those in the view, also in another session that has them from a file

    bool operator==(const ExportFrame&) const = default;
};

struct ExportNote {
    MovieIndex movieIndex = MovieIndex_Invalid; ///< the item has the tracker's ids
    std::string sessionLabel;                   ///< "Quorvane_" and the session's key
    std::string content;
    std::vector<ExportFrame> frames; ///< ascending; one for each view that was drawn in
    /// In ExportForm::OneText each text and each drawn frame. By their hashes the item remembers what was
    /// published, so a note from which something was removed is no new one.
    std::set<std::string> parts;
};

enum class ExportForm {
    OneText,      ///< the content has the item's note and, each under its heading, the notes of all frames
    NotePerFrame, ///< the content is the item's note alone; notes on frames without drawings are left out
};

using ItemFilter = std::function<bool(const MovieListEntry&)>;
/// The newest saved picture of that frame and view; empty when there is none.
using FindFramePicture = std::function<std::string(const MovieListEntry&, int frame, const DrawingCamera&)>;

/// In play order, of the items that the filter chooses and that have something to say. Sequences are left
/// out. GUI thread.
std::vector<ExportNote> CollectExportNotes(SessionState& state, ExportForm form,
                                           const ItemFilter& isOfTracker,
                                           const FindFramePicture& findPicture);

/// The tracker has what the hashes stand for. By then the version's item may have another number, or be there
/// twice.
void RememberSentNotes(OrderedMovieList& playList, const ItemFilter& isOfVersion,
                       const std::set<std::string>& hashes);
