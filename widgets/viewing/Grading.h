// What the grading panel and the menus do to the colours of items. Everything is seen at once; gradings are
// sent to the others, colour spaces and looks are this user's own. Without an item nothing happens.
#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/operations/DragStep.h"
#include "common/session/ColourSettings.h"

#include <functional>
#include <string>

class SessionFrame;
class wxWindow;

// -- The grading: of the item under the current frame, and of two compared items of the active one

ColourSettings GetGrading(const SessionFrame& frame);
/// Also of all other items when the record says so.
void ChangeGrading(SessionFrame& frame, const std::function<void(ColourSettings&)>& change);
/// For a slider, whose item stays the same while it is dragged.
void ChangeGradingOf(SessionFrame& frame, MovieIndex movie,
                     const std::function<void(ColourSettings&)>& change, DragStep drag = DragStep::Ends);
void ToggleGrading(SessionFrame& frame);
void ToggleChannelView(SessionFrame& frame, ColourChannels channels); ///< that view, or back to all channels
void CopyGrading(SessionFrame& frame);
void PasteGrading(SessionFrame& frame);

/// On: all items take this grading, now and at each change. Off: each keeps what it has.
void ShareGrading(SessionFrame& frame, bool on);

// -- OpenColorIO: of the item under the current frame, or of all when they share its profile

void SetColourSpace(SessionFrame& frame, const std::string& name, bool alsoCompared);
void SetLook(SessionFrame& frame, const std::string& name);
/// On: all items take this colour space, look and LUT file.
void ShareOcioProfile(SessionFrame& frame, bool on);
/// After a change of GetOcioConfiguration. Pictures that were saved before have other colours.
void ShowOcioChange(SessionFrame& frame);
void TellUnreadableConfig(const std::string& path, const std::string& reason, wxWindow* parent = nullptr);
