// What the others draw. They have drawn it already: nothing here asks whether they may.
#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/SignalCentre.h"

namespace
{

/// A point that lies on the one before it says nothing new. The first one is sent twice, for its pressure,
/// and once more when a finished stroke is sent.
///
/// The author has left out what lies too close together. Doing that again here would lose points, since they
/// are rounded on their way.
bool AddReceivedPoint(SessionState& state, const std::string& id, const StrokePoint& point)
{
    const LockedStore store = state.GetDisplayStore();
    const LineDisplayEntry* const stroke = store->Find<LineDisplayEntry>(id);
    if (!stroke)
        return false;
    const std::vector<StrokePoint>& points = stroke->GetPoints();
    const bool isRepeated = points.size() > 1 && points.back().x == point.x && points.back().y == point.y;
    return !isRepeated && store->AddLinePoint(id, point, false);
}

/// Strokes are kept unmirrored, pointers as the item is shown.
QVPoint<float> GetShownPlace(SessionState& state, MovieIndex movie, float x, float y)
{
    const LockedEntry item = state.playList.GetLockedEntry(movie);
    return {item && item->enableFlip ? 1 - x : x, item && item->enableFlop ? 1 - y : y};
}

void NoteStroke(SessionState& state, const LineDisplayEntry& stroke)
{
    state.BeginStroke(stroke.userName, stroke);
    const auto author = state.participants.find(stroke.userName);
    if (author != state.participants.end() && !EntryAs<EraseDisplayEntry>(&stroke))
        author->second.drawingColour = stroke.colour;
}

/// A point belongs to the stroke that its author has begun last.
void ExtendStroke(SessionController& controller,
                  const std::map<std::string, SessionState::StrokeInProgress>& strokes,
                  const std::string& who, const StrokePoint& point)
{
    SessionState& state = *controller.GetState();
    const auto found = strokes.find(who);
    if (found == strokes.end() || !AddReceivedPoint(state, found->second.objectId, point))
        return;
    const FrameIdentifier place = found->second.place;
    state.MarkFrameChanged(place.movieIndex, place.frame);
    const QVPoint<float> pointer = GetShownPlace(state, place.movieIndex, point.x, point.y);
    state.SetParticipantPointer(who, pointer.x, pointer.y);
    controller.GetView().OnFrameChanged(place.movieIndex, place.frame, false);
}

} // namespace

void SessionController::HandleDrawingAdded(const IDisplayEntry& drawing)
{
    const auto* const stroke = EntryAs<LineDisplayEntry>(&drawing);
    if (stroke)
        state->RemoveParticipantPointer(drawing.userName); // it would hide the tip of the pen
    AddDrawing(*this, drawing.place, drawing.Clone());
    state->RaiseDrawingsUnderWay(drawing.place);
    if (stroke)
        NoteStroke(*state, *stroke);
}

/// Somebody may have removed the text box meanwhile, or given it another arrow. For the room this arrow is
/// the later.
void SessionController::HandleArrowReturned(const IDisplayEntry& arrow)
{
    const DrawingsUnderWay& underWay = state->drawingsUnderWay;
    const LockedStore store = state->GetDisplayStore();
    const auto* const stored = store->Find<ArrowDisplayEntry>(arrow.objectId);
    if (!stored || underWay.IsBeingAdded(arrow.objectId))
        return;
    if (stored->linkId != arrow.linkId)
        store->Edit<ArrowDisplayEntry>(arrow.objectId)->linkId = arrow.linkId;
    const auto* const textBox = store->Find<TextDisplayEntry>(arrow.linkId);
    if (textBox && textBox->linkId != arrow.objectId && !underWay.IsBeingAdded(textBox->linkId))
        store->Edit<TextDisplayEntry>(arrow.linkId)->linkId = arrow.objectId;
}

void SessionController::HandleArrowUpdatePosition(Text, Text id, const QVBox2<float>& box)
{
    ChangeArrow(*this, id, [&](ArrowDisplayEntry& arrow) { arrow.box = box; });
}

// -- Strokes, point by point --------------------------------------------------------------------------------

void SessionController::HandleStrokeDropped(Text who, bool isEraser)
{
    (isEraser ? state->erasersInProgress : state->linesInProgress).erase(who);
}

void SessionController::HandleLineMove(Text who, Text, float x, float y, float pressure)
{
    ExtendStroke(*this, state->linesInProgress, who, {x, y, pressure});
}

void SessionController::HandleEraserMove(Text who, Text, float x, float y)
{
    ExtendStroke(*this, state->erasersInProgress, who, {x, y, 1});
}

// -- Notes --------------------------------------------------------------------------------------------------

void SessionController::HandleTextUpdatePosition(Text, Text id, const QVBox2<float>& box)
{
    ChangeTextBox(*this, id, [&](TextDisplayEntry& textBox) { textBox.box = box; });
}

void SessionController::HandleTextUpdateText(Text, Text id, Text text)
{
    ChangeTextBox(*this, id, [&](TextDisplayEntry& textBox) { textBox.SetText(text); });
}

// -- All drawings -------------------------------------------------------------------------------------------

/// An own line counts too: meanwhile somebody may have redone the drawing, or attached an arrow to it.
void SessionController::HandleRemoveAnnotation(Text, Text id)
{
    if (const LockedStore store = state->GetDisplayStore();
        !store->FindEntry(id) || store->Find<TextDisplayEntry>(id))
        store->DetachArrows(id);
    if (!state->drawingsUnderWay.IsBeingAdded(id)) // else this user's own line brings it back
        DeleteDrawing(*this, id);
}

void SessionController::HandleMoveToTop(Text, Text id)
{
    RaiseDrawing(*this, id, ChangedBy::Room);
}

void SessionController::HandleEraseAllDrawingsOnFrame(MovieIndex movie, int frame)
{
    ClearFrames(*this, movie, {frame}, ChangedBy::Room);
}

void SessionController::HandleCursor(Text who, float x, float y)
{
    state->SetParticipantPointer(who, x, y);
    GetView().OnSessionChange(SessionChange::Picture);
}

void SessionController::HandleParticipantLeft(Text who)
{
    state->RemoveParticipantPointer(who);
    GetView().OnSessionChange(SessionChange::Picture);
}

void SessionController::HandleGhostingMode(Text, bool on, int before, int after)
{
    ChangeGhosting(*this, on, before, after, ChangedBy::Room);
}
