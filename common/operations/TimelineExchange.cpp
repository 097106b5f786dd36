#include "common/operations/TimelineExchange.h"

#include "common/documents/TimelineXml.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/MovieAnnotations.h"
#include "common/session/SessionState.h"

#include <memory>
#include <optional>
#include <vector>

bool ExportTimelineXml(SessionState& state, const std::string& path)
{
    std::vector<TimelineClip> clips;
    {
        const LockedStore store = state.GetDisplayStore();
        for (const MovieIndex movie : store->GetAnnotatedMovies()) {
            const LockedEntry entry = state.playList.GetLockedEntry(movie);
            if (!entry || entry->fullPathFileName.empty())
                continue;
            TimelineClip clip{
                entry->fullPathFileName, {}, entry->fileName, entry->totalFrames, entry->framesPerSecond};
            for (const int frame : store->GetMarkedFrames(movie)) {
                if (std::string text = store->GetFrameMarkerText(movie, frame); !text.empty())
                    clip.markers[frame] = std::move(text);
            }
            clips.push_back(std::move(clip));
        }
    }
    return WriteWholeFile(path, WriteTimelineXml(clips));
}

bool ImportTimelineXml(SessionController& controller, const std::string& path)
{
    SessionState& state = *controller.GetState();
    const std::optional<std::vector<TimelineClip>> clips = WaitForDisk(
        [&] { return ReadTimelineXml(ReadWholeFile(path).value_or("")); }, "Reading the timeline...");
    if (!clips)
        return false;
    bool added = false;
    for (const TimelineClip& clip : *clips) {
        if (clip.path.empty())
            return false;
        AddMovieOptions options;
        options.annotations = std::make_shared<MovieAnnotations>();
        for (const auto& [frame, text] : clip.markers)
            options.annotations->markers[frame] = FrameMarker(state.ownUserId.Copy(), text, "Label");
        added |= controller.GetOperations().AddMovies(clip.path, options, {}).addedEntries.size() == 1;
    }
    return added;
}
