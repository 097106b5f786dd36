#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

#include <functional>
#include <string>

class FocusAwareTextCtrl;
class GuestAuthentication;
class wxCheckBox;
class wxGridBagSizer;
class wxRadioButton;

/// The start dialog: join a session by its key, log in and create one, open a session file, or work off line.
/// It asks only; whoever runs it does what was chosen.
class OfflineLoginDialog : public QuorvaneDialog
{
public:
    enum Choice {
        Cancel = 10090,
        JoinSession = 10091, ///< GetResolvedSessionKey, by SessionLife::JoinAsGuest
        LogOn = 10092,       ///< GetUserName and GetPassword, by SessionLife::LogIn
        SessionLoaded = 10095,
        EndedFromOutside = 230899
    };

    /// What it is filled in with when it comes back.
    struct Remembered {
        bool logOn = false; ///< the last choice; else it was to join a session
        std::string sessionKey, password;
    };

    /// `loadSession` has the user choose a session file and opens it; false when that came to nothing.
    /// Without it the choice is disabled.
    explicit OfflineLoginDialog(wxWindow* parent, std::function<bool()> loadSession = nullptr);

    /// A user name that is not empty selects the log-in; nothing else is filled in then.
    Choice RunModal(const std::string& userName, const Remembered& remembered);
    /// The user gets in by another way. Ends whatever stands above the dialog, too.
    void EndFromOutside();

    std::string GetUserName() const;
    std::string GetPassword() const;
    std::string GetSessionKey() const;                                              ///< as typed
    const std::string& GetResolvedSessionKey() const { return resolvedSessionKey; } ///< that of the room

private:
    void AddChoice(wxRadioButton* choice);
    void AddField(const char* label, wxWindow* field);
    void AddWide(wxSizer* row);
    wxSizer* MakeAccountLinks();
    wxSizer* MakeProxyLink();
    void FillIn(const std::string& preset, const Remembered& remembered);
    void FocusFirstField();
    void UpdateControls();
    void Continue();
    void ContinueJoining();
    void ContinueLoggingOn();

    const std::function<bool()> loadSession;
    wxGridBagSizer* const grid; ///< labels in the first column, fields in the second
    wxRadioButton *join, *logOn, *load;
    FocusAwareTextCtrl *sessionKey, *userName, *password;
    wxCheckBox* rememberPassword;
    wxButton* continueButton;
    std::string resolvedSessionKey;
    bool checkingKey = false;             ///< behind the busy box
    GuestAuthentication* guest = nullptr; ///< while it stands above this dialog
};
