#pragma once

#include <string>

class wxTextCtrl;

/// The three fields of a log-in, in the browser and in the preferences.
struct AccountFields {
    wxTextCtrl *host = nullptr, *user = nullptr, *password = nullptr;

    std::string GetHost() const; ///< without a "/" at its end
    std::string GetUser() const;
    /// Shows the password that was saved for the host and the user, or none: never somebody else's.
    void ShowSavedPassword() const;
    /// For when the host or the user has been edited. A password that the user has typed stays.
    void FollowEdit() const;
    void Save() const; ///< into the preferences and the saved passwords
};
