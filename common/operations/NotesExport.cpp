#include "common/operations/NotesExport.h"

#include "common/documents/ExportNames.h"
#include "common/documents/NotesPdf.h"
#include "common/operations/FrameSaving.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"

static std::string ExportNotes(SessionController& controller, const FindFrameImage& findImage,
                               const std::string& remark)
{
    SessionState& state = *controller.GetState();
    if (state.playList.GetPlayListSize() == 0) {
        controller.GetStatusText().SetStatusText("No notes were saved: the playlist is empty.", {128, 0, 0});
        return "";
    }
    const std::string path = MakeNotesPdfPath(state);
    if (!path.empty() && WriteNotesPdf(state, path, findImage)) {
        controller.GetStatusText().SetStatusText("Notes saved to: " + GetExportFolder(state, false) + remark);
        return path;
    }
    const std::string folder = Preferences::GetInstance()->SaveDrawingsFolder;
    controller.GetView().Prompts().ShowMessage(
        "Please check that this folder can be written to and has room: " + folder,
        "The notes could not be saved.");
    return "";
}

std::string ExportNotesOnlyPDF(SessionController& controller)
{
    return ExportNotes(controller, {}, "");
}

std::string ExportNotesAndAnnotationsPDF(SessionController& controller, bool mayAsk)
{
    // Only pictures of this save: an earlier one may lack drawings.
    const SavedFrames saved = FrameSaving(controller).SaveAllAnnotatedAndMarkedFramesInPlaylist(mayAsk);
    const auto findImage = [&saved](const MovieListEntry& entry, int frame, const DrawingCamera& camera) {
        for (const SavedFrames::Image& image : saved.images) {
            if (image.movie == entry.movieIndex && image.frame == frame && image.camera.IsSameView(camera))
                return image.path;
        }
        return std::string();
    };
    return ExportNotes(controller, findImage, saved.complete ? "" : " (some pictures are missing)");
}
