#include "widgets/boxes/QuorvaneConnectionFailed.h"

#include "common/preferences/Preferences.h"
#include "common/preferences/WebPages.h"
#include "widgets/controls/ClickableStaticText.h"
#include "widgets/controls/Texts.h"

#include <wx/sizer.h>
#include <wx/stattext.h>

QuorvaneConnectionFailed::QuorvaneConnectionFailed(wxWindow* parent, const std::string& detail)
    : QuorvaneDialog(parent, 10046, "Connection Failure", Leave::ByButtons)
{
    AddLogo();
    AddHeader("Connection Failure.", 240);
    AddText("There has been an error connecting to the Quorvane server.\n\nPlease try again later.", 270);
    if (!detail.empty())
        AddText(detail, 340);

    auto* support = new ClickableStaticText(this, 10126, Translated("Quorvane support."));
    support->SetForegroundColour(*wxBLUE);
    support->Bind(wxEVT_BUTTON, [](wxCommandEvent&) {
        const std::string address = Preferences::GetInstance()->ServiceSupportAddress;
        OpenUrlInBrowser("mailto:" + address);
    });
    auto* contact = new wxBoxSizer(wxHORIZONTAL);
    contact->Add(new wxStaticText(this, wxID_STATIC, Translated("If problems persist please contact")),
                 wxSizerFlags().Centre().Border(wxRIGHT));
    contact->Add(support, wxSizerFlags().Centre());
    column->Add(contact, wxSizerFlags().Border());
    AddGap(15);

    AddButton(10124, "Network Setup...", [this] {
        if (OpenConnectionPreferences)
            OpenConnectionPreferences(this);
    });
    AddButtonGap(55);
    SetDefaultButton(AddButton(wxID_OK, "&OK"));
    Fit();
}
