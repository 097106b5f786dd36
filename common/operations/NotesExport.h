// The notes of the session as a PDF in its export folder. All give the path of the file, or nothing when
// none was written; the user is told either way. GUI thread.
#pragma once

#include <string>

class SessionController;
struct SavedFrames;

std::string ExportNotesOnlyPDF(SessionController& controller);
/// With a picture of each annotated frame. These are saved first, beside the PDF, for which the user may be
/// asked for missing files.
std::string ExportNotesAndAnnotationsPDF(SessionController& controller);
/// The same for scripts, in place of the one that they got before. Of its pictures only those stay that were
/// saved for the scripts, which are not saved again.
std::string ExportPdfForScripts(SessionController& controller, const SavedFrames& saved, bool mayAsk);
