#include "widgets/shotgrid/ShotgunVersionPanel.h"

#include "common/shotgrid/ShotgunClient.h"
#include "common/shotgrid/ShotgunSite.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResizebleStaticBitmap.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/shotgrid/ShotgunPictures.h"
#include "widgets/trackers/NoteThreadGrid.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/stattext.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace
{

wxStaticText* MakeValue(wxWindow* parent, int ellipsis = wxST_ELLIPSIZE_END)
{
    return new wxStaticText(parent, wxID_STATIC, L" ", wxDefaultPosition, {ScaledForText(60), -1},
                            ellipsis | wxST_NO_AUTORESIZE);
}

} // namespace

ShotgunVersionPanel::ShotgunVersionPanel(wxWindow* parent, ShotgunClient& client, const ShotgunSite& site,
                                         std::function<void()> openEntity, std::function<void()> add)
    : wxPanel(parent, 10365), client(client), site(site)
{
    versionImage = new ResizebleStaticBitmap(this, wxID_STATIC, wxBitmap(), wxDefaultPosition, {192, 115});
    creatorImage = new ResizebleStaticBitmap(this, wxID_STATIC, wxBitmap(), wxDefaultPosition, {48, 48});
    nameText = MakeValue(this, wxST_ELLIPSIZE_MIDDLE); // it ends with the version's number
    nameText->SetFont(MakeFont(12, true, "Tahoma"));
    entityButton = new wxButton(this, 10389, Translated("Shot:"));
    entityButton->Bind(wxEVT_BUTTON, [openEntity](wxCommandEvent&) { openEntity(); });
    addButton = new wxButton(this, 10366, Translated("Add to Session"));
    addButton->Bind(wxEVT_BUTTON, [add](wxCommandEvent&) { add(); });
    noteGrid = new NoteThreadGrid(this, 10367, shotgunLook);

    auto* const facts = new wxFlexGridSizer(2, wxSize(8, 2));
    facts->AddGrowableCol(1);
    for (const auto& [value, label] :
         {std::pair(&dateText, "Created:"), std::pair(&creatorText, "By:"),
          std::pair(&descriptionText, "Description:"), std::pair(&statusText, "Status:")}) {
        auto* const caption = new wxStaticText(this, wxID_STATIC, Translated(label));
        SetTextColour(*caption, wxColour(128, 128, 128));
        facts->Add(caption);
        facts->Add(*value = MakeValue(this), wxSizerFlags().Expand());
    }
    auto* const buttons = new wxBoxSizer(wxHORIZONTAL);
    buttons->Add(entityButton);
    buttons->AddStretchSpacer();
    buttons->Add(addButton);
    auto* const creator = new wxBoxSizer(wxHORIZONTAL);
    creator->Add(creatorImage, wxSizerFlags().CentreVertical().Border(wxRIGHT, 8));
    creator->Add(facts, wxSizerFlags(1));
    auto* const details = new wxBoxSizer(wxVERTICAL);
    details->Add(nameText, wxSizerFlags().Expand());
    details->Add(creator, wxSizerFlags().Expand().Border(wxTOP | wxBOTTOM));
    details->Add(buttons, wxSizerFlags().Expand());
    auto* const head = new wxBoxSizer(wxHORIZONTAL);
    head->Add(versionImage, wxSizerFlags().CentreVertical().Border(wxRIGHT, 10));
    head->Add(details, wxSizerFlags(1));
    SetSizer(new wxBoxSizer(wxVERTICAL));
    GetSizer()->Add(head, wxSizerFlags().Expand().Border(wxBOTTOM));
    GetSizer()->Add(noteGrid, wxSizerFlags(1).Expand());
}

void ShotgunVersionPanel::ShowVersion(const ShotgunVersion& version)
{
    ThumbnailCache& cache = ThumbnailCache::GetInstance();
    cache.ShowIn(*versionImage, GetThumbnail(client, version.image), shotgunLook.missingPicture);
    cache.ShowIn(*creatorImage, GetThumbnail(client, version.creatorImage), shotgunLook.unknownUser);
    nameText->SetLabelText(ToWx(version.name));
    dateText->SetLabelText(ToWx(version.createdAt));
    creatorText->SetLabelText(ToWx(version.userName));
    std::string oneLine = version.description;
    std::ranges::replace(oneLine, '\n', ' ');
    descriptionText->SetLabelText(ToWx(oneLine));
    descriptionText->SetToolTip(ToWx(version.description));
    statusText->SetLabelText(ToWx(site.StatusNameFromCode(version.statusCode)));
    const ShotgunEntityRef& entity = version.linkedEntity;
    entityButton->SetLabelText(ToWx((entity.type == "Sequence" ? "Seq" : entity.type) + ":" + entity.name));
    entityButton->Show(entity.IsSet());

    std::vector<NoteThreadGrid::Row> rows;
    for (const ShotgunNote& note : version.notes)
        rows.push_back({GetThumbnail(client, note.creatorImage), note.creatorName, note.createdAt,
                        note.content, GetPictures(client, note.attachments)});
    noteGrid->SetNotes(std::move(rows));
    Layout();
}

void ShotgunVersionPanel::SetAddButton(const char* label, bool isEnabled)
{
    addButton->SetLabelText(Translated(label));
    addButton->Enable(isEnabled);
    Layout();
}
