#include "widgets/boxes/AccountExpired.h"

#include "common/preferences/WebPages.h"
#include "widgets/controls/ClickableStaticText.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/sizer.h>

AccountExpired::AccountExpired(wxWindow* parent)
    : QuorvaneDialog(parent, 10107, "Account Expired", Leave::ByButtons)
{
    AddLogo();
    AddHeader("Your Quorvane account has expired", 240);
    AddText("Your Quorvane account has expired, if you would like to continue to use Quorvane please visit:",
            225);
    const std::string page = GetExpiredAccountPage();
    const bool hasAddress = !page.starts_with('/');
    auto* link = new ClickableStaticText(this, 10001, hasAddress ? ToWx(page) : Translated("the guide"));
    link->SetFont(MakeFont(7, false, "Tahoma"));
    link->SetForegroundColour(*wxBLUE);
    link->Bind(wxEVT_BUTTON, [page](wxCommandEvent&) { OpenServicePage(page); });
    column->Add(link, wxSizerFlags().Centre().Border());
    AddGap(10);
    SetDefaultButton(AddButton(10000, "OK"));
    FitAndCentre();
}
