#pragma once

#include "common/annotations/FrameIdentifier.h"

#include <vector>

class SessionController;
class SessionState;

/// What is on the screen: the current item with its frame, of a sequence the item under the frame; and in a
/// compare view then the other one, which stays on its last frame when it is shorter. GUI thread.
std::vector<FrameIdentifier> GetShownFrames(SessionController& controller);

/// The active one of them. Whatever is said or done about "the frame" is about this one.
FrameIdentifier GetFrameLookedAt(SessionController& controller);

/// The chosen side holds for comparisons that follow each other. Once an item is shown alone, the next one
/// begins with the left side.
void ActivateLeftFrameIfAlone(SessionState& state);
