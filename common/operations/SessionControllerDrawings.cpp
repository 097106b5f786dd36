// What the others draw. They have drawn it already: nothing here asks whether they may.
#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/SignalCentre.h"

namespace
{

constexpr uint32_t eraserColour = 0xFF0000FF;

/// A point that lies on the one before it says nothing new. The first one is sent twice, for its pressure,
/// and once more when a finished stroke is sent.
///
/// The author has left out what lies too close together. Doing that again here would lose points: coordinates
/// travel with three decimals.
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

void AddReceivedDrawing(SessionController& controller, FrameIdentifier place,
                        std::unique_ptr<IDisplayEntry> drawing)
{
    AddDrawing(controller, place, std::move(drawing));
    controller.GetState()->RaiseDrawingsUnderWay(place);
}

} // namespace

void SessionController::HandleArrow(Text who, const OnArrowSignalContainer& arrow)
{
    auto entry =
        std::make_unique<ArrowDisplayEntry>(who, arrow.box, arrow.colour, arrow.flags, arrow.objectId);
    entry->camera = arrow.camera;
    entry->linkId = arrow.linkId;
    AddReceivedDrawing(*this, arrow.place, std::move(entry));
    GetView().UpdateNoteThumbnails();
}

void SessionController::HandleArrowUpdatePosition(Text, Text id, const QVBox2<float>& box)
{
    ChangeArrow(*this, id, [&](ArrowDisplayEntry& arrow) { arrow.box = box; });
}

void SessionController::HandleCircle(Text who, Text id, MovieIndex movie, int frame, const QVBox2<float>& box,
                                     uint32_t colour, const DrawingCamera& camera)
{
    auto entry = std::make_unique<CircleDisplayEntry>(who, box, colour, id);
    entry->camera = camera;
    AddReceivedDrawing(*this, {movie, frame}, std::move(entry));
    GetView().UpdateNoteThumbnails();
}

// -- Strokes, point by point --------------------------------------------------------------------------------

void SessionController::HandleLineStart(Text who, Text id, FrameIdentifier place, QVPoint<float> point,
                                        uint32_t colour, float width, const DrawingCamera& camera)
{
    auto entry = std::make_unique<LineDisplayEntry>(who, point.x, point.y, colour, width, id);
    entry->camera = camera;
    if (const auto author = state->participants.find(who); author != state->participants.end())
        author->second.drawingColour = colour;
    state->RemoveParticipantPointer(who); // it would hide the tip of the pen
    AddReceivedDrawing(*this, place, std::move(entry));
    state->linesInProgress[who] = {place, id};
    GetView().UpdateNoteThumbnails();
}

void SessionController::HandleEraserStart(Text who, Text id, FrameIdentifier place, QVPoint<float> point,
                                          float width, const DrawingCamera& camera)
{
    auto entry = std::make_unique<EraseDisplayEntry>(who, point.x, point.y, eraserColour, width, id);
    entry->camera = camera;
    state->RemoveParticipantPointer(who);
    AddReceivedDrawing(*this, place, std::move(entry));
    state->erasersInProgress[who] = {place, id};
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

void SessionController::HandleText(Text who, Text id, FrameIdentifier place, const QVBox2<float>& box,
                                   std::pair<uint32_t, uint32_t> colours, Text text,
                                   const DrawingCamera& camera)
{
    auto entry = std::make_unique<TextDisplayEntry>(who, box, colours.first, colours.second, text, id);
    entry->camera = camera;
    AddReceivedDrawing(*this, place, std::move(entry));
}

void SessionController::HandleTextUpdatePosition(Text, Text id, const QVBox2<float>& box)
{
    ChangeTextNote(*this, id, [&](TextDisplayEntry& note) { note.box = box; });
}

void SessionController::HandleTextUpdateText(Text, Text id, Text text)
{
    ChangeTextNote(*this, id, [&](TextDisplayEntry& note) { note.SetText(text); });
}

// -- All drawings -------------------------------------------------------------------------------------------

void SessionController::HandleRemoveAnnotation(Text, Text id)
{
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
