#include "widgets/transfers/FaspexAddressBookUI.h"

#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/button.h>
#include <wx/listbox.h>
#include <wx/sizer.h>
#include <wx/stattext.h>

FaspexAddressBookUI::FaspexAddressBookUI(wxWindow* parent)
    : QuorvaneDialog(parent, 10493, "Faspex Address Book", Leave::ByButtons),
      list(new wxListBox(this, 10494, wxDefaultPosition, wxSize(ScaledForText(300), ScaledForText(220)), 0,
                         nullptr, wxLB_MULTIPLE)),
      status(new wxStaticText(this, wxID_STATIC, Translated("Updating..."))),
      ok(new wxButton(this, wxID_OK, Translated("OK")))
{
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(status, wxSizerFlags(1).CentreVertical().Border().ReserveSpaceEvenIfHidden());
    row->Add(new wxButton(this, wxID_CANCEL, Translated("Cancel")), wxSizerFlags().Border());
    row->Add(ok, wxSizerFlags().Border());
    ok->Disable();
    column->Add(list, wxSizerFlags(1).Expand().Border());
    column->Add(row, wxSizerFlags().Expand());
    FitAndCentre();

    // The toolkit's list wants Ctrl for a second row; here every click turns one row on or off.
    list->Bind(wxEVT_LEFT_DOWN, [this](wxMouseEvent& event) {
        const int clicked = list->HitTest(event.GetPosition());
        if (clicked == wxNOT_FOUND)
            event.Skip();
        else if (list->IsSelected(clicked))
            list->Deselect(clicked);
        else
            list->Select(clicked);
    });
}

void FaspexAddressBookUI::SetAddressBook(const std::vector<FaspexAddressBookEntry>& book)
{
    entries = book;
    wxArrayString names;
    for (const FaspexAddressBookEntry& entry : entries)
        names.Add(ToWx(entry.displayName));
    list->Set(names);
    status->Hide();
    ok->Enable();
}

std::vector<FaspexAddressBookEntry> FaspexAddressBookUI::GetPicked() const
{
    wxArrayInt rows;
    list->GetSelections(rows);
    std::vector<FaspexAddressBookEntry> picked;
    for (const int row : rows)
        picked.push_back(entries.at(static_cast<size_t>(row)));
    return picked;
}
