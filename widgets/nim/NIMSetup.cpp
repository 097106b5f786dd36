#include "widgets/nim/NIMSetup.h"

#include "common/nim/NimSettings.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/nim/NimPictures.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

NIMSetup::NIMSetup(wxWindow* parent, const NimSettings& known)
    : QuorvaneDialog(parent, 10468, "NIM Setup", Leave::ByCloseBox)
{
    column->Add(MakeNimBanner(this), wxSizerFlags().Border());
    AddText("Enter the hostname or IP address of your NIM server, and your username.", 400);
    auto* grid = new wxFlexGridSizer(2, 5, 8);
    grid->AddGrowableCol(1);
    const auto addField = [&](const char* label, const std::string& text) {
        grid->Add(new wxStaticText(this, wxID_STATIC, Translated(label)),
                  wxSizerFlags().Right().CentreVertical());
        auto* field =
            new wxTextCtrl(this, wxID_ANY, ToWx(text), wxDefaultPosition, wxSize(ScaledForText(280), -1));
        field->SetName(Translated(label));
        grid->Add(field, wxSizerFlags().Expand());
        return field;
    };
    host = addField("Hostname:", known.url);
    userName = addField("Username:", known.user);
    column->Add(grid, wxSizerFlags().Expand().Border());
    if (!known.url.empty() || !known.user.empty())
        SetTextColour(*AddText("Invalid host or username"), wxColour(255, 0, 0));
    AddButton(wxID_CANCEL, "Cancel");
    AddButton(wxID_OK, "OK")->SetDefault();
    host->SetFocus();
    FitAndCentre();
}

std::string NIMSetup::GetServerUrl() const
{
    return MakeNimServerUrl(FromWx(host->GetValue()));
}

std::string NIMSetup::GetUserName() const
{
    return GetTyped(*userName);
}
