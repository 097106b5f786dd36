// The notes of the session as a PDF in its export folder. Both give the path of the file, or nothing when
// none was written; the user is told either way. GUI thread.
#pragma once

#include <string>

class SessionController;

std::string ExportNotesOnlyPDF(SessionController& controller);
/// With a picture of each annotated frame. These are saved first, beside the PDF, for which the user may be
/// asked for missing files.
std::string ExportNotesAndAnnotationsPDF(SessionController& controller, bool mayAsk = true);
