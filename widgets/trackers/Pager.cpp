#include "widgets/trackers/Pager.h"

#include "common/foundations/Text.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"

#include <wx/bmpbuttn.h>
#include <wx/sizer.h>
#include <wx/stattext.h>

#include <string>

Pager::Pager(wxWindow* parent, std::function<void(int step)> turn) : wxPanel(parent)
{
    const auto makeArrow = [&](int id, const std::string& image, int step) {
        auto* const arrow = new wxBitmapButton(this, id, ResourceBase::BitmapFromResource(image + ".png"));
        arrow->SetBitmapDisabled(ResourceBase::BitmapFromResource(image + "_disable.png"));
        arrow->Bind(wxEVT_BUTTON, [turn, step](wxCommandEvent&) { turn(step); });
        return arrow;
    };
    previousPageButton = makeArrow(10002, "../Images/sgr_decpage_dark", -1);
    pageText = new wxStaticText(this, 10521, L"Page 9999", wxDefaultPosition, wxDefaultSize,
                                wxALIGN_CENTRE_HORIZONTAL | wxST_NO_AUTORESIZE);
    pageText->SetMinSize(pageText->GetBestSize());
    nextPageButton = makeArrow(10003, "../Images/sgr_incpage_dark", 1);

    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    for (wxWindow* const part : GetChildren())
        row->Add(part, wxSizerFlags().CentreVertical());
    SetSizer(row);
}

void Pager::SetPage(int number, bool hasNext)
{
    pageText->SetLabelText(ToWx(FormatText("Page %d", number)));
    previousPageButton->Enable(number > 1);
    nextPageButton->Enable(hasNext);
}

void Pager::SetPageOf(int number, int count)
{
    SetPage(number, number < count);
    const wxString text = ToWx(FormatText("Page %d/%d", number, count));
    pageText->SetLabelText(text);
    pageText->SetMinSize(pageText->GetTextExtent(text + L"   "));
    InvalidateBestSize();
}
