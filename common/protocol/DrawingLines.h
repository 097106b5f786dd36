// Received lines about drawings, and how they meet those that this user has under way (DrawingsUnderWay).
#pragma once

class ReceivedLine;

/// This client has sent the drawing, and that line is still to come: it undoes whatever this one says of it.
bool IsReplacedByOwnDrawing(const ReceivedLine& line);
/// Whether the line's drawing is to be added. An own one is there already, and now confirmed.
bool AdmitNewDrawing(const ReceivedLine& line);

/// For a line that is not applied, perhaps since its item has left. An own drawing is no longer under way
/// then. The points of any other stroke must not join the one before.
void DropDrawing(const ReceivedLine& line);

void ApplyArrow(ReceivedLine& line);
void ApplyCircle(ReceivedLine& line);
void ApplyLineStart(ReceivedLine& line);
void ApplyEraserStart(ReceivedLine& line);
void ApplyText(ReceivedLine& line);
void ApplyMoveToTop(ReceivedLine& line);
void ApplyClearFrame(ReceivedLine& line);
