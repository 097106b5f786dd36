#include "widgets/nim/NimWindows.h"

#include "common/operations/SessionController.h"
#include "common/session/SessionState.h"
#include "widgets/nim/NIMViewer.h"
#include "widgets/nim/NimExport.h"
#include "widgets/trackers/TrackerCommands.h"

NimWindows::NimWindows(wxWindow* parent, SessionController& controller)
    : parent(parent), controller(controller)
{
}

/// The windows go first: they use the client.
NimWindows::~NimWindows()
{
    delete browser.get();
    delete exporter.get();
}

NIMClient& NimWindows::GetClient()
{
    return client ? *client : client.emplace();
}

void NimWindows::ShowBrowser()
{
    if (!browser)
        browser = new NIMViewer(parent, GetClient(), controller);
    static_cast<NIMViewer&>(*browser).ShowBrowser();
}

void NimWindows::ExportNotes()
{
    const auto isDaily = [](const MovieListEntry& item) { return item.trackerIds.nimDailiesId != -1; };
    const auto make = [this](const ExportNote& collected) {
        const MovieListEntry item = controller.GetState()->playList.GetEntry(collected.movieIndex);
        NimExportNote note{collected.content, {}, item.trackerIds.nimDailiesId, item.trackerIds.nimTaskId};
        for (const ExportFrame& frame : collected.frames)
            note.frameNotes.push_back({frame.note, frame.imagePath, frame.frameNumber, frame.drawings});
        MarkSentNotes(note, item.trackerIds.sentNotes);
        return note;
    };
    const auto isSent = [&](const ExportNote& collected) { return CountUnsentNotes({make(collected)}) == 0; };
    NimExportNotes notes;
    for (const ExportNote& collected :
         PrepareFrameNotes(controller, isDaily, isSent, "There is nothing to export back to NIM.", "NIM"))
        notes.push_back(make(collected));
    if (notes.empty())
        return;
    if (!exporter)
        exporter = new NimExport(parent, GetClient(), controller);
    static_cast<NimExport&>(*exporter).ShowExport(std::move(notes));
}

void NimWindows::OnPlaylistChanged()
{
    if (browser)
        static_cast<NIMViewer&>(*browser).UpdateGrid();
}

void NimWindows::HideAll()
{
    for (wxWindow* window : {browser.get(), exporter.get()})
        if (window)
            window->Hide();
}
