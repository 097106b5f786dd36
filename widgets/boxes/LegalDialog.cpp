#include "widgets/boxes/LegalDialog.h"

#include "widgets/boxes/LegalText.h"

#include <wx/sizer.h>
#include <wx/textctrl.h>

LegalDialog::LegalDialog(wxWindow* parent) : QuorvaneDialog(parent, 10335, "Legal", Leave::Freely)
{
    column->Add(MakeLegalText(this, "Resources/legal.txt"), wxSizerFlags(1).Expand().Border());
    SetDefaultButton(AddButton(wxID_OK, "OK"));
    FitAndCentre();
}
