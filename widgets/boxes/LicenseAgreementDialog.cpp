#include "widgets/boxes/LicenseAgreementDialog.h"

#include "widgets/boxes/LegalText.h"

#include <wx/sizer.h>
#include <wx/textctrl.h>

LicenseAgreementDialog::LicenseAgreementDialog(Kind kind)
    : QuorvaneDialog(nullptr, 10083,
                     kind == Program ? "Quorvane License Agreement" : "SafeStream License Agreement",
                     Leave::Freely)
{
    const char* path = kind == Program ? "Resources/license.txt" : "Resources/safeStreamTerms.txt";
    column->Add(MakeLegalText(this, path), wxSizerFlags(1).Expand().Border());
    AddButton(wxID_CANCEL, "I Decline");
    SetDefaultButton(AddButton(wxID_OK, "I Accept"));
    FitAndCentre();
}
