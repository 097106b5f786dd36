/*
 * Turns received lines about drawings into signals of SignalCentre, after comparing them with what
 * this user has under way in state.drawingsUnderWay. The Apply functions that bring a drawing take
 * the fields in the order of the line, fill a display entry and report it if the line proves
 * usable. Circles, strokes and texts pass AdmitNewDrawing in the keyword table's Adds before they
 * get here; an arrow asks it itself, after reading.
 */
#include "common/protocol/DrawingLines.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/protocol/Keywords.h"
#include "common/protocol/ReceivedLine.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/SessionState.h"

bool IsReplacedByOwnDrawing(const ReceivedLine& line)
{
    return line.state.drawingsUnderWay.IsBeingAdded(line.GetObjectId());
}

// Ask once for each line: besides answering, this can confirm an own drawing, drop a stroke or
// overtake changes.
bool AdmitNewDrawing(const ReceivedLine& line)
{
    if (line.GetObjectId().empty()) // everybody would give it another one, and nobody could remove it for all
        return false;
    if (line.IsOwnAndNew()) {
        line.state.drawingsUnderWay.Confirm(line.GetObjectId(), true);
        return false;
    }
    if (IsReplacedByOwnDrawing(line)) {
        DropDrawing(line);
        return false;
    }
    // A drawing that is redone comes once more, as it was.
    for (const char* const change : {"TEXT_UPDATE_TEXT", "TEXT_UPDATE_POSITION", "ARROW_UPDATE_POSITION"})
        line.Overtake(change);
    // Own lines that are not new also come this far and are added like those of others.
    return true;
}

void DropDrawing(const ReceivedLine& line)
{
    if (line.IsOwnAndNew()) { // this user may have begun another stroke by now
        // In the keyword table "dM" begins the rows that bring a drawing, such as ARROW_V26. Rows
        // that change one, such as TEXT_UPDATE_TEXT with "dt0", confirm nothing here.
        if (line.keyword.fields.starts_with("dM"))
            line.state.drawingsUnderWay.Confirm(line.GetObjectId(), true);
        return;
    }
    // newestName covers the older forms too: LINE_START_V10 has LINE_START_V26 there.
    const bool isEraser = line.keyword.newestName == "ERASER_START_V26";
    if (isEraser || line.keyword.newestName == "LINE_START_V26")
        SignalCentre::GetInstance().StrokeDropped(line.room, line.author, isEraser);
}

namespace
{

constexpr uint32_t eraserColour = 0xFF0000FF;

void Report(const ReceivedLine& line, const IDisplayEntry& drawing)
{
    SignalCentre::GetInstance().DrawingAdded(line.room, drawing);
}

} // namespace

void ApplyArrow(ReceivedLine& line)
{
    // Read takes one field after another, so these statements must keep the order of the row's
    // fields. The order in which a constructor's arguments are evaluated is not fixed, hence one
    // Read at most among them.
    const auto id = line.Read<std::string>();
    const auto place = line.Read<FrameIdentifier>();
    const auto colour = line.Read<uint32_t>();
    const auto box = line.Read<QVBox2<float>>();
    ArrowDisplayEntry arrow(line.author, box, colour, line.Read<int>(), id);
    arrow.place = place;
    arrow.linkId = line.Read<std::string>();
    arrow.camera = line.Read<DrawingCamera>();
    // This comes before AdmitNewDrawing, which would otherwise confirm or overtake something for a
    // line that is then dropped.
    if (!line.IsUsable())
        return;
    // An own new arrow is refused here but still passed on as returned, with the fields read
    // above; a refused arrow of anybody else ends here.
    if (AdmitNewDrawing(line))
        Report(line, arrow);
    else if (line.IsOwnAndNew())
        SignalCentre::GetInstance().ArrowReturned(line.room, arrow);
}

void ApplyCircle(ReceivedLine& line)
{
    const auto id = line.Read<std::string>();
    const auto place = line.Read<FrameIdentifier>();
    const auto colour = line.Read<uint32_t>();
    CircleDisplayEntry circle(line.author, line.Read<QVBox2<float>>(), colour, id);
    circle.place = place;
    circle.camera = line.Read<DrawingCamera>();
    if (line.IsUsable())
        Report(line, circle);
}

void ApplyLineStart(ReceivedLine& line)
{
    const auto id = line.Read<std::string>();
    const auto place = line.Read<FrameIdentifier>();
    const auto point = line.Read<QVPoint<float>>();
    const auto colour = line.Read<uint32_t>();
    LineDisplayEntry stroke(line.author, point.x, point.y, colour, line.Read<float>(), id);
    stroke.place = place;
    stroke.camera = line.Read<DrawingCamera>();
    if (line.IsUsable())
        Report(line, stroke);
}

void ApplyEraserStart(ReceivedLine& line)
{
    const auto id = line.Read<std::string>();
    const auto place = line.Read<FrameIdentifier>();
    const auto point = line.Read<QVPoint<float>>();
    // The line brings no colour for an eraser, so a fixed one fills the argument.
    EraseDisplayEntry stroke(line.author, point.x, point.y, eraserColour, line.Read<float>(), id);
    stroke.place = place;
    stroke.camera = line.Read<DrawingCamera>();
    if (line.IsUsable())
        Report(line, stroke);
}

void ApplyText(ReceivedLine& line)
{
    const auto id = line.Read<std::string>();
    const auto place = line.Read<FrameIdentifier>();
    // Declarators of one declaration are evaluated from left to right, so the box's colour is read
    // first.
    const auto boxColour = line.Read<uint32_t>(), textColour = line.Read<uint32_t>();
    const auto box = line.Read<QVBox2<float>>();
    const auto camera = line.Read<DrawingCamera>();
    TextDisplayEntry note(line.author, box, boxColour, textColour, line.Read<std::string>(), id);
    note.place = place;
    note.camera = camera;
    if (line.IsUsable())
        Report(line, note);
}

void ApplyMoveToTop(ReceivedLine& line)
{
    if (line.IsOwnAndNew())
        line.state.drawingsUnderWay.Confirm(line.GetObjectId(), false);
    else if (!IsReplacedByOwnDrawing(line))
        SignalCentre::GetInstance().MoveToTop(line.room, line.author, line.GetObjectId());
}

/// An own line counts too: it takes along what the others have drawn before it.
void ApplyClearFrame(ReceivedLine& line)
{
    const auto place = line.Read<FrameIdentifier>();
    DrawingsUnderWay& underWay = line.state.drawingsUnderWay;
    // value_or makes an unknown view of the room count as unchanged. If this user cleared with
    // is360 false and the room now has it true, a removal goes out for each identifier in
    // own->objectIds.
    const auto own = line.IsOwnAndNew() ? underWay.Confirm(place) : std::nullopt;
    // Somebody has switched the view just before, so the others have cleared the drawings of the other one.
    if (own && own->is360 != underWay.roomIs360.value_or(own->is360))
        for (const std::string& id : own->objectIds)
            SessionSender(line.communication).SendRemoveAnnotation(line.room, id);
    SignalCentre::GetInstance().EraseAllDrawingsOnFrame(line.room, place.movieIndex, place.frame);
}
