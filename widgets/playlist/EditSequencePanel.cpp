#include "widgets/playlist/EditSequencePanel.h"

#include "common/media/MediaFiles.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/playlist/AddMovietoSequence.h"
#include "widgets/playlist/Sequences.h"
#include "widgets/playlist/ThumbnailList.h"
#include "widgets/session/SessionFrame.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <utility>

void TellThatMembersAreMissing(wxWindow* parent)
{
    QuorvaneMessageBox("It was not possible to locate all the required files to create the sequence.",
                       "Unable to create sequence", parent);
}

EditSequencePanel::EditSequencePanel(wxWindow* parent, SessionFrame& frame)
    : QuorvaneDialog(parent, 10529, "Edit Sequence", Leave::Freely, wxRESIZE_BORDER), frame(frame)
{
    auto* top = new wxBoxSizer(wxHORIZONTAL);
    top->Add(new wxStaticText(this, wxID_STATIC, Translated("Name")), wxSizerFlags().CentreVertical());
    name = new wxTextCtrl(this, 10530);
    top->Add(name, wxSizerFlags(1).Border(wxLEFT));

    list = new ThumbnailList(this, 10532, frame, {80, 48}, {380, 200});
    list->selectionChanged = [this] { remove->Enable(!list->GetSelectedRows().empty()); };
    list->deletePressed = [this] { OnRemove(); };
    list->mayDrag = [] { return true; };
    list->reordered = [this](const auto& order) { OnReordered(order); };

    column->Add(top, wxSizerFlags().Expand().Border());
    column->Add(list, wxSizerFlags(1).Expand().Border());
    column->Add(MakeButtons(), wxSizerFlags().Expand().Border());
    FitAndCentre();
    frame.Attach(*this);
}

wxSizer* EditSequencePanel::MakeButtons()
{
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    const auto add = [&](int id, const char* label, int width, void (EditSequencePanel::*run)()) {
        auto* button = new wxButton(this, id, Translated(label), wxDefaultPosition, wxSize(width, -1));
        button->Bind(wxEVT_BUTTON, [this, run](wxCommandEvent&) { (this->*run)(); });
        row->Add(button);
        return button;
    };
    add(10000, "+", ScaledForText(44), &EditSequencePanel::OnAdd);
    row->AddSpacer(5);
    remove = add(10001, "-", ScaledForText(44), &EditSequencePanel::OnRemove);
    row->AddStretchSpacer();
    apply = add(10531, "Apply", -1, &EditSequencePanel::OnApply);
    return row;
}

static wxString GetSequenceName(const std::string& fileName)
{
    return ToWx(fileName.substr(0, fileName.find(".ref")));
}

void EditSequencePanel::Load(MovieIndex movie)
{
    const OrderedMovieList& playList = frame.GetSessionState()->playList;
    sequence = movie;
    serial = playList.GetLockedEntry(movie)->registrationSerial;
    loadedFileName = playList.GetLockedEntry(movie)->fileName;
    films = loadedFilms = GetSequenceFilms(playList, loadedFileName);
    name->ChangeValue(GetSequenceName(loadedFileName));
    apply->Enable(MayChangePlaylist(*frame.GetSessionState()));
    RefreshList();
}

// -- Following the session ----------------------------------------------------------------------------------

void EditSequencePanel::OnSessionChange(SessionChange change)
{
    if (!IsShown() || (change != SessionChange::Everything && change != SessionChange::Playlist))
        return;
    apply->Enable(MayChangePlaylist(*frame.GetSessionState()));
    list->RequestRefresh();
    if (!IsSequenceThere()) // the message must not hold up the session's own work
        CallAfter(&EditSequencePanel::CheckSequenceStillExists);
    TakeOverChanges();
}

/// Changes `list` as `before` became `after`: what was removed goes, and what was added comes at the end.
static void ApplyDifference(const std::vector<MovieIndex>& before, const std::vector<MovieIndex>& after,
                            std::vector<MovieIndex>& list)
{
    const auto has = [](const std::vector<MovieIndex>& films, MovieIndex film) {
        return std::ranges::count(films, film) > 0;
    };
    std::erase_if(list, [&](MovieIndex each) { return has(before, each) && !has(after, each); });
    for (const MovieIndex each : after)
        if (!has(before, each) && !has(list, each))
            list.push_back(each);
}

/// What two people have made of `before`. The user's order counts when they have put the films into one.
static std::vector<MovieIndex> MergeFilms(const std::vector<MovieIndex>& before,
                                          const std::vector<MovieIndex>& own,
                                          const std::vector<MovieIndex>& others)
{
    std::vector<MovieIndex> inOldOrder = before;
    ApplyDifference(before, own, inOldOrder);
    const bool isReordered = own != inOldOrder;
    std::vector<MovieIndex> merged = isReordered ? own : others;
    ApplyDifference(before, isReordered ? others : own, merged);
    return merged;
}

/// Somebody else may have edited the sequence: "Apply" must not undo that. What has been edited here stays.
void EditSequencePanel::TakeOverChanges()
{
    const OrderedMovieList& playList = frame.GetSessionState()->playList;
    const std::string fileName = playList.GetLockedEntry(sequence)->fileName;
    if (!IsSequenceThere() || fileName == loadedFileName)
        return;
    const std::string before = std::exchange(loadedFileName, fileName);
    const wxString nameBefore = GetSequenceName(before), newName = GetSequenceName(fileName);
    if (name->GetValue() == nameBefore && newName != nameBefore) // else the user may be typing there
        name->ChangeValue(newName);
    const std::vector<MovieIndex> filmsBefore =
        std::exchange(loadedFilms, GetSequenceFilms(playList, fileName));
    films = MergeFilms(filmsBefore, films, loadedFilms);
    RefreshList();
}

bool EditSequencePanel::IsSequenceThere() const
{
    return frame.GetSessionState()->playList.GetLockedEntry(sequence)->registrationSerial == serial;
}

void EditSequencePanel::CheckSequenceStillExists()
{
    if (!IsShown() || IsSequenceThere() || std::exchange(isClosing, true))
        return;
    QuorvaneMessageBox("This sequence file is no longer in the playlist.", "Sequence file deleted.",
                       picker ? picker : this);
    if (picker)
        picker->EndModal(wxID_CANCEL);
    Hide();
    isClosing = false;
}

// -- Editing ------------------------------------------------------------------------------------------------

void EditSequencePanel::RefreshList()
{
    list->ClearSelection();
    list->ShowMovies(films);
    remove->Disable();
}

void EditSequencePanel::OnAdd()
{
    frame.GetSessionController()->GetLocator().LocateMovies(
        GetListedMedia(frame.GetSessionState()->playList));
    AddMovietoSequence dialog(this, frame, films);
    picker = &dialog;
    const bool isConfirmed = dialog.ShowModal() == wxID_OK;
    picker = nullptr;
    if (isConfirmed)
        for (const MovieIndex film : dialog.GetChosenFilms())
            if (std::ranges::count(films, film) == 0) // somebody else may have added it meanwhile
                films.push_back(film);
    RefreshList();
}

void EditSequencePanel::OnRemove()
{
    const std::vector<MovieIndex> before = films;
    for (const int row : list->GetSelectedRows())
        std::erase(films, before[row]);
    RefreshList();
}

void EditSequencePanel::OnReordered(const std::vector<MovieIndex>& order)
{
    std::ranges::stable_sort(films, {},
                             [&](MovieIndex film) { return std::ranges::find(order, film) - order.begin(); });
    RefreshList();
}

// -- Applying -----------------------------------------------------------------------------------------------

void EditSequencePanel::OnApply()
{
    TakeOverChanges(); // the window hears of them up to a second later
    if (IsSequenceThere() && films.empty()) {
        RemoveSequence();
        return;
    }
    if (IsSequenceThere() && RemoveMissingMembers()) {
        TellThatMembersAreMissing(this);
        return;
    }
    Hide();
    const OrderedMovieList& playList = frame.GetSessionState()->playList;
    std::vector<std::string> members = GetSequenceMembers(loadedFileName);
    if (films != loadedFilms) { // else the play range stays, too
        members.clear();
        for (const MovieIndex film : films)
            members.push_back(playList.GetNameInSequences(film));
    }
    const std::string fileName = MakeSequenceFileName(FromWx(name->GetValue()), members);
    if (!IsSequenceThere() || fileName == loadedFileName)
        return;
    frame.GetSessionController()->GetOperations().SetSequenceName(sequence, fileName);
}

void EditSequencePanel::RemoveSequence()
{
    if (QuorvaneQuestionBox("If you continue this sequence will be removed from the playlist.",
                            "This sequence no longer contains any files.", this, "OK", "Cancel")
            .answer != QuorvaneQuestionBox::First)
        return;
    TakeOverChanges();
    if (!films.empty()) // somebody has just added them, and the user can see that now
        return;
    Hide();
    if (!IsSequenceThere() || !MayChangePlaylist(*frame.GetSessionState()))
        return;
    frame.GetSessionController()->GetOperations().RemoveMovie(sequence);
    frame.UpdateUserInterface();
}

/// True when some members have left the session.
bool EditSequencePanel::RemoveMissingMembers()
{
    const OrderedMovieList& playList = frame.GetSessionState()->playList;
    if (std::erase_if(films, [&](MovieIndex film) { return !playList.IsMovieIndexValid(film); }) == 0)
        return false;
    RefreshList();
    return true;
}
