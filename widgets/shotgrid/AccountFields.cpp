#include "widgets/shotgrid/AccountFields.h"

#include "common/preferences/Preferences.h"
#include "common/shotgrid/ShotgunLogin.h"
#include "widgets/controls/Texts.h"

#include <wx/textctrl.h>

std::string AccountFields::GetHost() const
{
    std::string address = GetTyped(*host);
    if (address.ends_with('/')) // as browsers copy it
        address.pop_back();
    return address;
}

std::string AccountFields::GetUser() const
{
    return GetTyped(*user);
}

void AccountFields::ShowSavedPassword() const
{
    password->ChangeValue(ToWx(GetSavedShotgunPassword(GetHost(), GetUser())));
    password->DiscardEdits();
}

void AccountFields::FollowEdit() const
{
    if (!password->IsModified())
        ShowSavedPassword();
}

void AccountFields::Save() const
{
    Preferences& preferences = Preferences::GetInstance();
    preferences->ShotgunUrl = GetHost();
    preferences->ShotgunUsername = GetUser();
    if (!host->IsEmpty() && !user->IsEmpty())
        preferences.credentials.passwords.Set(GetHost(), GetUser(), FromWx(password->GetValue()));
}
