#pragma once

#include "common/ftrack/FtrackRecords.h"
#include "common/trackers/PublishRun.h"
#include "common/trackers/TrackerRequests.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class FtrackExportList;
class FtrackReply;

/// Writes the notes of an export list to ftrack. For each note: its pictures are uploaded, then it is created
/// or updated, then the version gets its status and the note its pictures. A note leaves the list when all of
/// that is confirmed. Of the others it is remembered how far they came, so that a second try repeats nothing.
/// A note that was published before is sent anew. GUI thread.
class FtrackPublisher
{
public:
    explicit FtrackPublisher(FtrackExportList& list) : list(list) {}

    /// `versions`: as far as they are known; their notes are not taken for ones that were just created.
    void PublishNotes(const PublishRun& run, const std::vector<FtrackVersion>& versions);
    void Cancel() { requests.CancelAll(); } ///< the run ends as failed
    /// For the user: what the site said when it first refused a part of the last run. Empty when it did not.
    const std::string& GetRefusal() const { return refusal; }

    std::function<void(const std::string& noteId, const std::string& versionId)> onNoteCreated;
    std::function<void(const FtrackExportNote&)> onNotePublished = [](const auto&) {}; ///< has left the list

private:
    struct Progress;
    /// One note on its way through one publish.
    struct Job {
        FtrackExportNote note;
        std::string categoryId;
        std::shared_ptr<Progress> progress;
    };
    using Step = PublishRun::Step;

    std::shared_ptr<Progress> TakeEarlierProgress(const FtrackExportNote& note); ///< null: it is new
    TrackerRequests::Handler GivingUpOnSilence(TrackerRequests::Handler handler);
    void Send(CurlHandle request, TrackerRequests::Handler handler);
    /// A step of its own for a part of the work; `next` follows when all steps of that part have succeeded.
    Step Then(std::function<void()> next);

    void FindNoteCategory(std::function<void(const std::string& id)> found);
    void StartNote(const Job& job, const Step& whole);
    void LearnWhatArrived(const Job& job, const FtrackReply& notes);
    void UploadFrames(const Job& job, const Step& step);
    void UploadFrame(const Job& job, const std::string& path, const Step& step);
    void RegisterComponent(const Job& job, const std::string& path, const std::string& id, const Step& step);
    void PublishNote(const Job& job, const Step& step);
    void MergeNote(const Job& job, const Step& step);
    void UpdateNote(const Job& job, const std::string& id, const std::string& content, const Step& step);
    void NoteWasCreated(const Job& job, const std::string& id);
    void CompleteNote(const Job& job, const std::string& noteId, const Step& step);

    FtrackExportList& list;
    std::string refusal;
    std::vector<Job> begunJobs; ///< that are not yet published to their end
    const std::shared_ptr<bool> lifetime = std::make_shared<bool>();
    TrackerRequests requests;
};
