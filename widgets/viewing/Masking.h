// What the masking panel and the menu do to masks.
#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/operations/DragStep.h"
#include "common/session/MovieMask.h"

#include <functional>
#include <string>

class SessionFrame;

// -- Masks as texts

inline constexpr const char* noMaskName = "No Mask";

/// "No Mask", "2.35", "16:9", "1.50:2".
std::string GetMaskName(const MovieMask& mask);

/// Gives the mask the ratio of a text such as "1.85" or "16:9", as large as fits and in the centre. The name
/// of the last used mask brings that one back whole. A text that is no usable ratio switches the mask off.
void SetMaskFromText(MovieMask& mask, std::string text, const MovieMask& lastUsed);

// -- The mask of the item under the current frame, and of two compared items of the active one. Changes are
// seen at once and sent to the others. Without an item nothing happens.

MovieMask GetMask(const SessionFrame& frame);
MovieMask GetLastUsedMask();
/// Also of all other items when the mask says so.
void ChangeMask(SessionFrame& frame, const std::function<void(MovieMask&)>& change);
/// For a slider, whose item stays the same while it is dragged.
void ChangeMaskOf(SessionFrame& frame, MovieIndex movie, const std::function<void(MovieMask&)>& change,
                  DragStep drag = DragStep::Ends);
/// An item that never had a mask begins with the last used one.
void ToggleMask(SessionFrame& frame);
/// On: all items take this mask, now and at each change. Off: each keeps what it has.
void ShareMask(SessionFrame& frame, bool on);
