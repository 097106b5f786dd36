#include "widgets/playlist/AddMovietoSequence.h"

#include "common/session/SessionState.h"
#include "widgets/controls/Texts.h"
#include "widgets/playlist/EditSequencePanel.h"
#include "widgets/playlist/Sequences.h"
#include "widgets/playlist/ThumbnailList.h"
#include "widgets/session/SessionFrame.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/srchctrl.h>

AddMovietoSequence::AddMovietoSequence(wxWindow* parent, SessionFrame& frame,
                                       const std::vector<MovieIndex>& films)
    : QuorvaneDialog(parent, 10000, "Add To Sequence", Leave::Freely, wxRESIZE_BORDER), frame(frame)
{
    auto* search = new wxSearchCtrl(this, 10001);
    search->SetDescriptiveText(Translated("Search"));
    list = new ThumbnailList(this, 10002, frame, {80, 48}, {380, 200});
    column->Add(search, wxSizerFlags().Expand().Border());
    column->Add(list, wxSizerFlags(1).Expand().Border());
    AddButton(wxID_CANCEL, "Cancel");
    wxButton* const apply = AddButton(wxID_OK, "Apply");

    list->selectionChanged = [this, apply] { apply->Enable(!list->GetSelectedRows().empty()); };
    const auto refill = [this, &frame, search, films] {
        list->ClearSelection();
        list->ShowMovies(
            GetSequenceCandidates(frame.GetSessionState()->playList, films, FromWx(search->GetValue())));
        list->selectionChanged();
    };
    search->Bind(wxEVT_TEXT, [refill](wxCommandEvent&) { refill(); });
    refill();
    FitAndCentre();
}

std::vector<MovieIndex> AddMovietoSequence::GetChosenFilms() const
{
    const OrderedMovieList& playList = frame.GetSessionState()->playList;
    std::vector<MovieIndex> films = list->GetRows().selected;
    if (std::erase_if(films, [&](MovieIndex film) { return playList.GetNameInSequences(film).empty(); }) > 0)
        TellThatMembersAreMissing(GetParent());
    return films;
}
