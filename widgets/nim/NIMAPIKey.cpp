#include "widgets/nim/NIMAPIKey.h"

#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

NIMAPIKey::NIMAPIKey(wxWindow* parent, const std::string& refusedKey)
    : QuorvaneDialog(parent, 10467, "NIM API Key", Leave::ByCloseBox)
{
    AddText("A valid API key is required to connect to your instance of NIM, if you do not know your API key "
            "please contact the administrator of your NIM server.",
            400);
    key = new wxTextCtrl(this, 10469, ToWx(refusedKey), wxDefaultPosition, wxDefaultSize, wxTE_PASSWORD);
    column->Add(key, wxSizerFlags().Expand().Border());
    if (!refusedKey.empty())
        SetTextColour(*AddText("Invalid or expired API Key"), wxColour(255, 0, 0));
    AddButton(wxID_CANCEL, "Cancel");
    AddButton(wxID_OK, "OK")->SetDefault();
    key->SetFocus();
    FitAndCentre();
}

std::string NIMAPIKey::GetKey() const
{
    return GetTyped(*key);
}
