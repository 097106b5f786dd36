#include "widgets/boxes/QuorvaneQuestionBox.h"

QuorvaneQuestionBox::QuorvaneQuestionBox(const std::string& message, const std::string& header,
                                         wxWindow* parent, const std::string& first,
                                         const std::string& second, const std::string& third)
    : QuorvaneDialog(parent, 10046, "Quorvane Alert", Leave::ByButtons, wxSTAY_ON_TOP)
{
    const auto add = [this](int id, const std::string& label, Answer given) {
        return AddButton(id, label, [this, id, given] {
            answer = given;
            End(id);
        });
    };
    AddLogo();
    AddHeader(header);
    AddText(message);
    AddGap(10);
    if (!third.empty()) {
        add(10052, third, Third);
        AddButtonGap(30);
    }
    SetDefaultButton(add(10050, first, First));
    add(10051, second, Second);
    Fit();
    ShowModal();
}
