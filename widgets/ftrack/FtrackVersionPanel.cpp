/*
 * Lays out and fills the page of a single version. The constructor builds the empty controls, and
 * ShowVersion can then be called again and again to replace their contents. Texts and the picture
 * id come from the version passed in, but the notes are read from the client, so the client must
 * hold the notes of that same version by then.
 */
#include "widgets/ftrack/FtrackVersionPanel.h"

#include "common/ftrack/FtrackClient.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResizebleStaticBitmap.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/ftrack/FtrackPictures.h"
#include "widgets/trackers/NoteThreadGrid.h"

#include <wx/sizer.h>
#include <wx/stattext.h>

#include <utility>
#include <vector>

namespace
{

NoteThreadGrid::Row MakeRow(FtrackClient& client, const FtrackNote& note)
{
    // GetPictures takes frames, so each component is wrapped in one with an empty path; the
    // component id makes it fetch from ftrack.
    std::vector<FtrackExportFrame> frames;
    for (const std::string& component : note.componentIds)
        frames.push_back({"", component});
    return {GetThumbnail(client, note.authorThumbnailId), note.authorName, note.date, note.content,
            GetPictures(client, frames)};
}

} // namespace

FtrackVersionPanel::FtrackVersionPanel(wxWindow* parent, FtrackClient& client)
    : wxPanel(parent, 10404), client(client)
{
    // Without autoresize a new text leaves the control's size alone, and what does not fit is
    // shortened with an ellipsis.
    const auto makeText = [this](int ellipsis = wxST_ELLIPSIZE_END) {
        return new wxStaticText(this, wxID_STATIC, L" ", wxDefaultPosition, wxDefaultSize,
                                ellipsis | wxST_NO_AUTORESIZE);
    };
    thumbnailBitmap = new ResizebleStaticBitmap(this, wxID_STATIC, wxBitmap(), wxDefaultPosition, {192, 108});
    nameText = makeText(wxST_ELLIPSIZE_MIDDLE); // it ends with the version's number
    nameText->SetFont(MakeFont(14, false, "Tahoma"));
    auto* const facts = new wxFlexGridSizer(2, wxSize(10, 3));
    // The values take the spare width, while the labels stay as wide as their text.
    facts->AddGrowableCol(1);
    const auto addFact = [&](const char* label) {
        auto* const name = new wxStaticText(this, wxID_STATIC, Translated(label));
        SetTextColour(*name, wxColour(128, 128, 128));
        wxStaticText* const value = makeText();
        facts->Add(name);
        facts->Add(value, wxSizerFlags().Expand());
        return value;
    };
    dateText = addFact("Created");
    userText = addFact("By");
    statusText = addFact("Status");
    noteGrid = new NoteThreadGrid(this, 10405, ftrackLook);

    auto* const texts = new wxBoxSizer(wxVERTICAL);
    texts->Add(nameText, wxSizerFlags().Expand());
    // Pushes the facts down to the lower edge of the picture, with the name staying at the top.
    texts->AddStretchSpacer();
    texts->Add(facts, wxSizerFlags().Expand());
    auto* const head = new wxBoxSizer(wxHORIZONTAL);
    head->Add(thumbnailBitmap, wxSizerFlags().Border(wxRIGHT, 10));
    head->Add(texts, wxSizerFlags(1).Expand());
    auto* const column = new wxBoxSizer(wxVERTICAL);
    column->Add(head, wxSizerFlags().Expand().Border(wxBOTTOM));
    column->Add(noteGrid, wxSizerFlags(1).Expand());
    SetSizer(column);
}

void FtrackVersionPanel::ShowVersion(const FtrackVersion& version)
{
    ThumbnailCache::GetInstance().ShowIn(*thumbnailBitmap, GetThumbnail(client, version.thumbnailId),
                                         ftrackLook.missingPicture);
    nameText->SetLabelText(ToWx(version.name));
    dateText->SetLabelText(ToWx(version.date));
    userText->SetLabelText(version.userName.empty() ? Translated("Someone") : ToWx(version.userName));
    statusText->SetLabelText(version.statusName.empty() ? Translated("Undefined") : ToWx(version.statusName));
    // The thread is flattened, with replies right after their note: a note with two replies
    // followed by a plain note makes four rows, the second and third marked as replies. Replies to
    // replies are not looked for.
    std::vector<NoteThreadGrid::Row> rows;
    for (const FtrackNote& note : client.notes) {
        rows.push_back(MakeRow(client, note));
        for (const FtrackNote& reply : note.replies)
            rows.emplace_back(MakeRow(client, reply)).isReply = true;
    }
    noteGrid->SetNotes(std::move(rows));
    Layout();
}
