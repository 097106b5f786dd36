#include "widgets/shotgrid/ShotgunCreateVersion.h"

#include "common/session/SessionState.h"
#include "common/shotgrid/ShotgunPublisher.h"
#include "common/shotgrid/ShotgunSessionMedia.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResizebleStaticBitmap.h"
#include "widgets/controls/Texts.h"
#include "widgets/shotgrid/ShotgunPictures.h"

#include <wx/button.h>
#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <string>
#include <utility>

namespace
{

/// That of encrypted media is enciphered too, and stays on this computer.
std::string GetPlainThumbnail(const MovieListEntry& item)
{
    return item.IsEncryptedKind() ? "" : item.thumbnailPath;
}

} // namespace

ShotgunCreateVersion::ShotgunCreateVersion(wxWindow* parent, const SessionState& state,
                                           ShotgunSessionMedia& media)
    : QuorvaneDialog(parent, 10356, "ShotGrid Create Version", Leave::Freely), state(state), media(media)
{
    thumbnail = new ResizebleStaticBitmap(this, wxID_STATIC, wxBitmap(), wxDefaultPosition, {300, 168});
    auto* const rows = new wxFlexGridSizer(2, wxSize(10, 5));
    rows->AddGrowableCol(1);
    const auto addRow = [&](const char* label, wxWindow* control) {
        control->SetMinSize({ScaledForText(220), -1});
        rows->Add(new wxStaticText(this, wxID_STATIC, Translated(label)), wxSizerFlags().CentreVertical());
        rows->Add(control, wxSizerFlags().Expand());
    };
    addRow("Project", projectChoice = new wxChoice(this, 10357));
    addRow("Name", nameText = new wxTextCtrl(this, 10358));
    addRow("Description", descriptionText = new wxTextCtrl(this, 10359));
    nameText->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { EnableCreate(); });
    column->Add(thumbnail, wxSizerFlags().Centre().Border());
    column->Add(rows, wxSizerFlags().Expand().Border());
    AddButton(10360, "Cancel", [this] { Close(); });
    createButton = AddButton(10361, "Create", [this] { OnCreate(); });
    FitAndCentre();
}

void ShotgunCreateVersion::ShowInstance(const MovieListEntry& item, std::vector<ShotgunProject> offered)
{
    shownItem = item;
    projects = std::move(offered);
    ThumbnailCache::GetInstance().ShowIn(*thumbnail, {GetPlainThumbnail(item)}, shotgunLook.missingPicture);
    projectChoice->Clear();
    for (const ShotgunProject& project : projects)
        projectChoice->Append(ToWx(project.name));
    if (!projects.empty())
        projectChoice->SetSelection(0);
    nameText->ChangeValue(ToWx(item.fileName));
    EnableCreate();
    if (item.IsOnShotGrid())
        createButton->Disable(); // until the user gives it another name
    Show();
    Raise();
}

void ShotgunCreateVersion::OnLoggedOut()
{
    network.CancelAll();
    awaitedMovies.clear();
    Hide();
}

void ShotgunCreateVersion::EnableCreate()
{
    createButton->Enable(!nameText->IsEmpty() && projectChoice->GetSelection() != wxNOT_FOUND &&
                         !awaitedMovies.contains(shownItem.movieIndex));
}

/// In another session its number may belong to another item.
bool ShotgunCreateVersion::IsInSession(const MovieListEntry& item) const
{
    const LockedEntry now = state.playList.GetLockedEntry(item.movieIndex);
    return now && now->hash == item.hash;
}

void ShotgunCreateVersion::OnCreate()
{
    const int projectId = projects.at(projectChoice->GetSelection()).id;
    if (!IsInSession(shownItem))
        return OnVersionCreated(shownItem, projectId, -1);
    awaitedMovies.insert(shownItem.movieIndex);
    EnableCreate();
    // The session replaces an item's thumbnail when the item is left.
    const std::string picture = GetPlainThumbnail(state.playList.GetEntry(shownItem.movieIndex));
    CreateVersion(network,
                  {projectId, FromWx(nameText->GetValue()), FromWx(descriptionText->GetValue()),
                   shownItem.fullPathFileName, picture},
                  [this, item = shownItem, projectId](std::optional<int> id) {
                      OnVersionCreated(item, projectId, id);
                  });
}

void ShotgunCreateVersion::OnVersionCreated(const MovieListEntry& item, int projectId,
                                            std::optional<int> versionId)
{
    awaitedMovies.erase(item.movieIndex);
    const int id = versionId.value_or(-1);
    const bool isLinked = id != -1 && IsInSession(item) && media.LinkMovie(item.movieIndex, projectId, id);
    if (item.movieIndex == shownItem.movieIndex) {
        EnableCreate();
        if (id != -1)
            Hide();
    }
    const char* const message =
        isLinked    ? "A new version has been created in ShotGrid."
        : versionId ? "Error creating version in ShotGrid"
                    : "ShotGrid did not confirm the new version. Look there before you create it again.";
    QuorvaneMessageBox(message, "ShotGrid Create Version", IsShown() ? this : nullptr);
}
