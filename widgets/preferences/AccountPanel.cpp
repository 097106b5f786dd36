/*
 * Builds the form for one transfer account and keeps an AccountForm in step with its controls.
 * Each input control gets a filler, which copies a form field into the control, and an event
 * handler, which copies the control back into the form. Each row is noted in shownFor with the set
 * of account types it serves. SetForm ties these together: it takes a form, runs the fillers,
 * shows the rows of the form's type and enables the controls that depend on others. The owner
 * hears of user changes through edited and typeChanged.
 */
#include "widgets/preferences/AccountPanel.h"

#include "widgets/controls/Fonts.h"
#include "widgets/controls/PlainControls.h"
#include "widgets/controls/SmallPrint.h"
#include "widgets/controls/Texts.h"

#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/combobox.h>
#include <wx/sizer.h>
#include <wx/statline.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>
#include <wx/valtext.h>

namespace
{

using Form = AccountForm;

// Gives each account type a bit of its own, so that one number can name several types: a type with
// the value 2 gives 1 << 2 = 4. The values must stay below the number of bits in unsigned.
constexpr unsigned Bit(AccountType type)
{
    return 1u << static_cast<int>(type);
}
constexpr unsigned ftp = Bit(AccountType::Ftp), sftp = Bit(AccountType::Sftp), http = Bit(AccountType::Http),
                   s3 = Bit(AccountType::S3), aspera = Bit(AccountType::Aspera),
                   faspex = Bit(AccountType::Faspex);
constexpr unsigned all = ~0u;

} // namespace

AccountPanel::AccountPanel(wxWindow* parent) : wxPanel(parent), grid(new wxFlexGridSizer(2, 3, 8))
{
    SetSizer(grid);
    // The entries must stand in the order of AccountType's values, since the selection is cast
    // straight to the type and the type straight back to a selection.
    wxChoice* const type = MakeChoice(this, "Type", {"FTP", "SFTP", "Aspera", "Faspex", "S3", "HTTP"});
    fillers.push_back([this, type] { type->SetSelection(static_cast<int>(form.type)); });
    type->Bind(wxEVT_CHOICE, [this, type](wxCommandEvent&) {
        form.SetType(static_cast<AccountType>(type->GetSelection()));
        // SetType may change more than the type, so the whole form is shown again, now with the
        // rows of the new type. The callbacks come afterwards, when the panel already shows the
        // new state.
        SetForm(form);
        edited();
        typeChanged();
    });
    AddRow(all, "Type", {type});
    AddText(all, "Account Name:", &Form::name);
    AddRow(aspera, "",
           {MakeSmallPrint(this,
                           "Note: This server must be an Aspera connect or Enterprise\nserver. For further "
                           "information please contact Quorvane\nsupport.",
                           400)});
    AddRow(faspex, "",
           {MakeSmallPrint(this,
                           "Note: This server must be an Aspera Faspex server.\nFor further information "
                           "please contact Quorvane support.",
                           400)});
    AddServerFields();
    AddFtpOptions();
    AddAsperaFields();
    // Must come after the Add calls: it runs the fillers and rows they gathered, and it uses
    // sslMode, extendedPassive and verifyCertificate, which have no value until AddFtpOptions has
    // made them.
    SetForm(form);
}

// Rows of different types may have the same label and still edit separate fields: the password is
// faspexPassword for Faspex, but password for the types with a server.
void AccountPanel::AddServerFields()
{
    AddText(faspex, "Hostname", &Form::faspexHost);
    AddText(faspex, "Username", &Form::faspexUserName);
    AddText(faspex, "Password", &Form::faspexPassword, wxTE_PASSWORD);
    AddRow(faspex, "", {MakeTick("Encrypt before transfer", &Form::faspexEncrypt)});
    AddRow(faspex, "", {MakeTick("Auto delete remote copy", &Form::faspexAutoDelete)});
    AddRow(faspex, "", {MakeTick("Output logs to desktop", &Form::faspexLog)});

    AddText(s3, "Bucket:", &Form::bucket);
    AddText(s3, "Region:", &Form::region);
    AddText(s3, "Key ID:", &Form::keyId);
    AddText(s3, ScaledForText(100) > 100 ? "Access Key:" : "Secret Access Key:", &Form::secret,
            wxTE_PASSWORD);
    AddText(s3, "Path:", &Form::s3Path);

    constexpr unsigned withServer = ftp | sftp | http | aspera;
    AddText(withServer, "Server:", &Form::server);
    AddText(withServer, "User Name:", &Form::userName);
    AddText(withServer, "Password", &Form::password, wxTE_PASSWORD);
    AddText(withServer, "Path:", &Form::path);
    // AddText would not do here, as the field is narrower than its 270 and the control is needed
    // for the validator. That limits typing to digits, but the form still holds the port as text.
    wxWindow* const port = MakeText("Port:", &Form::port, 100);
    port->SetValidator(wxTextValidator(wxFILTER_DIGITS));
    AddRow(ftp | sftp | http, "Port:", {port}); // Aspera has one for SSH
}

void AccountPanel::AddFtpOptions()
{
    wxCheckBox* const passive = MakeTick("Use PASV", &Form::passive);
    extendedPassive = MakeTick("Use EPSV", &Form::extendedPassive);
    AddRow(ftp, "", {passive, extendedPassive});
    // An HTTP account keeps none of these three, so they are not offered for it.
    AddRow(ftp | sftp | s3, "", {MakeTick("Output logs to desktop", &Form::writeLog)});
    AddRow(ftp | sftp | s3, "", {MakeTick("Auto delete on shutdown", &Form::autoDelete)});
    AddRow(ftp | sftp | s3, "", {MakeTick("Encrypt during transfer", &Form::encrypt)});

    wxCheckBox* const useSsl = MakeTick("Use SSL", &Form::useSsl);
    // wxWidgets calls the handler bound last first, and since this one does not skip the event,
    // the one from MakeTick does not run. So it has to store the tick and report the edit itself.
    useSsl->Bind(wxEVT_CHECKBOX, [this, useSsl](wxCommandEvent&) {
        form.useSsl = useSsl->GetValue();
        form.SetDefaultPort();
        SetForm(form);
        edited();
    });
    sslMode = MakeChoice(this, "SSL mode", {"Explicit", "Implicit"});
    // False and true serve as the places 0, Explicit, and 1, Implicit. The handler below turns the
    // place back by comparing it with 1.
    fillers.push_back([this] { sslMode->SetSelection(form.implicitSsl); });
    sslMode->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) {
        form.SetImplicitSsl(sslMode->GetSelection() == 1);
        SetForm(form);
        edited();
    });
    AddRow(ftp | http, "", {useSsl, sslMode});
    verifyCertificate = MakeTick("Verify Host certificate", &Form::verifyCertificate);
    AddRow(ftp | sftp | http, "", {verifyCertificate});
}

void AccountPanel::AddAsperaFields()
{
    const auto label = [this](const char* text) {
        return new wxStaticText(this, wxID_ANY, Translated(text));
    };
    AddRow(aspera, "Rate Control",
           {new wxStaticLine(this, wxID_ANY, wxDefaultPosition, wxSize(ScaledForText(270), -1))});
    AddRow(aspera, "Target:",
           {MakeText("Target:", &Form::targetRate, 100), label("Minimum:"),
            MakeText("Minimum:", &Form::minimumRate, 100)});
    AddRow(aspera, "Policy:",
           {MakeCombo("Policy:", &Form::policy, {"Fixed", "High", "Fair", "Low"}), label("Encryption:"),
            MakeCombo("Encryption:", &Form::encryption, {"None", "AES 128"})});
    AddRow(aspera, "SSH Port:",
           {MakeText("SSH Port:", &Form::sshPort, 100), MakeTick("Resume transfers", &Form::resume)});
    AddRow(aspera, "",
           {MakeTick("Autodetect bandwidth", &Form::autodetectBandwidth),
            MakeTick("Auto delete remote copy", &Form::asperaAutoDelete)});
    AddRow(aspera, "",
           {MakeTick("Encrypt before transfer", &Form::asperaEncrypt),
            MakeTick("Output logs to desktop", &Form::asperaLog)});
}

// -- Controls that belong to a field of the form

void AccountPanel::AddRow(Types types, const char* label, const std::vector<wxWindow*>& controls)
{
    // Taken before the label is added, the count is the place the label will get; the controls
    // follow one place later. With two items to a row, labels stand at 0, 2, 4 and so on. Adding
    // single items to the grid or removing some would make the noted places wrong.
    shownFor.emplace_back(grid->GetItemCount(), types);
    grid->Add(new wxStaticText(this, wxID_ANY, Translated(label)), wxSizerFlags().Right().CentreVertical());
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    for (wxWindow* control : controls)
        row->Add(control, wxSizerFlags().CentreVertical().Border(wxRIGHT, 8));
    grid->Add(row, wxSizerFlags().CentreVertical());
}

void AccountPanel::AddText(Types types, const char* label, std::string Form::*field, long style)
{
    AddRow(types, label, {MakeText(label, field, 270, style)});
}

// Ties a text field or combo box to one string of the form, both ways. The lambdas keep a
// reference to the string, so it must stay at its address as long as they may run. SetForm assigns
// to the existing form, which leaves its strings where they are.
template <class Control> static Control* BindText(Control* control, const char* name, std::string& text,
                                                  std::vector<std::function<void()>>& fillers,
                                                  std::function<void()> edited)
{
    control->SetName(Translated(name));
    // ChangeValue sends no text event, as SetValue would. Otherwise filling the controls would
    // count as an edit by the user.
    fillers.push_back([control, &text] { control->ChangeValue(ToWx(text)); });
    control->Bind(wxEVT_TEXT, [control, &text, edited](wxCommandEvent&) {
        text = FromWx(control->GetValue());
        edited();
    });
    return control;
}

wxWindow* AccountPanel::MakeText(const char* name, std::string Form::*field, int width, long style)
{
    return BindText(new wxTextCtrl(this, wxID_ANY, wxString(), wxDefaultPosition,
                                   wxSize(ScaledForText(width), -1), style),
                    name, form.*field, fillers, [this] { OnEdited(); });
}

wxWindow* AccountPanel::MakeCombo(const char* name, std::string Form::*field,
                                  const std::vector<const char*>& entries)
{
    auto* combo =
        new wxComboBox(this, wxID_ANY, wxString(), wxDefaultPosition, wxSize(ScaledForText(125), -1));
    // Not translated, because the text in the box is itself what the form stores. The box is not
    // read-only, so the form may also receive a text that is not among the entries.
    for (const char* entry : entries)
        combo->Append(ToWx(entry));
    return BindText(combo, name, form.*field, fillers, [this] { OnEdited(); });
}

wxCheckBox* AccountPanel::MakeTick(const char* label, bool Form::*field)
{
    auto* box = new wxCheckBox(this, wxID_ANY, Translated(label));
    fillers.push_back([this, box, field] { box->SetValue(form.*field); });
    box->Bind(wxEVT_CHECKBOX, [this, box, field](wxCommandEvent&) {
        form.*field = box->GetValue();
        OnEdited();
    });
    return box;
}

// -- What is shown

void AccountPanel::SetForm(const AccountForm& changed)
{
    // The handlers in this class pass the panel's own form, so this may assign the form to itself.
    form = changed;
    for (const std::function<void()>& fill : fillers)
        fill();
    for (const auto& [place, types] : shownFor) {
        // The label and the sizer with the controls are separate items, so both are switched. A
        // row with both hidden takes no space in the grid.
        grid->Show(place, types & Bit(form.type));
        grid->Show(place + 1, types & Bit(form.type));
    }
    // Must follow the loop, because showing a row's sizer shows all the controls in it. HTTP
    // shares this row for Use SSL but offers no mode, so the choice is hidden again there.
    sslMode->Show(form.type == AccountType::Ftp);
    UpdateControls();
    InvalidateBestSize();
    Layout();
}

void AccountPanel::OnEdited()
{
    // SetForm would be too much here: it would write into the very field the user is typing in.
    UpdateControls();
    if (edited)
        edited();
}

void AccountPanel::UpdateControls()
{
    // Disabling leaves the form's value alone, so an earlier EPSV tick is back in use once PASV is
    // ticked again.
    extendedPassive->Enable(form.passive);
    sslMode->Enable(form.useSsl);
    // An SFTP account has no Use SSL row, so its certificate tick must not hang on useSsl.
    verifyCertificate->Enable(form.useSsl || form.type == AccountType::Sftp);
}
