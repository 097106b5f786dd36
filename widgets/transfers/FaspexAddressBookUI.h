#pragma once

#include "common/transfer/FaspexAddressBookEntry.h"
#include "widgets/boxes/QuorvaneDialog.h"

#include <vector>

class wxListBox;

/// Lets the user pick people and workgroups. Until it is given the entries it says "Updating..." and can only
/// be cancelled. Ends with wxID_OK when the picked ones are to be used.
class FaspexAddressBookUI : public QuorvaneDialog
{
public:
    explicit FaspexAddressBookUI(wxWindow* parent);

    void SetAddressBook(const std::vector<FaspexAddressBookEntry>& book);
    std::vector<FaspexAddressBookEntry> GetPicked() const;

private:
    std::vector<FaspexAddressBookEntry> entries;
    wxListBox* list;
    wxStaticText* status;
    wxButton* ok;
};
