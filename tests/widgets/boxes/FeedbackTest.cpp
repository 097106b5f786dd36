#include "widgets/boxes/ProvideFeedbackDialog.h"

#include "common/preferences/SystemVersion.h"
#include "tests/support/Windows.h"

#include <gtest/gtest.h>
#include <wx/button.h>
#include <wx/choice.h>
#include <wx/frame.h>
#include <wx/textctrl.h>

using Result = ProvideFeedbackDialog::Result;

TEST(Feedback, WhatWasTypedStaysUntilItIsSent)
{
    std::string mail;
    ProvideFeedbackDialog::Done done;
    ProvideFeedbackDialog::send = [&](const std::string& subject, const std::string& body, auto whenDone) {
        mail = subject + "\n" + body;
        done = whenDone;
    };
    const wxFrame opener(nullptr, wxID_ANY, wxString());
    ShowFeedbackDialog(opener);
    wxDialog& dialog = *ProvideFeedbackDialog::instance.Get();
    ShowWindow(dialog);
    wxButton& submit = FindButton(dialog, "Submit");
    wxTextCtrl& summary = Find<wxTextCtrl>(dialog, "Summary");
    EXPECT_FALSE(submit.IsEnabled());
    ChooseItem(Find<wxChoice>(dialog), "make a suggestion");
    summary.SetValue(L"More");
    Find<wxTextCtrl>(dialog, "Feedback").SetValue(L"one\n.\ntwo");
    ShowFeedbackDialog(opener);
    Click(submit);
    EXPECT_EQ(mail,
              "Quorvane Feature\nType: feature\nSummary: More\nName: \nEmail: \nVersion: " QUORVANE_VERSION
              "\nOS: " +
                  GetOSVersionText() + "\nFeedback: one\n.\ntwo\n");
    EXPECT_FALSE(submit.IsEnabled());

    dialog.Close();
    {
        const AnswerDialog failure("Failed to submit", "OK");
        done(Result::Failed, "");
    }
    EXPECT_TRUE(dialog.IsShown() && submit.IsEnabled());
    EXPECT_EQ(summary.GetValue(), L"More");

    for (const bool typesOn : {true, false}) {
        Click(submit);
        if (typesOn)
            summary.SetValue(L"More of it");
        const AnswerDialog success("Report submission succeeded.", "OK");
        done(Result::Sent, "");
        EXPECT_EQ(dialog.IsShown(), typesOn);
        EXPECT_EQ(summary.GetValue(), typesOn ? L"More of it" : L"");
    }
    dialog.Destroy();
}
