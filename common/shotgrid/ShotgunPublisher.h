#pragma once

#include "common/shotgrid/ShotgunNetwork.h"
#include "common/trackers/PublishRun.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class ShotgunClient;
class ShotgunExportList;
class ShotgunSite;
struct ShotgunExportNote;

/// Writes the notes of an export list to ShotGrid. Frames that go to the site itself are uploaded before
/// their note is written, those that go to its storage after it; last the Version gets its status. A note
/// leaves the list when all of that is confirmed. Of the others it is remembered how far they came, so that a
/// second try repeats nothing. A note that was published before is sent anew. GUI thread.
class ShotgunPublisher
{
public:
    ShotgunPublisher(ShotgunExportList& list, ShotgunSite& site) : list(list), site(site) {}

    /// `client`: has the notes' Versions, as far as they are known.
    void PublishNotes(const PublishRun& run, const ShotgunClient& client);
    void Cancel() { network.CancelAll(); } ///< the run ends as failed
    /// What the site said when it first refused a part of the last run. Empty when it did not.
    const std::string& GetRefusal() const { return refusal; }

    std::function<void(const ShotgunExportNote&)> onNotePublished = [](const auto&) {}; ///< has left the list

private:
    struct Progress;
    struct Chain;
    /// One note on its way through one publish. A job that is dropped before its end has failed.
    using Job = std::shared_ptr<const Chain>;

    std::shared_ptr<Progress> GetProgress(const ShotgunExportNote& note);
    /// `next` follows only an answer with results, `tryOtherwise` one that says no. It returns whether there
    /// is another way.
    void Call(const ShotgunCall& call, ShotgunNetwork::Handler next, std::function<bool()> tryOtherwise = {});
    void ReadVersion(const Job& job);
    void Start(const Job& job);
    void ReadTarget(const Job& job);
    void LookForCreatedNote(const Job& job);
    void Begin(const Job& job);
    void UploadFrames(const Job& job, std::function<void()> next);
    void WriteNote(const Job& job);
    void RemoveDoubles(const Job& job);
    void SetVersionStatus(const Job& job);
    void Finish(const Job& job);

    ShotgunExportList& list;
    ShotgunSite& site;
    std::vector<std::shared_ptr<Progress>> begun; ///< of notes that are not yet published to their end
    std::string refusal;
    ShotgunNetwork network{ShotgunPriority::Publishing};
};

struct ShotgunNewVersion {
    int projectId = -1;
    std::string code, description, pathToMovie;
    std::string thumbnailPath; ///< may be empty
};
/// `done` gets the Version's id, -1 when the site has refused it, and nothing when no answer came: there may
/// be one then. Its thumbnail follows in the background.
void CreateVersion(ShotgunNetwork& network, const ShotgunNewVersion& version,
                   std::function<void(std::optional<int> id)> done);
