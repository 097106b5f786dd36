#include "common/operations/SessionChanges.h"

void EraseDrawingsOnFrame(SessionState& state, uint32_t movie, int frame)
{
    auto lines = state.linesInProgress, erasers = state.erasersInProgress;
    state.EraseAllDrawingsOnFrame(movie, frame);
    const auto isGone = [&](const auto& stroke) {
        return state.FindDisplayEntry(stroke.second.objectId) == nullptr;
    };
    std::erase_if(lines, isGone);
    std::erase_if(erasers, isGone);
    state.linesInProgress = std::move(lines);
    state.erasersInProgress = std::move(erasers);
}
