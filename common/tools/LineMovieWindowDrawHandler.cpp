/*
 * Draws freehand strokes and sends them while they grow. The press only notes its place and
 * pressure; the first drag makes the entry through BeginStroke, and each drag then adds a point to
 * the display store and sends it if the store took it. A derived tool can replace the kind of
 * entry and the message for a point. The stroke being drawn is known by strokeId, which changes
 * when a stroke has to be begun anew in the middle of a drag.
 */
#include "common/tools/LineMovieWindowDrawHandler.h"

#include "common/annotations/LineDisplayEntry.h"
#include "common/operations/SessionController.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"

static void WarnAboutCapacity(SessionController& controller)
{
    // With a maximum of 10000 points the 90% text comes from 9001 on and the other from 10001 on.
    // This only tells the user: the point has been added and sent already.
    const int count = controller.GetState()->GetDisplayStore()->GetLinePointCount();
    const int most = Preferences::GetInstance()->maximumLinePoints;
    if (count > most)
        controller.GetStatusText().SetStatusText("This session has reached its maximum capacity.");
    else if (count > static_cast<int>(most * 0.9))
        controller.GetStatusText().SetStatusText("This session has reached 90% of its maximum capacity.");
}

ToolCursor LineMovieWindowDrawHandler::MovieMouseDown(SessionController&, const ToolPoint& point)
{
    start = {point.stored.x, point.stored.y, point.pressure};
    strokeId.clear();
    return ToolCursor::Cross;
}

void LineMovieWindowDrawHandler::BeginStroke(SessionController& controller, const StrokePoint& first)
{
    SessionState& state = *controller.GetState();
    const uint32_t colour = Preferences::GetInstance()->LineColour;
    const float width = Preferences::GetInstance()->LineThickness;
    const IDisplayEntry& added =
        AddDrawing(controller, CreateStrokeEntry(state.ownUserId.Copy(), {first.x, first.y}, colour, width));
    strokeId = added.objectId;
    // The start goes out before any point, because the points name the stroke by its id alone.
    controller.GetSender().SendStrokeStart(state.roomAddress, *EntryAs<LineDisplayEntry>(&added));
    state.PushUndoRecord(added);
    // The entry was made from the place only, so this point brings in the pressure of the press.
    state.GetDisplayStore()->AddLinePoint(strokeId, first, false); // once more, with its pressure
    SendStrokePoint(controller.GetSender(), state.roomAddress, strokeId, first);
    ShowChange(controller);
}

ToolCursor LineMovieWindowDrawHandler::MovieMouseDrag(SessionController& controller, const ToolPoint& point)
{
    SessionState& state = *controller.GetState();
    const StrokePoint next{point.stored.x, point.stored.y, point.pressure};
    // Three cases begin a stroke: the first drag starts at the press, a cleared one at the
    // pointer, and one no longer in progress at its own last point, so that the line goes on
    // without a gap. Each of them sets a new strokeId, which the lines below use.
    const auto* const stroke = EntryAs<LineDisplayEntry>(state.FindDisplayEntry(strokeId));
    if (strokeId.empty())
        BeginStroke(controller, start);
    else if (!stroke) // somebody has cleared the frame
        BeginStroke(controller, next);
    else if (!state.IsInProgress(state.ownUserId.Copy(), *stroke)) // a session file's were sent in between
        BeginStroke(controller, StrokePoint(stroke->GetPoints().back()));
    // A point that the store does not take is not sent either, which keeps the others' stroke the
    // same as this one.
    if (state.GetDisplayStore()->AddLinePoint(strokeId, next, true)) {
        SendStrokePoint(controller.GetSender(), state.roomAddress, strokeId, next);
        ShowChange(controller);
        WarnAboutCapacity(controller);
    }
    return ToolCursor::Cross;
}

ToolCursor LineMovieWindowDrawHandler::MovieMouseUp(SessionController&, const ToolPoint&)
{
    // Nothing is left to send here, as each point went out with its drag. A press without a drag
    // has made no entry.
    strokeId.clear();
    return ToolCursor::Arrow;
}

// -- What the eraser does otherwise -------------------------------------------------------------------------

std::unique_ptr<LineDisplayEntry> LineMovieWindowDrawHandler::CreateStrokeEntry(const std::string& userName,
                                                                                QVPoint<float> point,
                                                                                uint32_t colour,
                                                                                float width) const
{
    return std::make_unique<LineDisplayEntry>(userName, point.x, point.y, colour, width);
}

void LineMovieWindowDrawHandler::SendStrokePoint(SessionSender& sender, const std::string& room,
                                                 const std::string& id, const StrokePoint& point) const
{
    sender.SendLineMoveV10(room, id, point.x, point.y, point.pressure);
}
