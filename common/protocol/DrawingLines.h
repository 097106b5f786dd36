// Received lines about drawings, and how they meet those that this user has under way (DrawingsUnderWay).
#pragma once

class ReceivedLine;

/// This client has sent the drawing, and that line is still to come: it undoes whatever this one says of it.
bool IsReplacedByOwnDrawing(const ReceivedLine& line);
/// Whether the line's drawing is to be added. An own one is there already, and now confirmed.
bool AdmitNewDrawing(const ReceivedLine& line);

/// For a line that is not applied. If it begins a stroke, its points must not join the stroke before.
void ReportDroppedStroke(const ReceivedLine& line);

void ApplyArrow(ReceivedLine& line);
void ApplyCircle(ReceivedLine& line);
void ApplyLineStart(ReceivedLine& line);
void ApplyEraserStart(ReceivedLine& line);
void ApplyText(ReceivedLine& line);
void ApplyMoveToTop(ReceivedLine& line);
void ApplyClearFrame(ReceivedLine& line);
