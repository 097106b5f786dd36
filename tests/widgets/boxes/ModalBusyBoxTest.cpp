#include "widgets/boxes/ModalBusyBox.h"
#include "common/foundations/GuiQueue.h"
#include "tests/support/Windows.h"
#include "widgets/boxes/QuorvaneMessageBox.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <wx/button.h>
#include <wx/dialog.h>
#include <wx/frame.h>

#include <string>
#include <vector>

namespace
{

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class BusyBox : public testing::Test
{
protected:
    std::vector<std::string> events;
    bool quitting = false;
    bool commandLine = false;
    wxWindow* inUse = nullptr;
    ModalBusyBox box{{.disconnect = [this] { events.push_back("disconnect"); },
                      .goOffline = [this] { events.push_back("go offline"); },
                      .quit = [this] { events.push_back("quit"); },
                      .isQuitting = [this] { return quitting; },
                      .isCommandLineActive = [this] { return commandLine; },
                      .getWindowInUse = [this] { return inUse; }}};
};

void PressOk(wxDialog& dialog)
{
    Click(FindButton(dialog, "OK"));
    WaitFor([&] { return !dialog.IsModal(); });
}

TEST_F(BusyBox, StaysUntilItIsClosed)
{
    InDialog close([&](wxDialog& shown) {
        EXPECT_THAT(GetShownTexts(shown), HasSubstr("Connecting to 'A&B'..."));
        Type(WXK_ESCAPE);
        Type(WXK_F4, wxMOD_ALT);
        RunFor(100);
        EXPECT_TRUE(shown.IsModal());
        EXPECT_TRUE(box.IsShowing());
        box.Close();
        EXPECT_FALSE(box.IsShowing());
    });
    box.Show(IBusyBox::Quit, "Connecting to 'A&B'...");
    EXPECT_THAT(events, IsEmpty());
    box.Close();
}

/// Behind another window of the program it would block that one unseen.
TEST_F(BusyBox, BelongsToTheWindowInUse)
{
    wxFrame playlist(nullptr, wxID_ANY, wxS("Playlist"));
    ShowWindow(playlist);
    inUse = &playlist;
    const InDialog look([&](wxDialog& shown) {
        EXPECT_EQ(shown.GetParent(), &playlist);
        box.Close();
    });
    box.Show(IBusyBox::GoOn, "Running Script 'a'");
}

TEST_F(BusyBox, TheUserNeedNotWaitForWhatGoesOnWithoutThem)
{
    InDialog stop([&](wxDialog& shown) {
        InDialog stopInner([](wxDialog& inner) { Click(FindButton(inner, "Stop Waiting")); });
        box.Show(IBusyBox::GoOn, "Running Script 'b'");
        EXPECT_TRUE(box.IsShowing());
        Click(FindButton(shown, "Stop Waiting"));
    });
    box.Show(IBusyBox::GoOn, "Running Script 'a'");
    EXPECT_FALSE(box.IsShowing());
    EXPECT_THAT(events, IsEmpty());
}

TEST_F(BusyBox, KeepsAFailureForTheStartDialog)
{
    RunLater([&] { box.Abort("Please try again.", "Wrong password.", IBusyBox::GoOffline); });
    box.Show(IBusyBox::Quit, "Connecting...");
    EXPECT_THAT(events, ElementsAre("disconnect", "go offline"));
    EXPECT_EQ(box.GetPendingFailure().message, "Please try again.");
    EXPECT_EQ(box.GetPendingFailure().header, "Wrong password.");
    box.ClearPendingFailure();
    EXPECT_EQ(box.GetPendingFailure().message + box.GetPendingFailure().header, "");
}

TEST_F(BusyBox, TellsAFailureAtOnceWithoutAStartDialog)
{
    commandLine = true;
    RunLater([&] {
        InDialog alert([&](wxDialog& shown) {
            EXPECT_THAT(GetShownTexts(shown), HasSubstr("Wrong password."));
            PressOk(shown);
            events.push_back("told");
        });
        box.Abort("Please try again.", "Wrong password.", IBusyBox::Quit);
    });
    box.Show(IBusyBox::GoOffline, "Connecting...");
    EXPECT_THAT(events, ElementsAre("disconnect", "told", "quit"));
    EXPECT_EQ(box.GetPendingFailure().message, "");
}

TEST_F(BusyBox, GoesOffLineAfterTheUserHasReadOfALostConnection)
{
    RunLater([&] {
        InDialog failure([&](wxDialog& shown) {
            EXPECT_THAT(GetShownTexts(shown), HasSubstr("Connection Failure."));
            PressOk(shown);
            events.push_back("told");
        });
        box.ShowConnectionFailure(IBusyBox::GoOffline, "");
    });
    box.Show(IBusyBox::GoOffline, "Connecting...");
    EXPECT_THAT(events, ElementsAre("disconnect", "told", "go offline"));
}

TEST_F(BusyBox, EndsAfterTheMessageThatCameInFrontOfIt)
{
    struct InMessage : InDialog {
        explicit InMessage(std::function<void(wxDialog&)> act) : InDialog(std::move(act))
        {
            takesBusyBoxes = false;
        }
    };
    RunLater([&] {
        const InMessage message([&](wxDialog& shown) {
            box.Close();
            RunFor(100);
            EXPECT_TRUE(shown.IsModal());
            PressOk(shown);
        });
        QuorvaneMessageBox("The session has been closed by its creator.", "Session Closed");
    });
    box.Show(IBusyBox::GoOffline, "Exporting notes...");
    EXPECT_THAT(events, IsEmpty());
}

TEST_F(BusyBox, MakesRoomForAMessageWithoutConsequences)
{
    RunLater([&] {
        InDialog message(PressOk);
        box.ShowMessage("quorvane [options]", "Usage");
    });
    box.Show(IBusyBox::Quit, "Connecting...");
    EXPECT_THAT(events, IsEmpty());
}

TEST_F(BusyBox, DoesNotWaitForAnybodyWhenTheProgramQuits)
{
    quitting = true;
    box.Show(IBusyBox::Quit, "Connecting...");
    EXPECT_FALSE(box.IsShowing());

    quitting = false;
    RunLater([&] {
        quitting = true;
        box.Abort("", "", IBusyBox::Quit);
    });
    box.Show(IBusyBox::Quit, "Connecting...");
    EXPECT_THAT(events, ElementsAre("disconnect"));
}

TEST_F(BusyBox, EndsWhenItIsClosedBeforeItStandsOnTheScreen)
{
    wxFrame window(nullptr, wxID_ANY, wxString());
    window.Show();
    RunLater([&] { box.Close(); });
    box.Show(IBusyBox::GoOffline, "Connecting...");
    EXPECT_FALSE(box.IsShowing());
}

TEST_F(BusyBox, IsGivenUpWithoutAMessageWhenThereIsNone)
{
    commandLine = true;
    RunLater([&] { box.Abort("", "", IBusyBox::GoOffline); });
    box.Show(IBusyBox::GoOffline, "Connecting...");
    EXPECT_THAT(events, ElementsAre("disconnect", "go offline"));
}

TEST_F(BusyBox, ShownAboveAnotherIsEndedFirst)
{
    RunLater([&] {
        RunLater([&] { box.Close(); });
        box.Show(IBusyBox::GoOffline, "Running Script 'a'");
        events.push_back("script ended");
        EXPECT_TRUE(box.IsShowing());
        box.Close();
    });
    box.Show(IBusyBox::GoOffline, "Connecting...");
    EXPECT_FALSE(box.IsShowing());
    EXPECT_THAT(events, ElementsAre("script ended"));
}

TEST_F(BusyBox, ThatHasBeenClosedMayBeFollowedByAnotherBeforeItReturns)
{
    RunLater([&] {
        box.Close();
        RunLater([&] { box.Close(); });
        box.Show(IBusyBox::GoOffline, "Finalising session setup...");
        events.push_back("set up");
        EXPECT_FALSE(box.IsShowing());
    });
    box.Show(IBusyBox::GoOffline, "Connecting...");
    events.push_back("connected");
    EXPECT_THAT(events, ElementsAre("set up", "connected"));
}

} // namespace
