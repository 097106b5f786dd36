#include "common/operations/Rights.h"
#include "tests/common/operations/TestSession.h"

using Rights = TestSession;

TEST_F(Rights, LocksHoldForGuestsInAnOpenRoomOnly)
{
    state.guestsLocked = state.drawingLocked = true;
    EXPECT_TRUE(MayChangePlaylist(state) && MayDraw(state)) << "the owner";
    state.isOwner = false;
    EXPECT_FALSE(MayControl(state) || MayChangePlaylist(state) || MayDraw(state));
    state.phase = SessionPhase::Local;
    EXPECT_TRUE(MayChangePlaylist(state) && MayDraw(state));
    state.phase = SessionPhase::Closed;
    EXPECT_TRUE(MayControl(state) && MayDraw(state) && !MayChangePlaylist(state));
    state.phase = SessionPhase::Unheard;
    EXPECT_FALSE(MayControl(state) || MayDraw(state));
}

TEST_F(Rights, WhoeverIsLockedOutStopsNobodyWhenTheirFilmEnds)
{
    AddItems(1);
    state.isOwner = false;
    for (const bool isLocked : {true, false}) {
        state.guestsLocked = isLocked;
        operations.SetPlayState(1, 0);
        Clear();
        operations.EndPlayback(9);
        EXPECT_EQ(Sent().size(), isLocked ? 0u : 1u);
    }
}

TEST_F(Rights, NobodyDrawsOnAFilmThatRunsWithoutItsDrawings)
{
    Preferences::GetInstance()->DisplayDrawingsWhilstPlaying = false;
    for (const float speed : {1.f, -1.f, 0.f}) {
        view.speed = speed;
        EXPECT_EQ(MayDrawNow(controller), speed == 0) << speed;
    }
}

TEST_F(Rights, GuestsExportEncryptedMediaOnlyWhenTheOwnerAllowsIt)
{
    AddItems(2);
    Item(1).mediaKind = MediaKind_EncryptedMovie;
    EXPECT_TRUE(MayExport(state, 1));
    state.isOwner = false;
    EXPECT_TRUE(MayExport(state, 0) && !MayExport(state, 1));
    Say("LOCK_EXPORTING_ENCRYPTED_MEDIA;0");
    EXPECT_TRUE(MayExport(state, 1));
}
