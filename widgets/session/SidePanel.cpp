#include "widgets/session/SidePanel.h"

#include "common/foundations/Timing.h"
#include "common/operations/SequenceMembers.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/PictureCache.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/GroupChoice.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/SessionTimers.h"

#include <wx/dc.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/vlbox.h>

namespace
{

const wxColour ground(13, 13, 13);
const wxSize pictureSize(80, 45);
constexpr int padding = 6;

} // namespace

/// A picture and a name in each row; the pictures are read when they are drawn. No row stays selected: the
/// current item is marked instead.
class MovieListBox : public wxVListBox
{
public:
    struct Row {
        MovieIndex movie;
        wxString name;
        std::string picture;
        bool isCurrent;
    };

    MovieListBox(wxWindow* parent, PictureCache& pictures)
        : wxVListBox(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxBORDER_NONE), pictures(pictures)
    {
        SetBackgroundColour(ground);
        SetSelectionBackground(wxColour(45, 45, 45));
    }
    void SetRows(std::vector<Row> changed)
    {
        rows = std::move(changed);
        SetItemCount(rows.size());
        Refresh();
    }
    const Row& GetRow(size_t index) const { return rows[index]; }

private:
    wxCoord OnMeasureItem(size_t) const override { return pictureSize.y + 2 * padding; }
    void OnDrawBackground(wxDC& dc, const wxRect& place, size_t index) const override
    {
        dc.SetPen(*wxTRANSPARENT_PEN);
        dc.SetBrush(IsSelected(index)       ? GetSelectionBackground()
                    : rows[index].isCurrent ? wxColour(30, 30, 30)
                                            : ground);
        dc.DrawRectangle(place);
    }
    void OnDrawItem(wxDC& dc, const wxRect& place, size_t index) const override
    {
        const Row& row = rows[index];
        const wxBitmap picture = pictures.GetOrPlaceholder(row.picture, pictureSize);
        dc.DrawBitmap(picture, place.x + padding + (pictureSize.x - picture.GetWidth()) / 2,
                      place.y + (place.height - picture.GetHeight()) / 2);
        const int left = place.x + 2 * padding + pictureSize.x;
        const wxRect room(left, place.y + padding, place.GetRight() - padding - left, pictureSize.y);
        const wxString text = WrapText(*this, row.name, room.width);
        dc.SetTextForeground(*wxWHITE);
        const wxDCClipper clipper(dc, room);
        const bool fits = dc.GetMultiLineTextExtent(text).y <= room.height;
        dc.DrawLabel(text, room, wxALIGN_LEFT | (fits ? wxALIGN_CENTRE_VERTICAL : wxALIGN_TOP));
    }

    PictureCache& pictures;
    std::vector<Row> rows;
};

SidePanel::SidePanel(SessionFrame& frame)
    : wxPanel(&frame, wxID_ANY, wxDefaultPosition, wxSize(ScaledForText(260), -1)), frame(frame),
      delayed(std::make_unique<CallTimer>([this] { RefreshList(); }))
{
    SetBackgroundColour(ground);
    SetForegroundColour(*wxWHITE);
    auto* title = new wxStaticText(this, wxID_ANY, Translated("Playlist"));
    title->SetForegroundColour(*wxWHITE);
    groups = new GroupChoice(this, wxID_ANY, frame);
    Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { RefreshList(); });
    list = new MovieListBox(this, frame.GetThumbnails());
    list->Bind(wxEVT_LISTBOX_DCLICK, [this](wxCommandEvent& event) {
        OpenMovie(list->GetRow(static_cast<size_t>(event.GetSelection())).movie);
    });
    list->Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& event) {
        const bool isEnter = event.GetKeyCode() == WXK_RETURN || event.GetKeyCode() == WXK_NUMPAD_ENTER;
        if (isEnter && list->GetSelection() != wxNOT_FOUND)
            OpenMovie(list->GetRow(static_cast<size_t>(list->GetSelection())).movie);
        else
            event.Skip();
    });
    auto* column = new wxBoxSizer(wxVERTICAL);
    column->Add(title, wxSizerFlags().CentreHorizontal().Border(wxALL, padding));
    column->Add(groups, wxSizerFlags().Expand().Border(wxLEFT | wxRIGHT | wxBOTTOM, padding));
    column->Add(list, wxSizerFlags(1).Expand());
    SetSizer(column);
    SetMinSize(GetSize());
}

SidePanel::~SidePanel() = default;

void SidePanel::RequestRefresh()
{
    if (!IsShown() || delayed->IsRunning())
        return;
    if (Stopwatch::NowMs() - lastRefresh <= 500)
        delayed->StartOnce(1000);
    else
        RefreshList();
}

void SidePanel::RefreshList()
{
    lastRefresh = Stopwatch::NowMs();
    SessionState& state = *frame.GetSessionState();
    const std::string group = state.playList.GetCurrentGroupName();
    groups->FollowPlaylist();

    std::vector<MovieListBox::Row> rows;
    for (const MovieIndex movie :
         group.empty() ? state.playList.GetPlayList() : state.playList.GetGroupMovieIndexes(group, true)) {
        const LockedEntry entry = state.playList.GetLockedEntry(movie);
        rows.push_back({movie, ToWx(entry->GetDisplayName()),
                        entry->fullPathFileName.empty() ? "" : GetThumbnailPath(state.playList, *entry),
                        movie == state.currentMovieIndex});
    }
    list->SetRows(std::move(rows));
}

void SidePanel::OpenMovie(MovieIndex movie)
{
    list->SetSelection(wxNOT_FOUND);
    frame.GetMediaWork().OpenMovie(movie);
    RequestRefresh();
}
