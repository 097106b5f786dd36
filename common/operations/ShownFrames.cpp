#include "common/operations/ShownFrames.h"

#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/session/SessionState.h"

#include <tuple>

std::vector<FrameIdentifier> GetShownFrames(SessionController& controller)
{
    const SessionState& state = *controller.GetState();
    const SessionMedia& media = controller.GetMedia();
    const int frame = controller.GetCurrentFrame();
    FrameIdentifier first{state.currentMovieIndex, frame};
    if (media.IsCurrentMovieRefFile())
        std::tie(first.movieIndex, first.frame) = media.SequenceFrameToMovie(frame);
    std::vector<FrameIdentifier> shown{first};
    if (media.HasSecondaryMedia())
        if (const LockedEntry linked = state.playList.GetLinkedEntry(state.currentMovieIndex))
            shown.push_back({linked->movieIndex, linked->GetFrameBeside(frame)});
    return shown;
}

FrameIdentifier GetFrameLookedAt(SessionController& controller)
{
    const std::vector<FrameIdentifier> shown = GetShownFrames(controller);
    return controller.GetState()->IsRightFrameActive() ? shown.back() : shown.front();
}

void ActivateLeftFrameIfAlone(SessionState& state)
{
    const LockedEntry current = state.playList.GetLockedEntry(state.currentMovieIndex);
    if (!current || current->linkedHash.empty())
        state.leftFrameActive = true;
}
