#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// Asks the user to choose between two or three buttons. The constructor returns when one was pressed, with
/// Escape the one that says "Cancel"; nothing else ends the box but the end of the program, and that is no
/// answer:
///
///     if (QuorvaneQuestionBox("Delete it?", "Delete", this, "Yes", "No").answer ==
///     QuorvaneQuestionBox::First)
///
/// Ask for the button that does the thing, never for "not the other one". The first is the default button;
/// the third stands on its own on the left.
class QuorvaneQuestionBox : public QuorvaneDialog
{
public:
    enum Answer { None = 0, First = 2, Third = 4, Second = 8 };

    QuorvaneQuestionBox(const std::string& message, const std::string& header, wxWindow* parent,
                        const std::string& first, const std::string& second, const std::string& third = "");

    Answer answer = None;
};
