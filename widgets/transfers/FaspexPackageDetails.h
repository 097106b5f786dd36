#pragma once

#include "common/operations/SessionControllerContainer.h"
#include "common/transfer/FaspexAddressBookEntry.h"
#include "widgets/boxes/QuorvaneDialog.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class FASPEXAccount;
class FaspexAddressBookUI;
class QuorvaneBusyMessageBox;
class wxTextCtrl;

/// Sending media as a Faspex package: asks for its recipients, title and note, has the uploads started, and
/// shows "Setting up faspex package..." until the server has taken it. When the server does not know a
/// recipient, it tells the user and asks again.
///
///     FaspexPackageDetails::Send(this, controller, account, [this, account] { StartUploads(account); });
class FaspexPackageDetails : public QuorvaneDialog, private SessionControllerContainer
{
public:
    /// `startUploads` is called when the account holds the details, and again after each correction, which
    /// may be after Send has returned. It is never called when the user cancels, or once `parent` is
    /// destroyed.
    static void Send(wxWindow* parent, const std::shared_ptr<SessionController>& controller,
                     const std::shared_ptr<FASPEXAccount>& account, std::function<void()> startUploads);

    // What the transfers report to their host
    static void OnPackageReady();
    static void OnFaspexInvalidUsers(const std::vector<std::string>& users);
    static void OnAddressBookReady(const std::vector<FaspexAddressBookEntry>& entries);

private:
    FaspexPackageDetails(wxWindow* parent, const std::shared_ptr<SessionController>& controller);

    void AskAndUpload();
    void OnAddressBook();
    void OnOK();

    std::shared_ptr<FASPEXAccount> account;
    std::function<void()> startUploads;
    std::vector<FaspexAddressBookEntry> book; ///< the last one fetched; it serves only its own server
    std::string bookServer;
    wxTextCtrl *recipients, *title, *note;
    FaspexAddressBookUI* addressBook = nullptr; ///< while it is shown
    QuorvaneBusyMessageBox* busyBox = nullptr;  ///< while a package is awaited
    bool isAsking = false;
    bool isPackageAwaited = false;
};
