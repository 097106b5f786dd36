#include "common/operations/NotesExport.h"

#include "common/documents/ExportNames.h"
#include "common/documents/NotesPdf.h"
#include "common/foundations/DiskWait.h"
#include "common/operations/FrameSaving.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"

#include <cstdio>

using MakePath = std::string (*)(SessionState& state);

static std::string ExportNotes(SessionController& controller, MakePath makePath,
                               const FindFrameImage& findImage, const std::string& remark)
{
    SessionState& state = *controller.GetState();
    if (state.playList.GetPlayListSize() == 0) {
        controller.GetStatusText().SetStatusText("No notes were saved: the playlist is empty.", {128, 0, 0});
        return "";
    }
    std::string path;
    const auto write = [&] {
        path = makePath(state);
        return !path.empty() && WriteNotesPdf(state, path, findImage);
    };
    if (WaitForDisk(write, "Saving the notes...")) {
        const char* const missing =
            state.playList.HasPendingEntries() ? " (some items are still to come)" : "";
        controller.GetStatusText().SetStatusText("Notes saved to: " + GetExportFolder(state, false) + remark +
                                                 missing);
        return path;
    }
    const std::string folder = Preferences::GetInstance()->SaveDrawingsFolder;
    controller.GetView().Prompts().ShowMessage(
        "Please check that this folder can be written to and has room: " + folder,
        "The notes could not be saved.");
    return "";
}

/// Only with pictures of this save: an earlier one may lack drawings.
static std::string ExportNotesWithPictures(SessionController& controller, MakePath makePath,
                                           const SavedFrames& saved)
{
    const auto findImage = [&saved](const MovieListEntry& entry, int frame, const DrawingCamera& camera) {
        const SavedFrames::Image* const image = saved.Find(entry.movieIndex, frame, camera);
        return image ? image->path : "";
    };
    return ExportNotes(controller, makePath, findImage,
                       saved.complete ? saved.remark : " (some pictures are missing)");
}

std::string ExportNotesOnlyPDF(SessionController& controller)
{
    if (!controller.GetOperations().AwaitItems())
        return "";
    return ExportNotes(controller, MakeNotesPdfPath, {}, "");
}

std::string ExportNotesAndAnnotationsPDF(SessionController& controller)
{
    if (!controller.GetOperations().AwaitItems())
        return "";
    return ExportNotesWithPictures(controller, MakeNotesPdfPath,
                                   FrameSaving(controller).SaveAllAnnotatedAndMarkedFramesInPlaylist());
}

std::string ExportPdfForScripts(SessionController& controller, const SavedFrames& saved, bool mayAsk)
{
    const SavedFrames all = FrameSaving(controller).SaveAllAnnotatedAndMarkedFramesInPlaylist(mayAsk, saved);
    const std::string path = ExportNotesWithPictures(controller, GetScriptPdfPath, all);
    const auto removeAdded = [&] {
        for (size_t added = saved.images.size(); added < all.images.size(); ++added)
            std::remove(all.images[added].path.c_str());
    };
    WaitForDisk(removeAdded, "Saving the notes...");
    return path;
}
