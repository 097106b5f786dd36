#include "widgets/boxes/QuorvaneMessageBox.h"

QuorvaneMessageBox::QuorvaneMessageBox(const std::string& message, const std::string& header,
                                       wxWindow* parent)
    : QuorvaneDialog(parent, 10046, "Quorvane Alert", Leave::ByButtons, wxSTAY_ON_TOP)
{
    AddLogo();
    AddHeader(header);
    AddText(message);
    AddGap(10);
    SetDefaultButton(AddButton(10049, "OK"));
    Fit();
    ShowModal();
}
