#include "common/trackers/StudioFile.h"

#include "common/operations/MediaLocator.h"
#include "common/operations/SessionController.h"
#include "common/session/AddMovieOptions.h"
#include "common/trackers/TrackerRequests.h"

#include <memory>
#include <utility>

void ReadStudioFile(TrackerRequests& requests, const std::string& path, const AddMovieOptions& options,
                    SessionController& controller, std::function<void(const NewItem&)> done)
{
    static TrackerLane diskLane(1);
    const auto item = std::make_shared<NewItem>();
    requests.Run(
        diskLane,
        [=, &controller](const TrackerRequests::Perform&) {
            *item = ReadNewItemUnlessSilent(path, options, controller.GetServices().probe);
            item->match = controller.GetLocator().GetMatching().ClassifyMovieToAdd(
                {.path = item->path, .content = item->entry.copy});
            return TrackerReply();
        },
        [item, done = std::move(done)](const TrackerReply&) { done(*item); });
}
