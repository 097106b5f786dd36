#include "widgets/boxes/Quorvane360VideoMessageBox.h"

Quorvane360VideoMessageBox::Quorvane360VideoMessageBox(const std::string& message, const std::string& header,
                                                       wxWindow* parent,
                                                       std::function<void(bool enable)> answered)
    : QuorvaneDialog(parent, 10046, "Quorvane Alert", Leave::ByButtons)
{
    const auto answer = [this, answered = std::move(answered)](bool enable) {
        return [this, answered, enable] {
            Hide();
            answered(enable);
        };
    };
    AddLogo();
    AddHeader(header);
    AddText(message);
    AddGap(10);
    SetDefaultButton(AddButton(10050, "Yes", answer(true)));
    AddButton(10051, "No", answer(false));
    Fit();
}
