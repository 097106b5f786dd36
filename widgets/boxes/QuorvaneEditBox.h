#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

class wxTextCtrl;

/// Asks for one line of text. Show it with ShowModal, and use the text only when the answer is `Ok`.
class QuorvaneEditBox : public QuorvaneDialog
{
public:
    QuorvaneEditBox(const std::string& message, const std::string& header, wxWindow* parent);

    enum Answer { None = 0, Ok = 2, Cancelled = 8 };
    Answer answer = None;
    std::string GetText() const;

private:
    wxTextCtrl* field;
};
