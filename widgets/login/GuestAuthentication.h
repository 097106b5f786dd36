#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

#include <string>

class wxStaticText;
class wxTextCtrl;
struct ManagedSessionAnswer;

/// The log-in that a managed session asks of its guests. It talks to the service itself and ends with
/// `Admitted` when that has given the key of the room.
class GuestAuthentication : public QuorvaneDialog
{
public:
    static constexpr int Admitted = 1;

    GuestAuthentication(wxWindow* parent, const std::string& managedKey);

    const std::string& GetSessionKey() const { return sessionKey; } ///< of the room

private:
    void LogIn();
    void OnAnswer(const ManagedSessionAnswer& answer);
    void ShowError(const std::string& text);
    void UpdateControls();

    const std::string managedKey;
    std::string sessionKey;
    bool waiting = false; ///< for the service
    wxTextCtrl *userName, *password;
    wxStaticText* error;
    wxButton* logIn;
};
