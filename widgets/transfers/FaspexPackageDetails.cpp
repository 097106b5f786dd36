#include "widgets/transfers/FaspexPackageDetails.h"

#include "common/foundations/Text.h"
#include "common/operations/Transfers.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/FASPEXAddressBook.h"
#include "common/transfer/ITransferHost.h"
#include "widgets/boxes/QuorvaneBusyMessageBox.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/transfers/FaspexAddressBookUI.h"
#include "widgets/transfers/FaspexRecipients.h"
#include "widgets/transfers/RunTransferDialog.h"

#include <wx/button.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <utility>

namespace
{
/// Kept, hidden, with its fields: the server may refuse recipients after it was closed. Ends with its parent.
wxWeakRef<FaspexPackageDetails> instance;
} // namespace

FaspexPackageDetails::FaspexPackageDetails(wxWindow* parent,
                                           const std::shared_ptr<SessionController>& controller)
    : QuorvaneDialog(parent, 10483, "Faspex Package Details", Leave::ByCloseBox),
      SessionControllerContainer(controller)
{
    recipients = new wxTextCtrl(this, 10484);
    auto* pick = new wxButton(this, 10492, L"+", wxDefaultPosition, wxDefaultSize, wxBU_EXACTFIT);
    pick->SetMinSize(wxSize(ScaledForText(36), -1));
    pick->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { OnAddressBook(); });
    auto* hint = new wxStaticText(
        this, 5105,
        Translated("Valid delimiters when entering multiple recipients are commas (,) and semi-colons (;)."));
    hint->SetFont(MakeFont(7, false, "Tahoma"));
    title = new wxTextCtrl(this, 10485);
    note = new wxTextCtrl(this, 10486, wxString(), wxDefaultPosition,
                          wxSize(ScaledForText(400), ScaledForText(100)), wxTE_MULTILINE);

    auto* first = new wxBoxSizer(wxHORIZONTAL);
    first->Add(recipients, wxSizerFlags(1).Expand());
    first->Add(pick, wxSizerFlags().Expand().Border(wxLEFT));
    auto* grid = new wxFlexGridSizer(2, 6, 10);
    grid->AddGrowableCol(1);
    const auto addLabel = [&](const char* label, wxSizerFlags place) {
        grid->Add(new wxStaticText(this, wxID_STATIC, Translated(label)), place);
    };
    const wxSizerFlags beside = wxSizerFlags().Align(wxALIGN_RIGHT | wxALIGN_CENTRE_VERTICAL);
    addLabel("To:", beside);
    grid->Add(first, wxSizerFlags().Expand());
    grid->AddSpacer(0);
    grid->Add(hint);
    addLabel("Title:", beside);
    grid->Add(title, wxSizerFlags().Expand());
    addLabel("Note:", wxSizerFlags().Right());
    grid->Add(note, wxSizerFlags().Expand());
    column->Add(grid, wxSizerFlags().Expand().Border());
    AddButton(wxID_CANCEL, "Cancel");
    AddButton(wxID_OK, "OK", [this] { OnOK(); });
    FitAndCentre();
}

void FaspexPackageDetails::Send(wxWindow* parent, const std::shared_ptr<SessionController>& controller,
                                const std::shared_ptr<FASPEXAccount>& account,
                                std::function<void()> startUploads)
{
    if (!instance || instance->GetParent() != parent) {
        if (instance)
            instance->Destroy();
        instance = new FaspexPackageDetails(parent, controller);
    }
    FaspexPackageDetails& dialog = *instance;
    if (dialog.bookServer != account->url.GetServerAddress())
        dialog.book.clear();
    dialog.account = account;
    dialog.startUploads = std::move(startUploads);
    for (wxTextCtrl* const field : {dialog.recipients, dialog.title, dialog.note})
        field->Clear();
    dialog.AskAndUpload();
}

void FaspexPackageDetails::AskAndUpload()
{
    isAsking = true;
    recipients->SetFocus();
    const bool isConfirmed = RunTransferDialog(*this, *GetSessionController()) == wxID_OK;
    isAsking = false;
    if (!isConfirmed)
        return;
    QuorvaneBusyMessageBox box("Please wait.", "Setting up faspex package...", GetParent());
    isPackageAwaited = true;
    startUploads();
    if (!isPackageAwaited || !GetSessionController()->GetTransfers().IsAsperaTransferInProgress())
        return;
    busyBox = &box;
    box.ShowModal();
    if (busyBox == &box) // the program has ended it
        busyBox = nullptr;
}

void FaspexPackageDetails::OnPackageReady()
{
    if (!instance)
        return;
    instance->isPackageAwaited = false;
    if (QuorvaneBusyMessageBox* const box = std::exchange(instance->busyBox, nullptr))
        box->EndModal(wxID_OK);
}

void FaspexPackageDetails::OnFaspexInvalidUsers(const std::vector<std::string>& users)
{
    // Many files go as several packages, each of which reports the same names.
    if (!instance || std::exchange(instance->isAsking, true))
        return;
    std::string names;
    for (const std::string& user : users)
        names += "\n" + user;
    QuorvaneMessageBox(
        "This package could not be sent as the following users are not in your Faspex address book:\n" +
            names,
        "Invalid Faspex users.", instance->GetParent());
    if (instance && !AreAllTransfersCancelled())
        instance->AskAndUpload();
}

void FaspexPackageDetails::OnAddressBookReady(const std::vector<FaspexAddressBookEntry>& entries)
{
    if (!instance || !instance->addressBook)
        return;
    instance->addressBook->SetAddressBook(entries);
    if (entries.empty()) // names picked before still need the earlier book
        return;
    instance->book = entries;
    instance->bookServer = instance->account->url.GetServerAddress();
}

void FaspexPackageDetails::OnAddressBook()
{
    FaspexAddressBookUI dialog(this);
    const FASPEXAddressBook fetch(account);
    addressBook = &dialog;
    const bool isConfirmed = dialog.ShowModal() == wxID_OK;
    addressBook = nullptr;
    if (const std::vector<FaspexAddressBookEntry> picked = dialog.GetPicked(); isConfirmed && !picked.empty())
        recipients->ChangeValue(ToWx(AddRecipients(FromWx(recipients->GetValue()), picked, book)));
}

void FaspexPackageDetails::OnOK()
{
    const std::vector<std::string> names = ResolveRecipients(FromWx(recipients->GetValue()), book);
    if (names.empty() || !HasVisibleText(FromWx(title->GetValue()))) {
        QuorvaneMessageBox("In order to send a Faspex package you must specify at least one recipient and a "
                           "title for the package.",
                           "Invalid Faspex settings.", this);
        return;
    }
    account->packageTitle = FromWx(title->GetValue());
    account->packageNote = FromWx(note->GetValue());
    account->packageRecipients = names;
    End(wxID_OK);
}
