#include "common/trackers/ExportNotes.h"

#include "common/annotations/DrawingCamera.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/Text.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <numeric>
#include <set>
#include <utility>

namespace
{

void JoinNotes(const DisplayStore& store, ExportNote& collected)
{
    const auto add = [&](const std::string& text) {
        collected.content += text + "\n\n";
        collected.parts.insert(text);
    };
    const MovieIndex movie = collected.movieIndex;
    if (const std::string note = store.GetMovieMarkerText(movie); !note.empty())
        add(note);
    for (const int frame : store.GetMarkedFrames(movie))
        if (const std::string note = store.GetFrameMarkerText(movie, frame); !note.empty())
            add(FormatText("-- Frame: %d --\n", frame + 1) + note);
}

/// The 360-degree views first, then the flat one.
std::vector<DrawingCamera> GetDrawnViews(const DisplayStore& store, MovieIndex movie, int frame)
{
    std::vector<DrawingCamera> views;
    for (const DisplayStore::CameraView& view : store.GetFrameCameras(movie, frame))
        if (!view.camera.IsFlat())
            views.push_back(view.camera);
    if (store.HasFlatEntries(movie, frame))
        views.emplace_back();
    return views;
}

/// Somebody may write on in a text box, or drag it to what it is about. The digits are those of session
/// files.
std::string Describe(const TextDisplayEntry& textBox)
{
    const QVBox2<float>& box = textBox.box;
    return FormatText("%g %g %g %g ", box.x1, box.y1, box.x2, box.y2) + textBox.GetText();
}

/// The picture itself would not do: it also changes with the colours, and from one computer to the next.
std::string NameDrawings(const DisplayStore& store, MovieIndex movie, int frame, const DrawingCamera& view)
{
    std::set<std::string> names;
    for (const IDisplayEntry* const drawing : store.GetFrameEntries(movie, frame)) {
        const auto* const textBox = EntryAs<TextDisplayEntry>(drawing);
        const bool isEmpty = textBox && textBox->GetCharacters().empty(); // it is in no file
        if (!drawing->IsHiddenByCamera(view) && !isEmpty)
            names.insert(drawing->objectId + " " + (textBox ? Describe(*textBox) : "") + "\n");
    }
    return std::accumulate(names.begin(), names.end(), std::string());
}

/// `findPicture` reads the disk and the playlist, so the drawings are not locked while it runs.
void CollectFrames(SessionState& state, const MovieListEntry& item, ExportForm form,
                   const FindFramePicture& findPicture, ExportNote& collected)
{
    std::vector<ExportFrame>& frames = collected.frames;
    const auto drawnFrames = state.GetDisplayStore()->GetDrawingFrames(item.movieIndex);
    for (const int frame : drawnFrames) {
        const std::string note = state.GetDisplayStore()->GetFrameMarkerText(item.movieIndex, frame);
        const std::vector<DrawingCamera> views =
            GetDrawnViews(*state.GetDisplayStore(), item.movieIndex, frame);
        for (const DrawingCamera& view : views) {
            const ExportFrame found{findPicture(item, frame, view), frame + 1, note,
                                    NameDrawings(*state.GetDisplayStore(), item.movieIndex, frame, view)};
            if (!found.imagePath.empty())
                collected.parts.insert(FormatText("%d\n", frame + 1) + found.drawings);
            const bool saysSomething =
                !found.imagePath.empty() || (form == ExportForm::NotePerFrame && !note.empty());
            const bool isRepeated = std::ranges::any_of(frames, [&](const ExportFrame& other) {
                return other.frameNumber == found.frameNumber && other.imagePath == found.imagePath;
            });
            if (saysSomething && !isRepeated)
                frames.push_back(found);
        }
    }
}

} // namespace

std::vector<ExportNote> CollectExportNotes(SessionState& state, ExportForm form,
                                           const ItemFilter& isOfTracker, const FindFramePicture& findPicture)
{
    std::vector<ExportNote> notes;
    for (const MovieIndex movie : state.playList.GetPlayList()) {
        const MovieListEntry item = state.playList.GetEntry(movie);
        if (item.IsRefFile() || !isOfTracker(item))
            continue;
        ExportNote note{movie, "Quorvane_" + StringToUpper(state.sessionKey)};
        if (form == ExportForm::OneText)
            JoinNotes(*state.GetDisplayStore(), note);
        else
            note.content = state.GetDisplayStore()->GetMovieMarkerText(movie);
        CollectFrames(state, item, form, findPicture, note);
        if (!note.content.empty() || !note.frames.empty())
            notes.push_back(std::move(note));
    }
    return notes;
}

void RememberSentNotes(OrderedMovieList& playList, const ItemFilter& isOfVersion,
                       const std::set<std::string>& hashes)
{
    const auto remember = [&](MovieListEntry& item) {
        item.trackerIds.sentNotes.insert(hashes.begin(), hashes.end());
    };
    for (const MovieIndex movie : playList.GetPlayList())
        if (isOfVersion(playList.GetEntry(movie)))
            playList.ChangeEntry(movie, remember);
}
