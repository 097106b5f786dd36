/*
 * Writes the notes of a session into a PDF: a head with date, key and session note, then each item
 * that has notes, from a new page on. CollectNotes gathers what an item has for each frame, and
 * the Write functions lay it out from top to bottom, so the order of their calls is the order on
 * the page. With a findImage function each annotated view is shown as a picture above the note;
 * without one only text is written.
 */
#include "common/documents/NotesPdf.h"

#include "common/annotations/AnnotatedViews.h"
#include "common/documents/PdfDocument.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/session/ItemName.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <ctime>
#include <vector>

namespace
{

constexpr int titleSize = 14;
constexpr int headingSize = 12;
constexpr int noteSize = 10;
constexpr int wideGap = 10;
constexpr int narrowGap = 5;
constexpr int titleMargin = 20;
constexpr int noteMargin = 60;

// What one frame contributes; `frame` counts from 0, and 1 is added wherever it is printed.
struct FrameNote {
    int frame;
    std::string text;
    std::vector<DrawingCamera> views; ///< that have something to show
};

std::vector<FrameNote> CollectNotes(const DisplayStore& store, MovieIndex movie)
{
    std::vector<int> frames = store.GetAnnotatedFrames(movie);
    // unique removes only neighbouring repeats, so this relies on equal frames standing side by
    // side in the store's list.
    frames.erase(std::unique(frames.begin(), frames.end()), frames.end());
    std::vector<FrameNote> notes;
    for (const int frame : frames) {
        FrameNote note{frame, store.GetFrameMarkerText(movie, frame), GetAnnotatedViews(store, movie, frame)};
        // A frame with drawings but no text is kept as well; one that has neither is left out.
        if (!note.text.empty() || store.HasEntriesAt(movie, frame))
            notes.push_back(std::move(note));
    }
    return notes;
}

void WriteHead(PdfDocument& pdf, const std::string& sessionKey, const std::string& note)
{
    const std::time_t now = std::time(nullptr);
    std::tm date{};
    localtime_r(&now, &date);
    // tm_mon counts from 0 and tm_year from 1900, hence the additions. The day is padded with a
    // blank: 3 May 2024 becomes " 3-05-2024".
    pdf.WriteText(FormatText("Date: %2d-%02d-%04d", date.tm_mday, date.tm_mon + 1, date.tm_year + 1900),
                  titleSize);
    pdf.WriteText("Session Key: " + StringToUpper(sessionKey), titleSize);
    pdf.ReserveHeight(wideGap);
    if (note.empty())
        return;
    pdf.WriteText("Session", titleSize);
    pdf.WriteText(note, noteSize);
    pdf.ReserveHeight(wideGap);
}

void WriteItemHead(PdfDocument& pdf, const std::string& name, const std::string& note)
{
    pdf.SetLeftMargin(titleMargin);
    pdf.WriteText("File: " + name, titleSize);
    // This margin stays set when the function returns, so the frame notes that follow are indented
    // too. The next item's head sets it back for its title.
    pdf.SetLeftMargin(noteMargin);
    pdf.ReserveHeight(note.empty() ? narrowGap : wideGap);
    if (note.empty())
        return;
    pdf.WriteText("Movie Note:", headingSize);
    pdf.WriteText(note, noteSize);
    pdf.ReserveHeight(wideGap);
}

void WritePlainFrame(PdfDocument& pdf, const FrameNote& note)
{
    // Added as long long, so that the largest frame number does not overflow.
    pdf.WriteText(FormatText("Frame: %lld:", note.frame + 1LL), headingSize);
    pdf.ReserveHeight(narrowGap);
    pdf.WriteText(note.text, noteSize);
    pdf.ReserveHeight(narrowGap);
}

/// The frame's number stays on one page with its picture.
void AddFrameToNotesPdf(PdfDocument& pdf, int frame, const std::string& image, bool withLabel)
{
    // The room has to be checked before the label is written, with the label's height included.
    // Otherwise the label could end one page and the picture begin the next.
    if (!image.empty() && !pdf.ImageFitsOnPage(image, narrowGap + (withLabel ? headingSize : 0)))
        pdf.NewPage();
    if (withLabel)
        pdf.WriteText(FormatText("Frame: %lld", frame + 1LL), headingSize);
    pdf.ReserveHeight(narrowGap);
    if (!pdf.HasImage(image))
        pdf.AddImage(image);
}

void WriteIllustratedFrame(PdfDocument& pdf, const MovieListEntry& entry, const FrameNote& note,
                           const FindFrameImage& findImage)
{
    bool withLabel = true; // the flat picture has one, and the first of the 360-degree views
    for (const DrawingCamera& view : note.views) {
        AddFrameToNotesPdf(pdf, note.frame, findImage(entry, note.frame, view), withLabel);
        // For a flat view followed by two 360-degree views the flag is true, true, false: the flat
        // one leaves it set for the next view, and the first 360-degree one clears it.
        withLabel = view.IsFlat();
        pdf.ReserveHeight(narrowGap);
    }
    pdf.WriteText(note.text, noteSize);
    // A note between two pictures shall be seen to belong to the upper one.
    pdf.ReserveHeight(wideGap + narrowGap);
}

} // namespace

bool WriteNotesPdf(SessionState& state, const std::string& path, const FindFrameImage& findImage)
{
    // Any setting other than the reduced one gives full resolution.
    const bool fullResolution = Preferences::GetInstance()->PdfGenQuality != PdfQuality_Reduced;
    const std::string sessionNote = state.GetDisplayStore()->GetSessionMarker().text;
    PdfDocument pdf(fullResolution);
    WriteHead(pdf, state.sessionKey, sessionNote);
    bool isFirst = true;
    for (const MovieListEntry& entry : state.playList.CopyMovies()) {
        const std::string movieNote = state.GetDisplayStore()->GetMovieMarkerText(entry.movieIndex);
        const std::vector<FrameNote> notes = CollectNotes(*state.GetDisplayStore(), entry.movieIndex);
        // This stands before the page break, so items that are skipped leave no empty pages. An
        // item with only a movie note still gets its head.
        if (entry.IsRefFile() || (movieNote.empty() && notes.empty()))
            continue;
        // The first item that is written follows the session's head on the same page.
        if (!isFirst)
            pdf.NewPage();
        isFirst = false;
        WriteItemHead(pdf, entry.fileName + GetFolderToTellApart(state.playList, entry), movieNote);
        // A new cut leaves the notes at their frame numbers, and readers know nothing of that.
        if (!entry.formerContents.empty() && !notes.empty()) {
            // Written only when there are frame notes, as a movie note does not depend on frame
            // numbers.
            pdf.WriteText(
                "This file was replaced during the review. Older notes may be about other pictures.",
                noteSize);
            pdf.ReserveHeight(narrowGap);
        }
        for (const FrameNote& note : notes) {
            // An empty function is allowed and selects the version without pictures.
            if (findImage)
                WriteIllustratedFrame(pdf, entry, note, findImage);
            else
                WritePlainFrame(pdf, note);
        }
    }
    // Nothing before this reports a failure to the caller; the result is that of saving alone.
    return pdf.Save(path);
}
