/*
 * Lets the user switch the use of a proxy on or off and edit its address. The constructor shows a
 * copy of the stored preferences, UpdateControls ties both fields to the check box, and Save
 * writes the three values back to the shared preferences before it ends the dialog.
 */
#include "widgets/login/ProxyServerDetails.h"

#include "common/foundations/ReadProxy.h"
#include "common/preferences/Preferences.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <cstdlib>

ProxyServerDetails::ProxyServerDetails(wxWindow* parent)
    : QuorvaneDialog(parent, wxID_ANY, "Quorvane", Leave::ByButtons)
{
    const ApplicationPreferences preferences = Preferences::GetInstance().Copy();
    AddHeader("Configure Proxy Server.", 270);
    useProxy = new wxCheckBox(this, wxID_ANY, Translated("Try connect via proxy server."));
    useProxy->SetValue(preferences.UseProxy);
    useProxy->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent&) { UpdateControls(); });
    column->Add(useProxy, wxSizerFlags().Border());

    auto* row = new wxBoxSizer(wxHORIZONTAL);
    const auto makeField = [&](const char* label, const wxString& text, int width) {
        auto* field =
            new wxTextCtrl(this, wxID_ANY, text, wxDefaultPosition, wxSize(ScaledForText(width), -1));
        row->Add(new wxStaticText(this, wxID_STATIC, Translated(label)),
                 wxSizerFlags().Centre().Border(wxRIGHT));
        row->Add(field, wxSizerFlags().Centre().Border(wxRIGHT, 10));
        return field;
    };
    server = makeField("Server:", ToWx(preferences.LocalProxy), 260);
    port = makeField("Port:", ToWx(std::to_string(preferences.LocalProxyPort)), 80);
    column->Add(row, wxSizerFlags().Border());
    AddButton(wxID_OK, "&OK", [this] { Save(); })->SetDefault();
    AddButton(wxID_CANCEL, "&Cancel");
    // SetValue sends no wxEVT_CHECKBOX, so the fields get their first state here.
    UpdateControls();
    FitAndCentre();
}

void ProxyServerDetails::UpdateControls()
{
    server->Enable(useProxy->GetValue());
    port->Enable(useProxy->GetValue());
}

void ProxyServerDetails::Save()
{
    Preferences& preferences = Preferences::GetInstance();
    // strtol stops at the first character that can't belong to the number: "8080x" gives 8080, an
    // empty field 0. ReadProxy then has the last word on host and port.
    const int typedPort = static_cast<int>(std::strtol(FromWx(port->GetValue()).c_str(), nullptr, 10));
    const ProxySettings proxy = ReadProxy(GetTyped(*server), typedPort);
    // Written with the proxy switched off, too: a disabled field keeps its text, so the address is
    // still there when the proxy is switched on again.
    preferences->LocalProxy = proxy.host;
    preferences->LocalProxyPort = proxy.port;
    preferences->UseProxy = useProxy->GetValue();
    preferences.Save();
    End(wxID_OK);
}
