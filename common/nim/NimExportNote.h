// The session's notes on their way to NIM, where each becomes a note of its daily. GUI thread.
#pragma once

#include "common/trackers/PublishRun.h"

#include <memory>
#include <set>
#include <string>
#include <vector>

class NIMClient;
class OrderedMovieList;
class TrackerRequests;

struct NimFrameNote {
    std::string note;
    std::string imagePath; ///< may be empty
    int frame = 0;         ///< from 1
    std::string drawings;  ///< as in ExportFrame
    bool sent = false;
};

/// What one item of the playlist has to say.
struct NimExportNote {
    std::string movieNote;
    std::vector<NimFrameNote> frameNotes;
    int dailiesId = -1, taskId = -1;
    bool movieNoteSent = false;
};
using NimExportNotes = std::vector<NimExportNote>;

int CountUnsentNotes(const NimExportNotes& notes);
/// Marks those that the playlist's item knows to be there: the session may be yesterday's, or a colleague's.
void MarkSentNotes(NimExportNote& item, const std::set<std::string>& sentNotes);

/// Uploads those that are not sent yet, one at a time, and marks each that the server has taken, also in the
/// playlist. Of an item the frames go from the last to the first, then the note on the whole. The step
/// succeeds when all are sent. `refusal` is what the server says against the first note that it refuses; it
/// lives as long as `requests`, and so does the playlist.
void UploadNotes(NIMClient& client, TrackerRequests& requests, const std::shared_ptr<NimExportNotes>& notes,
                 OrderedMovieList& playList, const PublishRun::Step& step, std::string& refusal);
