// The layout of the media manager, and where its controls lead.
#include "common/session/SessionState.h"
#include "widgets/controls/DroppedFiles.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/playlist/GroupList.h"
#include "widgets/playlist/PlayListViewer.h"
#include "widgets/playlist/PlaylistCommands.h"
#include "widgets/playlist/PlaylistWindow.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/SessionFrame.h"

#include <wx/bmpbuttn.h>
#include <wx/display.h>
#include <wx/gauge.h>
#include <wx/panel.h>
#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/splitter.h>
#include <wx/srchctrl.h>
#include <wx/statbmp.h>
#include <wx/stattext.h>

namespace
{

wxBitmap GetImage(const std::string& name)
{
    return ResourceBase::BitmapFromResource("../Images/" + name + ".png");
}

wxWindow* MakeButton(wxWindow* parent, int id, const char* image, const char* tip, std::function<void()> run)
{
    auto* button = new wxBitmapButton(parent, id, GetImage(image));
    button->SetToolTip(Translated(tip));
    button->Bind(wxEVT_BUTTON, [run](wxCommandEvent&) { run(); });
    return button;
}

} // namespace

void PlayListViewer::CreateControls()
{
    auto* panel = new wxPanel(this);
    auto* column = new wxBoxSizer(wxVERTICAL);
    column->Add(MakeTopBar(panel), wxSizerFlags().Expand().Border());

    auto* splitter =
        new wxSplitterWindow(panel, 10209, wxDefaultPosition, wxDefaultSize, wxSP_3DSASH | wxSP_LIVE_UPDATE);
    wxWindow* const groups = MakeGroupsPane(splitter);
    MakeGrid(splitter);
    splitter->SetMinimumPaneSize(ScaledForText(150));
    splitter->SplitVertically(groups, grid, ScaledForText(150));
    column->Add(splitter, wxSizerFlags(1).Expand().Border(wxLEFT | wxRIGHT, 10));

    column->Add(MakeBottomBar(panel), wxSizerFlags().Expand().Border());
    panel->SetSizer(column);

    FitTextFields(*this);
    SetIcons(ResourceBase::IconsFromResource("../Images/Quorvane.ico"));
    SetMinSize(wxSize(ScaledForText(500), ScaledForText(300)));
    SetMaxSize(wxSize(ScaledForText(1920), ScaledForText(2048)));
    wxSize size(ScaledForText(850), ScaledForText(500));
    size.DecTo(wxDisplay(this).GetClientArea().GetSize());
    SetSize(size);
    Centre();
}

wxSizer* PlayListViewer::MakeTopBar(wxWindow* parent)
{
    const wxSizerFlags place = wxSizerFlags().CentreVertical().Border(wxALL, 5);
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    const auto addMenuButton = [&](int id, const char* label, MediaMenu kind) {
        auto* button = new wxButton(parent, id, Translated(label));
        button->Bind(wxEVT_BUTTON, [this, button, kind](wxCommandEvent&) {
            PopupMediaMenu(kind, *button, wxPoint(0, button->GetSize().y));
        });
        row->Add(button, place);
    };
    addMenuButton(10066, "Manage Media", MediaMenu::ManageMedia);
    addMenuButton(10085, "File Transfers", MediaMenu::Transfers);
    row->AddStretchSpacer();

    searchCtrl =
        new wxSearchCtrl(parent, 10000, wxString(), wxDefaultPosition, wxSize(ScaledForText(200), -1));
    searchCtrl->Bind(wxEVT_TEXT, [this](wxCommandEvent&) {
        grid->ClearSelection();
        rebuild.RunNow();
        grid->ScrollRowIntoView(0);
    });
    row->Add(searchCtrl, place);
    row->Add(MakeButton(parent, 10304, "goMinPlaylist", "View Minimal Playlist",
                        [this] { frame.RunCommand(Command_ViewMinimalPlaylist); }),
             place);
    return row;
}

wxWindow* PlayListViewer::MakeGroupsPane(wxWindow* parent)
{
    auto* pane = new wxPanel(parent, 10004);
    groupsList = new GroupList(pane);
    groupsList->selectionChanged = [this] { UpdateControls(); };
    groupsList->activated = [this](const std::string& group) { OnGroupActivated(group); };
    AcceptDroppedFiles(*groupsList,
                       [this](const auto& paths, const wxPoint& place) { OnDropOnGroups(paths, place); });

    addGroupButton =
        MakeButton(pane, 10009, "AddFolderIcon", "Add Group", [this] { AskAndAddGroup(GetTarget()); });
    removeGroupButton = MakeButton(pane, 10010, "RemoveFolderIcon", "Remove Group", [this] {
        RemovePlaylistGroup(GetTarget(), groupsList->GetSelectedGroup());
    });
    auto* buttons = new wxBoxSizer(wxHORIZONTAL);
    buttons->Add(addGroupButton, wxSizerFlags(1).Expand());
    buttons->Add(removeGroupButton, wxSizerFlags(1).Expand());

    auto* column = new wxBoxSizer(wxVERTICAL);
    column->Add(groupsList, wxSizerFlags(1).Expand());
    column->Add(buttons, wxSizerFlags().Expand().Border(wxTOP, 2));
    pane->SetSizer(column);
    return pane;
}

void PlayListViewer::MakeGrid(wxWindow* parent)
{
    grid = new MovieListGrid(parent, frame);
    grid->activated = [this](MovieIndex movie) { GoToMovie(GetTarget(), movie); };
    grid->deletePressed = [this] { RemoveSelected(GetTarget()); };
    grid->menuWanted = [this](int row) {
        if (row >= 0 && !grid->IsRowSelected(row))
            grid->SelectRows({row}); // below the rows the menu is about all items
        PopupMediaMenu(MediaMenu::Rows, *grid, wxDefaultPosition);
    };
    grid->labelClicked = [this](int column) { OnGridLabelClick(column); };
    grid->linkClicked = [this](MovieListGrid::Link link, MovieIndex movie) { OnLinkClick(link, movie); };

    grid->mayDrag = [this] { return MayReorder(*frame.GetSessionState()); };
    grid->dragged = [this](const wxPoint& onScreen) { groupsList->TrackDropTarget(onScreen); };
    grid->droppedBeside = [this](const wxPoint& onScreen) { DropOnGroup(onScreen); };
    grid->reordered = [this](const std::vector<MovieIndex>& order) {
        const CommandTarget target = GetTarget();
        grid->ClearSelection();
        awaitsOwnOrder = true;
        ApplyPlaylistOrder(target, order);
    };
    AcceptDroppedFiles(
        *grid, [this](const auto& paths, const wxPoint&) { frame.GetMediaWork().OnDropFiles(paths); });
}

wxSizer* PlayListViewer::MakeBottomBar(wxWindow* parent)
{
    transfersText = new wxStaticText(parent, wxID_STATIC, wxString());
    SetTextColour(*transfersText, wxColour(0, 117, 0));
    transfersGauge = new wxGauge(parent, 10316, 100, wxDefaultPosition, wxSize(-1, 10));
    transfersGauge->Hide();
    auto* progress = new wxBoxSizer(wxVERTICAL);
    progress->Add(transfersText, wxSizerFlags().CentreHorizontal());
    progress->Add(transfersGauge,
                  wxSizerFlags().Expand().Border(wxLEFT | wxRIGHT, 40).ReserveSpaceEvenIfHidden());

    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->AddSpacer(ScaledForText(140));
    row->Add(progress, wxSizerFlags(1).CentreVertical());

    const auto addGlyph = [&](const char* image, int width) {
        auto* glyph = new wxStaticBitmap(parent, wxID_STATIC, GetImage(image));
        glyph->SetName(ToWx(image));
        glyph->Bind(wxEVT_LEFT_UP, [this, width](wxMouseEvent&) { SetThumbnailWidth(width); });
        row->Add(glyph, wxSizerFlags().CentreVertical());
    };
    constexpr int narrowest = MovieListGrid::narrowestThumbnail, widest = MovieListGrid::widestThumbnail;
    addGlyph("glyph-sizeSmall", narrowest);
    thumbnailSlider =
        new wxSlider(parent, 10001, narrowest, narrowest, widest, wxDefaultPosition, wxSize(120, -1));
    thumbnailSlider->Bind(wxEVT_SLIDER, [this](wxCommandEvent& event) { SetThumbnailWidth(event.GetInt()); });
    row->Add(thumbnailSlider, wxSizerFlags().CentreVertical());
    addGlyph("glyph-sizeLarge", widest);
    row->AddSpacer(15);
    return row;
}
