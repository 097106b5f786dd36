// Each change of the session is applied by one function, whoever has made it. The function changes the state
// and has the window show it. It sends nothing: SessionOperations adds that for this user's own changes, and
// SessionController calls it for those of the others. GUI thread.
//
// Those that return a bool return false, and change nothing, when the item, the group or the drawing is not
// there.
#pragma once

#include "common/session/SessionState.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class ArrowDisplayEntry;
class SessionController;
class TextDisplayEntry;

enum class ChangedBy { ThisUser, Room };

// -- One item

bool ChangeColourSettings(SessionController& controller, MovieIndex movie, const ColourSettings& settings);
bool ChangeMask(SessionController& controller, MovieIndex movie, const MovieMask& mask);
bool ChangeAspect(SessionController& controller, MovieIndex movie, const AspectRatioModifiers& modifiers);
bool ChangeZoom(SessionController& controller, MovieIndex movie, const ZoomState& zoom);
bool ChangeMirroring(SessionController& controller, MovieIndex movie, bool flip, bool flop);
bool Change360Camera(SessionController& controller, MovieIndex movie, float horizontal, float vertical);
bool ChangePlaybackRate(SessionController& controller, MovieIndex movie, float rate);
void ChangePlayRange(SessionController& controller, MovieIndex movie, int in, int out, bool playOnly);
void ChangeHandles(SessionController& controller, MovieIndex movie, int in, int out);
/// An image sequence that was still being rendered when it was added. False when it is as long already.
bool LengthenSequence(SessionController& controller, MovieIndex movie, int frameCount);
/// It is the current item or beside it. Every part of a sequence is open while one of them is shown.
bool IsOpen(SessionController& controller, MovieIndex movie);
/// Frames that were missing here may have come, or the file was written anew. Nothing happens while the item
/// is not open.
void ReadShownFilesAgain(SessionController& controller, MovieIndex movie);
/// `linkedHash`: of the item that is shown beside it; empty for none.
bool ChangeLink(SessionController& controller, MovieIndex movie, const std::string& linkedHash);
/// The name of a sequence tells what it plays. False also for other items, and when it has this name already.
bool ChangeSequenceName(SessionController& controller, MovieIndex movie, const std::string& name);

// -- All items

void ChangeCompareMode(SessionController& controller, CompareMode mode, float opacity);
void ChangeGhosting(SessionController& controller, bool on, int before, int after, ChangedBy by);
void ChangeStereoSettings(SessionController& controller, const StereoDisplaySettings& settings);
void Change360Settings(SessionController& controller, bool on, int fieldOfView);
void ResetFramePositions(SessionController& controller);
/// Opens the current item unless it is open. If the others play it, it plays too, from where they are by now.
void OpenAwaitedMovie(SessionController& controller);
/// The item has got its file, whoever brought it. The current item opens if it has waited for this file: for
/// its own, for that of a part of the sequence, or for that of the compared item. `isReplaced`: what is open
/// of it comes from a file that the item has lost, and opens anew.
void ShowArrivedFile(SessionController& controller, MovieIndex movie, bool isReplaced = false);

// -- Groups

bool AddGroup(SessionController& controller, const std::string& name); ///< false when there is one
void RemoveGroup(SessionController& controller, const std::string& name);
bool ChangeGroupMembers(SessionController& controller, const std::string& name,
                        const std::vector<MovieIndex>& movies);

// -- Drawings

const IDisplayEntry& AddDrawing(SessionController& controller, FrameIdentifier place,
                                std::unique_ptr<IDisplayEntry> drawing);
/// `change` runs under the lock of the drawings. When it leaves the text and the box as they are (it moves
/// the caret, say), the picture is only redrawn.
bool ChangeTextBox(SessionController& controller, const std::string& id,
                   const std::function<void(TextDisplayEntry&)>& change);
bool ChangeArrow(SessionController& controller, const std::string& id,
                 const std::function<void(ArrowDisplayEntry&)>& change);
/// To the front of its frame. When the room raises it, the drawings that this user has sent since then stay
/// in front.
bool RaiseDrawing(SessionController& controller, const std::string& id, ChangedBy by);
bool DeleteDrawing(SessionController& controller, const std::string& id);
/// When the room clears a frame, the drawings that this user has sent since then stay.
void ClearFrames(SessionController& controller, MovieIndex movie, const std::vector<int>& frames,
                 ChangedBy by);
