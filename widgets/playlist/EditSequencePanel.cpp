#include "widgets/playlist/EditSequencePanel.h"

#include "common/operations/MediaFiles.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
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
    OrderedMovieList& playList = frame.GetSessionState()->playList;
    playList.UpdateAllSequenceCrcs();
    sequence = movie;
    serial = playList.GetLockedEntry(movie)->registrationSerial;
    loadedFileName = playList.GetLockedEntry(movie)->fileName;
    members = GetSequenceMembers(loadedFileName);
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
static void ApplyDifference(const std::vector<std::string>& before, const std::vector<std::string>& after,
                            std::vector<std::string>& list)
{
    const auto has = [](const std::vector<std::string>& members, const std::string& member) {
        return std::ranges::count(members, member) > 0;
    };
    std::erase_if(list, [&](const auto& each) { return has(before, each) && !has(after, each); });
    for (const std::string& each : after)
        if (!has(before, each) && !has(list, each))
            list.push_back(each);
}

/// What two people have made of `before`. The user's order counts when they have put the members into one.
static std::vector<std::string> MergeMembers(const std::vector<std::string>& before,
                                             const std::vector<std::string>& own,
                                             const std::vector<std::string>& others)
{
    std::vector<std::string> inOldOrder = before;
    ApplyDifference(before, own, inOldOrder);
    const bool isReordered = own != inOldOrder;
    std::vector<std::string> merged = isReordered ? own : others;
    ApplyDifference(before, isReordered ? others : own, merged);
    return merged;
}

/// Somebody else may have edited the sequence: "Apply" must not undo that. What has been edited here stays.
void EditSequencePanel::TakeOverChanges()
{
    OrderedMovieList& playList = frame.GetSessionState()->playList;
    const std::string fileName = playList.GetLockedEntry(sequence)->fileName;
    if (!IsSequenceThere() || fileName == loadedFileName)
        return;
    const std::string before = std::exchange(loadedFileName, fileName);
    const wxString nameBefore = GetSequenceName(before), newName = GetSequenceName(fileName);
    if (name->GetValue() == nameBefore && newName != nameBefore) // else the user may be typing there
        name->ChangeValue(newName);
    playList.UpdateAllSequenceCrcs();
    members = MergeMembers(GetSequenceMembers(before), members, GetSequenceMembers(fileName));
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
    std::vector<MovieIndex> movies;
    for (const std::string& member : members)
        movies.push_back(frame.GetSessionState()->playList.FindEntryBySequenceCrc(member)->movieIndex);
    list->ClearSelection();
    list->ShowMovies(std::move(movies));
    remove->Disable();
}

void EditSequencePanel::OnAdd()
{
    OrderedMovieList& playList = frame.GetSessionState()->playList;
    frame.GetSessionController()->GetLocator().LocateMovies(GetListedMedia(playList));
    playList.UpdateAllSequenceCrcs();
    AddMovietoSequence dialog(this, frame, members);
    picker = &dialog;
    const bool isConfirmed = dialog.ShowModal() == wxID_OK;
    picker = nullptr;
    if (isConfirmed)
        for (const std::string& member : dialog.GetChosenMembers())
            if (std::ranges::count(members, member) == 0) // somebody else may have added it meanwhile
                members.push_back(member);
    RefreshList();
}

void EditSequencePanel::OnRemove()
{
    const std::vector<std::string> before = members;
    for (const int row : list->GetSelectedRows())
        std::erase(members, before[row]);
    RefreshList();
}

void EditSequencePanel::OnReordered(const std::vector<MovieIndex>& order)
{
    const OrderedMovieList& playList = frame.GetSessionState()->playList;
    std::ranges::stable_sort(members, {}, [&](const std::string& member) {
        return std::ranges::find(order, playList.FindEntryBySequenceCrc(member)->movieIndex) - order.begin();
    });
    RefreshList();
}

// -- Applying -----------------------------------------------------------------------------------------------

void EditSequencePanel::OnApply()
{
    TakeOverChanges(); // the window hears of them up to a second later
    if (IsSequenceThere() && members.empty()) {
        RemoveSequence();
        return;
    }
    if (IsSequenceThere() && RemoveMissingMembers()) {
        TellThatMembersAreMissing(this);
        return;
    }
    Hide();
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
    if (!members.empty()) // somebody has just added them, and the user can see that now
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
    if (std::erase_if(members, [&](const auto& each) { return !playList.FindEntryBySequenceCrc(each); }) == 0)
        return false;
    RefreshList();
    return true;
}
