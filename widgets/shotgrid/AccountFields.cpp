#include "widgets/shotgrid/AccountFields.h"

#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/shotgrid/ShotgunLogin.h"
#include "widgets/controls/Texts.h"

#include <wx/textctrl.h>

std::string AccountFields::GetHost() const
{
    std::string address = TrimWhiteSpace(FromWx(host->GetValue())); // as it comes when more is copied
    if (address.ends_with('/'))
        address.pop_back();
    return address;
}

void AccountFields::ShowSavedPassword() const
{
    password->ChangeValue(ToWx(GetSavedShotgunPassword(GetHost(), FromWx(user->GetValue()))));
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
    preferences->ShotgunUsername = FromWx(user->GetValue());
    if (!host->IsEmpty() && !user->IsEmpty())
        preferences.credentials.passwords.Set(GetHost(), FromWx(user->GetValue()),
                                              FromWx(password->GetValue()));
}
