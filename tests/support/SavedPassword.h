#pragma once

#include "common/preferences/SavedPasswordList.h"

#include <string>

/// The first password of a server, whoever its user is; "(none)" when there is none.
inline std::string GetSavedPassword(const SavedPasswordList& passwords, const std::string& server)
{
    std::string anyUser, password;
    return passwords.GetWithUser(server, anyUser, password) ? password : "(none)";
}
