#include "common/foundations/Timing.h"
#include "common/preferences/Preferences.h"
#include "tests/support/Windows.h"
#include "widgets/boxes/AboutDialog.h"
#include "widgets/boxes/AccountExpired.h"
#include "widgets/boxes/AddMovieListFeedbackDialog.h"
#include "widgets/boxes/ChangeNameDialog.h"
#include "widgets/boxes/CloseSessionConfirmationDialog.h"
#include "widgets/boxes/LegalDialog.h"
#include "widgets/boxes/LicenseAgreementDialog.h"
#include "widgets/boxes/LocateMissingMoviesBehaviourDialog.h"
#include "widgets/boxes/NewVersionDialog.h"
#include "widgets/boxes/Quorvane360VideoMessageBox.h"
#include "widgets/boxes/QuorvaneConnectionFailed.h"
#include "widgets/boxes/QuorvaneEditBox.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/boxes/ScrolledContent.h"
#include "widgets/boxes/SessionRunning.h"
#include "widgets/boxes/ShowWhenUsable.h"
#include "widgets/boxes/UnsavedDrawingsDialog.h"
#include "widgets/boxes/UnsavedSessionDialog.h"
#include "widgets/boxes/UpToDateDialog.h"
#include "widgets/controls/ClickableStaticText.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <wx/button.h>
#include <wx/display.h>
#include <wx/frame.h>
#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/textctrl.h>

#include <gtk/gtk.h>

namespace
{

using testing::HasSubstr;
using testing::Not;

constexpr int stays = wxID_ABORT; ///< what InDialog ends a dialog with that is still there

using Act = std::function<void(wxDialog&)>;

void PressEnter(wxDialog&)
{
    Type(WXK_RETURN);
}

void PressEscape(wxDialog&)
{
    Type(WXK_ESCAPE);
}

/// What the window manager does for Alt+F4 and for the close box.
void CloseWindow(wxDialog&)
{
    Type(WXK_F4, wxMOD_ALT);
}

Act Press(const char* label)
{
    return [label](wxDialog& dialog) { Click(FindButton(dialog, label)); };
}

/// The act, and the end of the dialog, which must follow.
Act EndBy(Act act)
{
    return [act](wxDialog& dialog) {
        act(dialog);
        WaitFor([&] { return !dialog.IsModal(); });
    };
}

void ExpectNoEndBy(const Act& act, wxDialog& dialog)
{
    act(dialog);
    RunFor(100);
    ASSERT_TRUE(dialog.IsModal());
}

// -- What ends each dialog, and with which result

struct Ends {
    const char* name;
    std::function<std::unique_ptr<wxDialog>()> make;
    int enter, escape, close;
};

template <class Dialog, class... Arguments> auto Make(Arguments... arguments)
{
    return [=]() -> std::unique_ptr<wxDialog> { return std::make_unique<Dialog>(arguments...); };
}

const std::vector<std::string> oneName{"a.mov"};
wxWindow* const noParent = nullptr;

class EveryDialog : public testing::TestWithParam<Ends>
{
};

TEST_P(EveryDialog, EndsAsItsKindDemands)
{
    const Ends& ends = GetParam();
    for (const auto& [act, result] : std::vector<std::pair<Act, int>>{
             {PressEnter, ends.enter}, {PressEscape, ends.escape}, {CloseWindow, ends.close}}) {
        const auto dialog = ends.make();
        InDialog perform([&](wxDialog& shown) {
            if (result == stays)
                ExpectNoEndBy(act, shown);
            else
                EndBy(act)(shown);
        });
        EXPECT_EQ(dialog->ShowModal(), result);
    }
}

INSTANTIATE_TEST_SUITE_P(
    All, EveryDialog,
    testing::Values(Ends{"About", Make<AboutDialog>(noParent), stays, stays, wxID_CANCEL},
                    Ends{"AccountExpired", Make<AccountExpired>(noParent), 10000, stays, stays},
                    Ends{"ConnectionFailed", Make<QuorvaneConnectionFailed>(noParent), wxID_OK, wxID_OK,
                         stays},
                    Ends{"AddMedia", Make<AddMovieListFeedbackDialog>(noParent, oneName, oneName), wxID_OK,
                         wxID_OK, wxID_CANCEL},
                    Ends{"CloseSession", Make<CloseSessionConfirmationDialog>(noParent),
                         CloseSessionConfirmationDialog::DontClose, wxID_CANCEL, wxID_CANCEL},
                    Ends{"UnsavedSession", Make<UnsavedSessionDialog>(noParent), UnsavedSessionDialog::Save,
                         wxID_CANCEL, wxID_CANCEL},
                    Ends{"UnsavedDrawings", Make<UnsavedDrawingsDialog>(noParent),
                         UnsavedDrawingsDialog::Save, wxID_CANCEL, wxID_CANCEL},
                    Ends{"UpToDate", Make<UpToDateDialog>(noParent, "1\n2"), 10049, wxID_CANCEL, wxID_CANCEL},
                    Ends{"NewVersion", Make<NewVersionDialog>(noParent, "9.9"), NewVersionDialog::Download,
                         wxID_CANCEL, wxID_CANCEL},
                    Ends{"Legal", Make<LegalDialog>(noParent), wxID_OK, wxID_OK, wxID_CANCEL},
                    Ends{"License", Make<LicenseAgreementDialog>(LicenseAgreementDialog::Program), wxID_OK,
                         wxID_CANCEL, wxID_CANCEL},
                    Ends{"Locate", Make<LocateMissingMoviesBehaviourDialog>(noParent),
                         LocateMissingMoviesBehaviourDialog::UseFolder, wxID_CANCEL, wxID_CANCEL},
                    Ends{"SessionRunning", Make<SessionRunning>(), wxID_CANCEL, stays, wxID_CANCEL}),
    [](const auto& info) { return std::string(info.param.name); });

// -- Alerts and questions

TEST(QuorvaneMessageBox, ShowsItsTextsUntilOkIsPressed)
{
    InDialog look([](wxDialog& box) {
        EXPECT_THAT(GetShownTexts(box), HasSubstr("Tom & Jerry"));
        EXPECT_THAT(GetShownTexts(box), HasSubstr("A&B.mov"));
        ExpectNoEndBy(PressEscape, box);
        ExpectNoEndBy(CloseWindow, box);
        EndBy(Press("OK"))(box);
    });
    QuorvaneMessageBox("A&B.mov", "Tom & Jerry");
}

TEST(QuorvaneMessageBox, KeepsItsButtonOnTheScreenUnderAnyText)
{
    std::string files;
    for (int i = 0; i < 300; ++i)
        files += "a file with quite a long name that stands in a list of files.mov\n";
    InDialog look([](wxDialog& box) {
        const wxRect screen = wxDisplay(&box).GetClientArea();
        EXPECT_TRUE(screen.Contains(FindButton(box, "OK").GetScreenRect()));
        EndBy(PressEnter)(box);
    });
    QuorvaneMessageBox(files, std::string(400, 'M'));
}

class Question : public testing::TestWithParam<std::pair<const char*, QuorvaneQuestionBox::Answer>>
{
};

TEST_P(Question, IsAnsweredByItsButtonsAlone)
{
    const auto& [label, answer] = GetParam();
    InDialog press([label = label](wxDialog& box) {
        ExpectNoEndBy(PressEscape, box);
        ExpectNoEndBy(CloseWindow, box);
        EndBy(Press(label))(box);
    });
    EXPECT_EQ(
        QuorvaneQuestionBox("Which?", "Question", nullptr, "Note and Annotations", "Nothing", "Note Only")
            .answer,
        answer);
}

INSTANTIATE_TEST_SUITE_P(All, Question,
                         testing::Values(std::pair{"Note and Annotations", QuorvaneQuestionBox::First},
                                         std::pair{"Nothing", QuorvaneQuestionBox::Second},
                                         std::pair{"Note Only", QuorvaneQuestionBox::Third}));

TEST(QuorvaneQuestionBox, HasItsButtonsInOrderAndTheFirstAsDefault)
{
    InDialog press([](wxDialog& box) {
        const int third = FindButton(box, "Maybe").GetPosition().x;
        const int first = FindButton(box, "Yes").GetPosition().x;
        const int second = FindButton(box, "No").GetPosition().x;
        EXPECT_LT(third, first);
        EXPECT_LT(first, second);
        EndBy(PressEnter)(box);
    });
    EXPECT_EQ(QuorvaneQuestionBox("Go?", "Question", nullptr, "Yes", "No", "Maybe").answer,
              QuorvaneQuestionBox::First);
}

TEST(QuorvaneQuestionBox, TakesEscapeForCancelWhereverThatStands)
{
    const auto ask = [](const char* first, const char* second, const char* third) {
        InDialog press([](wxDialog& box) { EndBy(PressEscape)(box); });
        return QuorvaneQuestionBox("Which?", "Question", nullptr, first, second, third).answer;
    };
    EXPECT_EQ(ask("Cancel", "Again", ""), QuorvaneQuestionBox::First);
    EXPECT_EQ(ask("OK", "Cancel", ""), QuorvaneQuestionBox::Second);
    EXPECT_EQ(ask("Save As...", "Replace", "Cancel"), QuorvaneQuestionBox::Third);
}

TEST(QuorvaneQuestionBox, IsNotAnsweredWhenTheProgramEndsIt)
{
    InDialog end([](wxDialog& box) { box.Close(true); });
    EXPECT_EQ(QuorvaneQuestionBox("Go?", "Question", nullptr, "Yes", "No").answer, QuorvaneQuestionBox::None);
}

TEST(Quorvane360VideoMessageBox, HidesWithTheAnswer)
{
    std::vector<bool> answers;
    Quorvane360VideoMessageBox box("Enable it?", "360", nullptr,
                                   [&](bool enable) { answers.push_back(enable); });
    EXPECT_FALSE(box.IsShown());
    for (const char* label : {"Yes", "No"}) {
        box.Show();
        // The window manager may leave the focus where it is.
        WaitFor([&] {
            Click(FindButton(box, label));
            return !box.IsShown();
        });
    }
    EXPECT_EQ(answers, (std::vector{true, false}));
}

TEST(QuorvaneEditBox, GivesTheTextOnlyWithOk)
{
    const auto ask = [](const Act& act) {
        QuorvaneEditBox box("Enter the URL.", "Add from URL.", nullptr);
        InDialog perform([act](wxDialog& shown) {
            TypeText("abc");
            EndBy(act)(shown);
        });
        box.ShowModal();
        return std::pair{box.answer, box.GetText()};
    };
    EXPECT_EQ(ask(PressEnter), std::pair(QuorvaneEditBox::Ok, std::string("abc")));
    EXPECT_EQ(ask(Press("Cancel")).first, QuorvaneEditBox::Cancelled);
    EXPECT_EQ(ask(PressEscape).first, QuorvaneEditBox::Cancelled);
    EXPECT_EQ(ask(CloseWindow).first, QuorvaneEditBox::None);
}

// -- Dialogs with rules of their own

std::string GetFeedback(size_t duplicates, size_t invalid)
{
    std::vector<std::string> names(duplicates, "same.mov");
    AddMovieListFeedbackDialog dialog(nullptr, names, std::vector<std::string>(invalid, "broken.mov"));
    return GetShownTexts(dialog);
}

TEST(AddMovieListFeedbackDialog, ListsNineNamesAndCountsTheOthers)
{
    EXPECT_THAT(GetFeedback(9, 0), Not(HasSubstr("more")));
    EXPECT_THAT(GetFeedback(10, 0), HasSubstr("(1 more duplicate files follow)"));
    EXPECT_THAT(GetFeedback(0, 20), HasSubstr("(11 more invalid files follow)"));
}

TEST(AddMovieListFeedbackDialog, NamesWhatItFound)
{
    EXPECT_THAT(GetFeedback(1, 0), HasSubstr("Duplicate files detected."));
    EXPECT_THAT(GetFeedback(1, 0), Not(HasSubstr("unable")));
    EXPECT_THAT(GetFeedback(0, 1), HasSubstr("Invalid files detected."));
    EXPECT_THAT(GetFeedback(0, 1), Not(HasSubstr("already exists")));
    EXPECT_THAT(GetFeedback(1, 1), HasSubstr("Duplicate and invalid files detected."));
}

TEST(SessionRunning, EndsTheProgramOnlyWhenNothingIsLost)
{
    InDialog quit(EndBy([](wxDialog&) {
        Type(WXK_TAB);
        Type(WXK_SPACE);
    }));
    std::unique_ptr<InDialog> goOffline;
    EXPECT_TRUE(AskToGoOffline([&] {
        // The session was not saved, so the question comes back, and is answered otherwise.
        goOffline = std::make_unique<InDialog>(EndBy(PressEnter));
        return false;
    }));
    goOffline.reset();

    InDialog close(EndBy(CloseWindow));
    EXPECT_FALSE(AskToGoOffline([] { return true; }));
}

TEST(ChangeNameDialog, StoresTheNameOnlyWhenConfirmed)
{
    const auto change = [](const std::string& name, const Act& act) {
        ChangeNameDialog dialog(nullptr);
        InDialog perform([&](wxDialog& shown) {
            TypeText(name);
            EndBy(act)(shown);
        });
        dialog.ShowModal();
        return std::string(Preferences::GetInstance()->DisplayName);
    };
    Preferences::GetInstance()->DisplayName = "Ann";
    EXPECT_EQ(change("Bob", PressEscape), "Ann");
    EXPECT_EQ(change("Bob", CloseWindow), "Ann");
    EXPECT_EQ(change("Bob", PressEnter), "Bob");
    EXPECT_EQ(change("Eve", Press("OK")), "Eve");
}

TEST(NewVersionDialog, KeepsTheVersionToBeSilentAbout)
{
    InDialog later(EndBy(PressEscape));
    ShowNewVersionDialog(nullptr, "9.8");
    EXPECT_EQ(std::string(Preferences::GetInstance()->IgnoredVersion), "");
    InDialog ignore(EndBy(Press("Ignore This Version")));
    ShowNewVersionDialog(nullptr, "9.8");
    EXPECT_EQ(std::string(Preferences::GetInstance()->IgnoredVersion), "9.8");
}

TEST(QuorvaneConnectionFailed, OpensTheSettingsAboveItself)
{
    wxWindow* parent = nullptr;
    OpenConnectionPreferences = [&](wxWindow* above) { parent = above; };
    QuorvaneConnectionFailed dialog(nullptr);
    InDialog press([&](wxDialog& shown) {
        Click(FindButton(shown, "Network Setup..."));
        WaitFor([&] { return parent != nullptr; });
        EXPECT_TRUE(shown.IsModal());
    });
    dialog.ShowModal();
    EXPECT_EQ(parent, &dialog);
}

TEST(QuorvaneDialog, ABoxThatComesWhileAnotherIsOpenLiesInFrontOfIt)
{
    wxFrame frame(nullptr, wxID_ANY, wxString(), wxDefaultPosition, wxSize(600, 400));
    ShowWindow(frame);
    const InDialog older([&](wxDialog& alert) {
        const InDialog newer([&](wxDialog& failure) {
            wxButton& ok = FindButton(failure, "OK");
            alert.Move(ok.GetScreenPosition() - wxPoint(60, 60));
            WaitFor([&] { return alert.GetScreenRect().Contains(ok.GetScreenRect()); });
            Click(ok);
            WaitFor([&] { return !failure.IsModal(); });
        });
        QuorvaneConnectionFailed(&frame).ShowModal();
    });
    QuorvaneMessageBox("An alert stays on top of other windows.", "First", &frame);
}

/// Whoever clicks a window that covers the box it waits for would find the program frozen.
TEST(QuorvaneDialog, ABlockedWindowThatIsClickedDoesNotCoverIt)
{
    wxFrame session(nullptr, wxID_ANY, wxS("Session"), wxDefaultPosition, wxSize(900, 600));
    wxFrame playlist(&session, wxID_ANY, wxS("Playlist"), wxDefaultPosition, wxSize(700, 400));
    ShowWindow(session);
    ShowWindow(playlist);
    playlist.Move(session.GetPosition() + wxPoint(100, 100));
    WaitFor([&] { return playlist.GetPosition().x >= session.GetPosition().x + 100; });
    const auto isInFront = [](const wxWindow& window) {
        GList* const windows = gdk_screen_get_window_stack(gdk_screen_get_default());
        const gpointer front = g_list_last(windows)->data;
        g_list_free_full(windows, g_object_unref);
        return front == gtk_widget_get_window(window.GetHandle());
    };
    const InDialog look([&](wxDialog& box) {
        WaitFor([&] { return isInFront(box); });
        Click(session, wxPoint(10, 300));
        RunFor(300); // the window manager raises what was clicked
        EXPECT_TRUE(isInFront(box));
        box.EndModal(wxID_OK);
    });
    AddMovieListFeedbackDialog(&playlist, {"a.mov"}, {}).ShowModal();
}

TEST(ShowWhenUsable, WaitsForTheEndOfAModalDialog)
{
    wxFrame frame(nullptr, wxID_ANY, wxString());
    ChangeNameDialog hidden(nullptr);
    bool isTold = false;
    {
        const InDialog box([&](wxDialog& dialog) {
            ShowWhenUsable(hidden);
            ShowWhenUsable(frame, Keyboard::Stays, [&] { isTold = true; });
            EXPECT_FALSE(frame.IsShown() || isTold);
            hidden.Hide();
            Click(FindButton(dialog, "OK"));
        });
        QuorvaneMessageBox("A window would cover this box.", "First");
    }
    WaitFor([&] { return isTold; });
    EXPECT_TRUE(frame.IsShown());
    RunFor(500);
    EXPECT_FALSE(hidden.IsShown()) << "nobody wants it any more";
}

TEST(ShowWhenUsable, WaitsAlsoWhileAMenuIsOpenInADialog)
{
    wxFrame frame(nullptr, wxID_ANY, wxString());
    const InDialog box([&](wxDialog& dialog) {
        Click(Find<wxTextCtrl>(dialog), wxDefaultPosition, 3);
        WaitFor([] { return GTK_IS_MENU(gtk_grab_get_current()); });
        ShowWhenUsable(frame);
        EXPECT_FALSE(frame.IsShown());
        Type(WXK_ESCAPE);
        WaitFor([] { return !GTK_IS_MENU(gtk_grab_get_current()); });
        RunFor(500);
        EXPECT_FALSE(frame.IsShown());
        Type(WXK_ESCAPE);
    });
    ChangeNameDialog(nullptr).ShowModal();
    WaitFor([&] { return frame.IsShown(); });
}

TEST(ScrolledContent, TheWheelChangesNoSliderOnTheWay)
{
    wxDialog dialog(nullptr, wxID_ANY, wxString());
    auto* const content = new ScrolledContent(&dialog);
    dialog.SetSizer(new wxBoxSizer(wxVERTICAL));
    dialog.GetSizer()->Add(content, wxSizerFlags(1).Expand());
    auto* const slider = new wxSlider(content, wxID_ANY, 50, 0, 100, wxDefaultPosition, wxSize(200, -1));
    content->GetSizer()->Add(slider);
    content->GetSizer()->AddSpacer(wxGetDisplaySize().y);
    content->FitDialog();
    ShowWindow(dialog);
    GdkEvent* const turn = gdk_event_new(GDK_SCROLL);
    turn->scroll.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(slider->GetHandle())));
    turn->scroll.direction = GDK_SCROLL_DOWN;
    gdk_event_set_device(turn, gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
    gtk_propagate_event(slider->GetHandle(), turn);
    gdk_event_free(turn);
    EXPECT_GT(content->GetViewStart().y, 0);
    EXPECT_EQ(slider->GetValue(), 50);
}

class Single : public QuorvaneDialog
{
public:
    explicit Single(int number) : QuorvaneDialog(nullptr, wxID_ANY, "", Leave::Freely), number(number) {}
    static inline OneWindow<Single> instance;
    const int number;
};

TEST(QuorvaneDialog, EscapeDoesWhatTheCloseBoxDoes)
{
    for (const Act& leave : {Act(PressEscape), Act(CloseWindow)}) {
        Single dialog(1);
        (new wxTextCtrl(&dialog, wxID_ANY))->SetFocus();
        bool saved = false;
        dialog.Bind(wxEVT_CLOSE_WINDOW, [&](wxCloseEvent& event) {
            saved = true;
            event.Skip();
        });
        const InDialog perform(EndBy(leave));
        EXPECT_EQ(dialog.ShowModal(), wxID_CANCEL);
        EXPECT_TRUE(saved);
    }
}

TEST(QuorvaneDialog, IsNotAnsweredByWhatSomebodyIsTypingElsewhere)
{
    wxFrame window(nullptr, wxID_ANY, wxS("Notes"));
    new wxTextCtrl(&window, wxID_ANY);
    const ChangeNameDialog earlier(&window); // typing is watched since the first dialog
    ShowWindow(window);
    TypeText("Her hand");
    const Stopwatch sinceTyping;
    InDialog typeOn([&](wxDialog& dialog) {
        Type(WXK_SPACE);
        RunFor(100);
        if (!dialog.IsModal()) {
            EXPECT_GT(sinceTyping.GetElapsedMs(), 1000) << "only a pause that long ends the typing";
            return;
        }
        RunFor(1100);
        EndBy(PressEnter)(dialog);
    });
    QuorvaneMessageBox("The connection was lost.", "Connection Failure", &window);
}

TEST(QuorvaneDialog, TakesKeysAtOnceWhenAButtonHasAskedForIt)
{
    wxFrame window(nullptr, wxID_ANY, wxS("Notes"));
    auto* const link = new ClickableStaticText(&window, wxID_ANY, wxS("Rename"));
    const ChangeNameDialog earlier(&window);
    bool isAnswered = false;
    window.Bind(wxEVT_BUTTON, [&](wxCommandEvent&) {
        QuorvaneMessageBox("Here it is.", "Rename", &window);
        isAnswered = true;
    });
    ShowWindow(window);
    link->SetFocus();
    const InDialog answer(EndBy(PressEnter));
    Type(WXK_SPACE); // the link posts its event
    EXPECT_TRUE(WaitFor([&] { return isAnswered; }));
}

TEST(QuorvaneDialog, EscapeWorksWhileNothingHasTheFocus)
{
    CloseSessionConfirmationDialog dialog(nullptr);
    const InDialog perform([](wxDialog& shown) {
        for (const char* label : {"Close", "Don't Close"}) {
            FindButton(shown, label).SetFocus();
            FindButton(shown, label).Disable();
        }
        EndBy(PressEscape)(shown);
    });
    EXPECT_EQ(dialog.ShowModal(), wxID_CANCEL);
}

TEST(OneWindow, IsMadeOnceAndAgainAfterItsEnd)
{
    EXPECT_FALSE(Single::instance);
    EXPECT_EQ(Single::instance.Open(1).number, 1);
    EXPECT_EQ(Single::instance.Open(2).number, 1);
    Single::instance->Destroy();
    WaitFor([] { return !Single::instance; });
    EXPECT_EQ(Single::instance.Open(3).number, 3);
    Single::instance->Destroy();
}

} // namespace
