#include "widgets/playlist/CompareExisting.h"

#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Texts.h"
#include "widgets/playlist/ThumbnailList.h"
#include "widgets/session/SessionFrame.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/srchctrl.h>

CompareExisting::CompareExisting(wxWindow* parent, SessionFrame& frame, MovieIndex left)
    : QuorvaneDialog(parent, 10262, "Compare Media", Leave::Freely, wxRESIZE_BORDER)
{
    AddText("Select the media to use for the right hand frame.", 400);
    auto* search = new wxSearchCtrl(this, wxID_ANY);
    search->SetDescriptiveText(Translated("Search"));
    const wxSize picture = Preferences::GetInstance()->DisplayThumbnails ? wxSize(128, 72) : wxSize(0, 0);
    list = new ThumbnailList(this, wxID_ANY, frame, picture, {400, 300});
    column->Add(search, wxSizerFlags().Expand().Border());
    column->Add(list, wxSizerFlags(1).Expand().Border());
    AddButton(wxID_CANCEL, "Cancel");
    compare = AddButton(wxID_OK, "Compare");

    list->selectionChanged = [this] { OnSelectionChanged(); };
    list->activated = [this](MovieIndex) { End(wxID_OK); };
    list->menuWanted = [this](int row) {
        if (list->IsRowSelected(row))
            list->ClearSelection();
        OnSelectionChanged();
    };
    const auto refill = [this, &frame, search, left] {
        list->ClearSelection();
        list->ShowMovies(
            GetCompareCandidates(frame.GetSessionState()->playList, left, FromWx(search->GetValue())));
        OnSelectionChanged();
    };
    search->Bind(wxEVT_TEXT, [refill](wxCommandEvent&) { refill(); });
    refill();
    FitAndCentre();
}

void CompareExisting::OnSelectionChanged()
{
    if (list->GetSelectedRows().size() > 1)
        list->SelectRows({list->GetCurrentRow()});
    compare->Enable(GetChosenMovie() != MovieIndex_Invalid);
}

MovieIndex CompareExisting::GetChosenMovie() const
{
    const std::vector<MovieIndex> selected = list->GetRows().selected;
    return selected.empty() ? MovieIndex_Invalid : selected.front();
}
