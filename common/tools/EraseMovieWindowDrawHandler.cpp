/*
 * Turns the pencil into an eraser by replacing the two steps in which they differ, the making of
 * the entry and the sending of a point; the course of a stroke stays with the base class.
 */
#include "common/tools/EraseMovieWindowDrawHandler.h"

#include "common/annotations/EraseDisplayEntry.h"
#include "common/protocol/SessionSender.h"

std::unique_ptr<LineDisplayEntry> EraseMovieWindowDrawHandler::CreateStrokeEntry(const std::string& userName,
                                                                                 QVPoint<float> point,
                                                                                 uint32_t colour,
                                                                                 float width) const
{
    return std::make_unique<EraseDisplayEntry>(userName, point.x, point.y, colour, width);
}

// The eraser's message carries the place alone: the pressure in the point is not sent.
void EraseMovieWindowDrawHandler::SendStrokePoint(SessionSender& sender, const std::string& room,
                                                  const std::string& id, const StrokePoint& point) const
{
    sender.SendEraserMove(room, id, point.x, point.y);
}
