// People change the same things before they have heard of each other's changes, and all end with the same
// session.
#include "SimulatedRoom.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/GuiQueue.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionOperations.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/MovieAnnotations.h"
#include "common/tools/MovieDrawHandler.h"
#include "common/tools/TextBoxes.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <filesystem>
#include <random>

namespace
{

using Person = SimulatedParticipant;

/// Whoever has pressed the button over a picture draws there until they release it; only then the others get
/// the drawing.
const IDisplayEntry& Press(Person& person, FrameIdentifier place, std::unique_ptr<IDisplayEntry> drawing)
{
    // ChangeTextBox later asks whether an entry is hidden by a camera, so the drawing takes the
    // one its author has now.
    drawing->camera = person.state.GetCamera();
    // The id has to be read before the drawing is moved away in the next statement, and it is
    // noted as being in hand before AddDrawing runs.
    person.state.drawingsUnderWay.inHand = drawing->objectId;
    return AddDrawing(person.controller, place, std::move(drawing));
}

void Release(Person& person)
{
    // Takes the id out of the person's hand first, so that a second release does not finish the
    // same drawing again. ExpectAgreement and DoOne call this for people who may hold nothing.
    const std::string id = std::exchange(person.state.drawingsUnderWay.inHand, "");
    const IDisplayEntry* const drawing = person.state.FindDisplayEntry(id);
    if (drawing) // nobody has cleared the frame
        FinishDrawing(person.controller, *drawing);
}

/// Three people with three films, the first of which is shown.
struct Review {
    explicit Review(const TestHome& home) : home(home)
    {
        // The random test makes many reviews in one home. A session file left by the previous seed
        // would otherwise be opened by this one, and a seed would behave differently alone than
        // among others. Removing a file that is not there does no harm.
        std::filesystem::remove(home / "shared.qvj");
        for (int film = 0; film < 3; ++film)
            AddFilm(ann);
        Settle();
    }
    void AddFilm(Person& person, const std::vector<std::string>& groups = {})
    {
        // The counter gives every film of a review its own name, and as the name is also part of
        // the content, no two of these files are alike.
        const std::string name = "film" + std::to_string(films++) + ".mov";
        home.Put(name, "64 36 100 " + name);
        person.operations.AddMovies(home / name, {}, groups);
    }
    /// Everything arrives; at the room first what Ann has under way, then Ben's.
    void Settle()
    {
        // Hearing a line can make a person send another, so the rounds go on until one passes in
        // which nobody sent or heard anything. The exchange sets the flag to false at the start of
        // a round, and a line that moves sets it again.
        for (bool isMoving = true; std::exchange(isMoving, false);) {
            for (Person* const person : people)
                while (person->SendOne())
                    isMoving = true;
            for (Person* const person : people)
                while (person->HearOne())
                    isMoving = true;
        }
    }
    void ExpectAgreement()
    {
        // A drawing still in hand is unknown to the others, so it has to be released before the
        // sessions can be equal.
        for (Person* const person : people)
            Release(*person);
        Settle();
        // Two comparisons are enough for three people: if Ben and Cy both equal Ann, they equal
        // each other.
        EXPECT_EQ(ann.Dump(), ben.Dump());
        EXPECT_EQ(ann.Dump(), cy.Dump());
    }

    // Only a reference, so the home has to outlive the review.
    const TestHome& home;
    int films = 0;
    // Declared before the people, who are built with it, so it is also destroyed after them.
    SimulatedRoom room;
    Person ann{room, "ann"}, ben{room, "ben"}, cy{room, "cy"};
    // The order matters to the tests: Settle lets Ann send everything first, then Ben, then Cy,
    // which decides whose change reaches the room last.
    const std::array<Person*, 3> people = {&ann, &ben, &cy};
};

std::string Draw(Person& person, FrameIdentifier place, std::unique_ptr<IDisplayEntry> drawing)
{
    // Copies the id, because the entry that Press returns may be gone once the drawing is
    // released.
    const std::string id = Press(person, place, std::move(drawing)).objectId;
    Release(person);
    return id;
}

std::unique_ptr<IDisplayEntry> MakeCircle(Person& person)
{
    return std::make_unique<CircleDisplayEntry>(person.state.ownUserId.Copy(), QVBox2<float>{0, 0, 1, 1},
                                                255);
}

std::string DrawCircle(Person& person, FrameIdentifier place)
{
    return Draw(person, place, MakeCircle(person));
}

/// One person who does whatever comes to mind, with few items, frames and names, so that people meet.
class RandomChanges
{
public:
    // Made afresh for a single change. The generator is shared with the test and lives on, so the
    // next change continues its sequence instead of repeating it.
    RandomChanges(Review& review, Person& person, std::mt19937& random)
        : review(review), person(person), random(random)
    {
    }

    void DoOne()
    {
        // Ends a drawing that Annotate has left in hand, so that a person holds one at most.
        Release(person);
        const std::vector<MovieIndex> order = state.playList.GetPlayList();
        // Others may have removed every item. Below would then divide by zero, so a film is added
        // instead.
        if (order.empty())
            return review.AddFilm(person);
        const MovieIndex movie = order[Below(order.size())];
        switch (Below(6)) {
        case 0:
            return Play(movie);
        case 1:
            return Look(movie);
        case 2:
            return Arrange(movie, order);
        case 3:
            return ChangeTextBox({order.front(), 0});
        default:
            // Cases 4 and 5 both come here. Three times in four the place is on the first item,
            // and the comparison gives frame 1 once in four and frame 0 otherwise, so drawings of
            // different people often share a frame.
            return Annotate({Below(4) ? order.front() : movie, Below(4) == 0});
        }
    }

private:
    // Gives 0 to limit - 1. The limit must not be 0.
    int Below(size_t limit) { return static_cast<int>(random() % limit); }
    // Eighths from 0.125 to 1, never 0: a draw of 3 gives 4 / 8 = 0.5. They are exact in a float
    // and need no more than three decimals, so writing them into a line need not change them.
    float Part() { return static_cast<float>(1 + Below(8)) / 8; }
    // Four separate draws, so opposite edges may be in either order or coincide.
    QVBox2<float> Box() { return {Part(), Part(), Part(), Part()}; }

    void Play(MovieIndex movie)
    {
        // 6 and 7 have no case of their own and select the item, as does nothing else here.
        switch (Below(13)) {
        case 10:
            return Below(2) ? operations.GoToNextMediaFileInGroup()
                            : operations.GoToPreviousMediaFileInGroup();
        case 11:
            return Below(2) ? operations.GoToNextAnnotation() : operations.GoToPreviousAnnotation();
        case 12:
            return Below(2) ? operations.GoToNextMediaFileInSequence()
                            : operations.GoToPreviousMediaFileInSequence();
        case 0:
            // Either a rate that has no exact decimal form or a standstill, at frame 0, 45 or 90.
            return operations.SetPlayState(Below(2) ? 25.f / 24 : 0, 45 * Below(3));
        case 8:
            return operations.Play(Below(2));
        case 9:
            return LoseOrFindFile(movie);
        case 1:
            return operations.SetPlaybackRate(movie, Part());
        case 2:
            return operations.SetLooping(Below(2));
        case 3:
            // The start is 0 to 2 and the end 50 to 52, so the range is never reversed.
            return operations.SetMoviePlayRange(Below(3), 50 + Below(3), Below(2));
        case 4:
            return operations.SetMovieHandles(movie, Below(3), Below(3));
        case 5:
            return Below(2) ? operations.ResetAllFramePositions() : operations.GoToNextMediaFile();
        default:
            return operations.SelectMovie(movie);
        }
    }

    void LoseOrFindFile(MovieIndex movie)
    {
        const std::string name = state.playList.GetEntry(movie).fileName;
        // An empty full path means that the item has no file at present. So the first call takes
        // the file away, and a later one for the same item offers the file of that name in the
        // home again.
        if (!state.playList.GetEntry(movie).fullPathFileName.empty())
            operations.UnlocateMovie(movie);
        else
            person.controller.GetLocator().GiveFile(movie, review.home / name);
    }

    void Look(MovieIndex movie)
    {
        MovieMask mask;
        mask.SetEnabled(Below(2));
        // Half of the masks are square, the others 0.125 to 1 wide for a height of 1.
        mask.SetRatio(Below(2) ? Part() : 1, 1);
        mask.SetApplyToAllMovies(Below(4) == 0);
        switch (Below(15)) {
        case 14:
            return operations.ApplyAspectToAllMovies(
                {.sourceWidth = Part(), .applyToAllMovies = Below(2) == 0});
        case 0:
            return operations.SetColourSettings(
                movie, {.applyColourGradingChangesToAllMovies = Below(4) == 0, .gamma = Part()});
        case 1:
            return operations.SetMovieMask(movie, mask);
        case 2:
            return operations.SetMovieAspect(movie, {.sourceWidth = Part(), .enabled = Below(4) > 0});
        case 3:
            return operations.SetMovieZoom(movie, {Part()});
        case 4:
            return operations.SetMovieMirrored(movie, Below(2), Below(2));
        case 5:
            return operations.Set360Camera(movie, Part(), Part(), 80 + Below(2));
        case 6:
            return operations.Set360Settings(Below(3) == 0, 90);
        case 7:
            return operations.SetCompareMode(Below(2) ? CompareMode_Stacked : CompareMode_SideBySide, Part());
        case 8:
            return operations.SetGhosting(Below(2), 1, 1);
        case 9:
            return operations.SetStereoDisplaySettings({Part(), Part()});
        case 12:
            return operations.SetStereoEnabled(Below(2));
        case 13: // beside another one
            return operations.LinkMovies(state.currentMovieIndex, movie);
        case 10:
            return operations.SetMovieUserData(movie, std::to_string(Below(3)));
        default:
            return operations.SetSessionUserData(std::to_string(Below(3)));
        }
    }

    // Takes its own copy of the order, since it rearranges it. The copy must hold at least one
    // item, which DoOne has made sure of.
    void Arrange(MovieIndex movie, std::vector<MovieIndex> order)
    {
        // One name in three holds a semicolon, the character that also separates the fields of a
        // line.
        const std::string group = Below(3) ? "day 1" : "day;2";
        // Swaps the last item with a random one, which may be itself; then the order stays as it
        // was.
        std::swap(order.back(), order[Below(order.size())]);
        switch (Below(18)) {
        case 12:
            return ArrangeSequence(movie, order);
        case 13:
            // Changes this person's play list directly and not through the operations. A group
            // that does not exist is not chosen; the name is then empty.
            return state.playList.SetCurrentGroupName(state.playList.GroupExists(group) && Below(2) ? group
                                                                                                    : "");
        case 14:
            return operations.SortByName(Below(2));
        case 15:
            return operations.RemoveMovies({order.front(), movie});
        // Both may be the same item, so a removal can name one twice.
        case 16:
            return operations.AddMoviesToGroup(group, order);
        case 17:
            // The casts give both branches the type void, as the two calls return different types.
            // Opening can come before anybody has saved, when there is no such file.
            return Below(3) ? static_cast<void>(operations.SaveSession(review.home / "shared.qvj"))
                            : static_cast<void>(operations.OpenSessionFile(review.home / "shared.qvj"));
        case 0:
        case 1:
            // Adds the group whether or not it exists already, so two people can create the same
            // one at the same moment.
            operations.AddPlaylistGroup(group);
            return operations.AddMoviesToGroup(group, {movie});
        case 2:
            return static_cast<void>(operations.AddPlaylistGroup(group));
        case 3:
            return operations.SetPlaylistGroup(group, {movie});
        case 4:
            return operations.RemovePlaylistGroup(group);
        case 5:
            return operations.LinkMovies(movie, order.back());
        case 6:
            return operations.UnlinkMovie(movie);
        case 7:
            return Reorder(order);
        case 8:
            return person.controller.SetDrawingControl(Below(2));
        case 9:
            return person.controller.SetGuestControl(Below(2));
        case 10:
            return person.controller.SetExportingEncryptedMediaLocked(Below(2));
        default:
            return Below(2) ? person.controller.GetOperations().RemoveMovie(movie)
                            : review.AddFilm(person, {group});
        }
    }

    /// As somebody does who sees the chosen group alone.
    void Reorder(std::vector<MovieIndex> order)
    {
        // With a group chosen, the new order names the members of that group alone, shuffled.
        // Otherwise it is the whole list with the one swap that Arrange has made.
        if (const std::string shown = state.playList.GetCurrentGroupName(); !shown.empty()) {
            order = state.playList.GetGroupMovieIndexes(shown, true);
            std::shuffle(order.begin(), order.end(), random);
        }
        operations.SetOrder(order);
    }

    void ArrangeSequence(MovieIndex movie, const std::vector<MovieIndex>& order)
    {
        // Comes first because the names below are put together from these checksums.
        state.playList.UpdateAllSequenceCrcs();
        std::string members;
        // Skips sequences themselves and items without a checksum. With checksums A and B the name
        // becomes "reel0.refA,B.ref". If the list has a single item it is both first and last, and
        // is named twice.
        for (const MovieIndex member : {order.front(), order.back()})
            if (const LockedEntry item = state.playList.GetLockedEntry(member);
                !item->IsRefFile() && !item->sequenceCrc.empty())
                members += (members.empty() ? "" : ",") + item->sequenceCrc;
        // Without members there is nothing to name.
        if (members.empty())
            return;
        const std::string name = "reel" + std::to_string(Below(2)) + ".ref" + members + ".ref";
        // A sequence gets the new name in place; for another item a new sequence is added to the
        // list and the item stays as it is.
        if (state.playList.GetLockedEntry(movie)->IsRefFile())
            operations.SetSequenceName(movie, name);
        else
            operations.AddMovies(JoinPath(GetTempDirectory(), name), {}, {});
    }

    void Annotate(FrameIdentifier place)
    {
        if (state.playList.GetLockedEntry(place.movieIndex)->IsRefFile())
            return; // its films have the drawings
        const std::string author = state.ownUserId.Copy();
        switch (Below(10)) {
        case 9:
            // Works on the item that this person is looking at, which need not be the one in
            // place.
            return operations.ClearAllFramesOnCurrentFile(Below(2));
        case 0: // released with the next change: lines of the others come in between
            return static_cast<void>(Press(person, place, MakeCircle(person)));
        case 1:
            return Stroke(place, std::make_unique<LineDisplayEntry>(author, 0.f, 0.f, 255, 2.f));
        case 2:
            return Stroke(place, std::make_unique<EraseDisplayEntry>(author, 0.f, 0.f, 0xffffffff, 2.f));
        case 3:
        case 4:
            return static_cast<void>(
                Draw(person, place, std::make_unique<TextDisplayEntry>(author, Box(), 1, 2, "new")));
        case 5:
        case 6:
            return operations.Undo(place.movieIndex, place.frame);
        case 7:
            return operations.Redo(place.movieIndex, place.frame);
        default:
            return operations.ClearFrame(place.movieIndex, place.frame);
        }
    }

    /// Its points travel one by one, between the lines of the others.
    void Stroke(FrameIdentifier place, std::unique_ptr<LineDisplayEntry> stroke)
    {
        // Two points are enough for a stroke that can be cut off between them by what others send.
        stroke->AddPoint({0, 0, 1}, false);
        stroke->AddPoint({Part(), 0.5f, 1}, false);
        Draw(person, place, std::move(stroke));
    }

    /// Anybody's.
    void ChangeTextBox(FrameIdentifier place)
    {
        auto textBoxes = state.GetDisplayStore()->GetFrameEntries(place.movieIndex, place.frame);
        // Keeps the text boxes that this person's camera shows, whoever wrote them.
        std::erase_if(textBoxes, [&](const IDisplayEntry* entry) {
            return !EntryAs<TextDisplayEntry>(entry) || entry->IsHiddenByCamera(state.GetCamera());
        });
        // Without a text box to change, something is drawn or undone there instead, so the step is
        // not wasted.
        if (textBoxes.empty())
            return Annotate(place);
        const IDisplayEntry& textBox = *textBoxes[Below(textBoxes.size())];
        // A copy, because some of the cases below remove the entry that it is read from.
        const std::string id = textBox.objectId;
        const QVBox2<float> box = Box();
        switch (Below(5)) {
        case 0:
            EditTextBox(person.controller, id,
                        [&](TextDisplayEntry& typed) { typed.SetText(std::to_string(Below(9))); });
            return;
        case 1:
            // The other cases leave it to a helper to change the store and tell the room. Here
            // both halves are done by hand: without the first this person would keep the old box,
            // without the second the others would.
            state.GetDisplayStore()->Edit<TextDisplayEntry>(id)->box = box;
            return person.session.sender.SendTextUpdatePosition(state.roomAddress, id, box);
        case 2:
            return BringTextBoxToFront(person.controller, id);
        case 3:
            return DeleteTextBox(person.controller, id);
        default:
            // Takes away what the box was linked to before the new arrow is linked to it. The link
            // is read from the entry here, before anything is changed.
            RemoveDrawing(person.controller, textBox.linkId);
            auto arrow = std::make_unique<ArrowDisplayEntry>(state.ownUserId.Copy(), box, 255, 0);
            arrow->linkId = id;
            Draw(person, place, std::move(arrow));
        }
    }

    Review& review;
    Person& person;
    std::mt19937& random;
    // These two are shortcuts into person, which has to be declared before them to be set by then.
    SessionOperations& operations = person.operations;
    SessionState& state = person.state;
};

class SameMoment : public testing::Test
{
protected:
    SameMoment()
    {
        GuiQueue::Start([] {});
    }
    // Sequences added by ArrangeSequence have their paths in the temporary directory.
    ~SameMoment() override { DeleteTempDirectory(); }
    const TestHome home;
};

// The parameter is the first seed of a case.
class SameMomentAtRandom : public SameMoment, public testing::WithParamInterface<int>
{
};

// Serves as the length of a case and as the step between cases, so that they neither overlap nor
// leave a seed out.
constexpr int seedsInACase = 25;

} // namespace

TEST_F(SameMoment, TheLastChoiceOfAnItemHolds)
{
    Review review(home);
    // Both start at item 0. Ann goes on to 1, Ben goes back past the start to 2, and as his line
    // reaches the room after hers, 2 holds.
    review.ann.operations.GoToNextMediaFile();
    review.ben.operations.GoToPreviousMediaFile();
    review.ExpectAgreement();
    EXPECT_EQ(review.ann.state.currentMovieIndex.load(), 2);
}

TEST_F(SameMoment, ALateEchoDropsNoMemberOfAGroup)
{
    Review review(home);
    Person& ann = review.ann;
    ann.operations.AddPlaylistGroup("day");
    ann.operations.AddMoviesToGroup("day", {0});
    while (ann.SendOne()) {
    }
    // Item 1 is added after the lines for item 0 have left and before their echo is heard. An echo
    // that put the group back to what it was when sent would lose item 1.
    ann.operations.AddMoviesToGroup("day", {1});
    while (ann.HearOne()) {
    }
    ann.operations.AddMoviesToGroup("day", {2});
    review.ExpectAgreement();
    EXPECT_EQ(review.ben.state.playList.GetGroupMovieIndexes("day", false), (MovieIndexes{0, 1, 2}));
}

/// The group has the first item; two people add the next ones before they hear of each other.
static void AddToOneGroupAtOnce(Review& review)
{
    review.ann.operations.AddPlaylistGroup("day");
    review.ann.operations.AddMoviesToGroup("day", {0});
    review.Settle();
    // Nothing is sent from here on, so on return Ann's group holds 0 and 1, Ben's 0 and 2, and the
    // room knows of item 0 alone.
    review.ann.operations.AddMoviesToGroup("day", {1});
    review.ben.operations.AddMoviesToGroup("day", {2});
}

TEST_F(SameMoment, WhatTwoPeopleAddToAGroupStaysInIt)
{
    Review review(home);
    AddToOneGroupAtOnce(review);
    review.ExpectAgreement();
    const auto getMembers = [&] { return review.cy.state.playList.GetGroupMovieIndexes("day", false); };
    // Who comes first in the group is left open here; what counts is that nobody is lost.
    EXPECT_THAT(getMembers(), testing::UnorderedElementsAreArray(MovieIndexes{0, 1, 2}));

    // Items 0 and 2 are members already, and for them this call is expected to take them out,
    // which leaves 1.
    review.ben.operations.SetPlaylistGroup("day", {0, 2});
    review.ExpectAgreement();
    EXPECT_EQ(getMembers(), MovieIndexes{1}) << "what is taken out stays out";
    // Removed and made again before anybody hears of either. Item 1 of the old group must not turn
    // up in the new one.
    review.ann.operations.RemovePlaylistGroup("day");
    review.ann.operations.AddPlaylistGroup("day");
    review.ann.operations.AddMoviesToGroup("day", {2});
    review.ExpectAgreement();
    EXPECT_EQ(getMembers(), MovieIndexes{2}) << "a new group of that name";
}

TEST_F(SameMoment, WhoRemovesAnItemKeepsWhatOthersAddToItsGroup)
{
    Review review(home);
    AddToOneGroupAtOnce(review);
    // Ben sends once Ann has nothing left, since the right side is tried only when the left fails.
    // Nobody hears anything yet, so Cy removes the item without knowing that it is in the group.
    while (review.ann.SendOne() || review.ben.SendOne()) {
    }
    review.cy.operations.RemoveMovie(2);
    review.ExpectAgreement();
    EXPECT_EQ(review.cy.state.playList.GetGroupMovieIndexes("day", false), (MovieIndexes{0, 1}));
}

TEST_F(SameMoment, TwoPeopleBringFilmsIntoOneGroup)
{
    Review review(home);
    review.ann.operations.AddPlaylistGroup("day");
    review.Settle();
    for (int film = 0; film < 4; ++film) // the next ones, while the first are still being put there
        for (Person* const person : {&review.ann, &review.ben}) {
            review.AddFilm(*person, {"day"});
            // With one line sent and at most two heard per film, both lag behind, and each new
            // film is added to a group the other sees differently. Four rounds of two people make
            // the eight members expected below.
            person->SendOne();
            person->HearOne();
            person->HearOne();
        }
    review.ExpectAgreement();
    EXPECT_EQ(review.cy.state.playList.GetGroupMovieIndexes("day", true).size(), 8u);
}

TEST_F(SameMoment, ClearingTakesWhatTheRoomHadBeforeItAndNothingElse)
{
    Review review(home);
    // None of the three has heard of the others. The room gets Ann's circle, Ben's clearing and
    // Cy's circle in this order, so the clearing takes the first, which Ben had not seen, and
    // spares the last.
    const std::string before = DrawCircle(review.ann, {0, 5});
    review.ben.operations.ClearFrame(0, 5);
    const std::string after = DrawCircle(review.cy, {0, 5});
    review.ExpectAgreement();
    EXPECT_FALSE(review.ben.state.FindDisplayEntry(before));
    EXPECT_TRUE(review.cy.state.FindDisplayEntry(after));
    EXPECT_TRUE(review.cy.state.CanUndo({0, 5}));
}

TEST_F(SameMoment, AStrokeThatTwoPeopleBringLengthensNoOther)
{
    Review review(home);
    const auto draw = [](Person& person, const std::string& id) {
        auto stroke =
            std::make_unique<LineDisplayEntry>(person.state.ownUserId.Copy(), 0.f, 0.f, 255, 2.f, id);
        stroke->AddPoint({0, 0, 1}, false);
        stroke->AddPoint({0.5f, 0.5f, 1}, false);
        Draw(person, {0, 5}, std::move(stroke));
    };
    draw(review.ann, "first");
    review.Settle();
    // Both bring a stroke with the same id and the same points. If the points of the second copy
    // were added to the stroke at hand, "first" or "saved" could grow for some people and not for
    // others.
    for (Person* const person : {&review.ann, &review.ben}) // both open the same session file
        draw(*person, "saved");
    review.ExpectAgreement();
}

TEST_F(SameMoment, ADrawingThatLeftWithItsItemCanComeBack)
{
    Review review(home);
    const std::string id = DrawCircle(review.ann, {2, 5});
    review.ben.operations.RemoveMovie(2);
    // Ben's removal is sent ahead of Ann's circle, which therefore reaches the room for an item
    // that is already gone.
    while (review.ben.SendOne()) {
    }
    review.Settle();
    const QVBox2<float> box = {0, 0, 1, 1};
    // The same id on another item: whatever is remembered of the lost circle must not keep this
    // one from anybody.
    Draw(review.ben, {0, 5}, // somebody's session file has it
         std::make_unique<CircleDisplayEntry>(review.ben.state.ownUserId.Copy(), box, 255, id));
    review.ExpectAgreement();
}

TEST_F(SameMoment, ANoteFromASessionFileFindsItsArrowForEverybody)
{
    Review review(home);
    const QVBox2<float> box = {0.2f, 0.2f, 0.4f, 0.4f};
    Person &ann = review.ann, &ben = review.ben;
    const std::string author = ann.state.ownUserId.Copy();
    const std::string note = Draw(ann, {0, 5}, std::make_unique<TextDisplayEntry>(author, box, 1, 2, "here"));
    review.Settle();
    auto attached = std::make_unique<ArrowDisplayEntry>(ben.state.ownUserId.Copy(), box, 255, 0);
    // The arrow names the note, but the note does not name the arrow until the saved one below
    // comes in.
    attached->linkId = note;
    const std::string arrow = Draw(ben, {0, 5}, std::move(attached));
    review.Settle();
    ann.operations.Undo(0, 5);
    review.ExpectAgreement();

    MovieAnnotations saved;
    // Has the id of the note that was undone, so it returns as the same drawing and the arrow's
    // link fits again.
    saved.drawings[5].push_back(std::make_unique<TextDisplayEntry>(author, box, 1, 2, "here", note));
    saved.drawings[5].back()->linkId = arrow;
    ann.operations.ApplyNewMovies(0, saved);
    review.ExpectAgreement();
    EXPECT_EQ(review.cy.state.FindDisplayEntry(arrow)->linkId, note);
}

TEST_F(SameMoment, ADrawingOfADamagedFileMayNameItself)
{
    Review review(home);
    MovieAnnotations saved;
    // Two arrows with one id, the second of which is linked to itself. Following links without a
    // stop would not come to an end here.
    for (const char* const link : {"", "same"}) {
        saved.drawings[5].push_back(std::make_unique<ArrowDisplayEntry>(
            review.ann.state.ownUserId.Copy(), QVBox2<float>{0.2f, 0.2f, 0.4f, 0.4f}, 255, 0, "same"));
        saved.drawings[5].back()->linkId = link;
    }
    review.ann.operations.ApplyNewMovies(0, saved);
    review.ExpectAgreement();
}

TEST_F(SameMoment, WhatHasNoMediaYetEndsNoComparison)
{
    Review review(home);
    AddMovieOptions options;
    options.fileName = "awaited.mov";
    options.keepWhenMissing = true;
    review.ann.operations.AddMovies("", options, {});
    review.ann.operations.LinkMovies(0, 1);
    review.Settle();
    // Item 3 is the awaited one, as the three films are 0 to 2. The comparison of 0 and 1 is known
    // to everybody by now.
    review.ann.operations.LinkMovies(0, 3);
    review.ExpectAgreement();
}

TEST_F(SameMoment, WhoReturnsFindsWhatTheyLeft)
{
    Review review(home);
    Person& ben = review.ben;
    const std::string undone = DrawCircle(ben, {0, 5});
    ben.operations.Undo(0, 5);
    ben.operations.AddPlaylistGroup("day");
    ben.operations.SetMovieMirrored(1, true, false);
    ben.operations.SelectMovie(1);
    // Ben joins again without having settled first, so this covers changes that nobody has heard
    // of yet.
    ben.Join();
    review.ExpectAgreement();
    EXPECT_FALSE(ben.state.FindDisplayEntry(undone));
    EXPECT_TRUE(ben.state.playList.GroupExists("day") && ben.state.playList.GetEntry(1).enableFlip);
}

/// As the guide says: save, join again, open the saved file.
TEST_F(SameMoment, WhatABrokenConnectionHasCutOffBecomesWhole)
{
    Review review(home);
    Person &ann = review.ann, &ben = review.ben;
    const std::string author = ann.state.ownUserId.Copy();
    const auto write = [](Person& person, const std::string& id, const std::string& text) {
        EditTextBox(person.controller, id, [&](TextDisplayEntry& typed) { typed.SetText(text); });
    };
    const auto addTextBox = [&](const std::string& text) {
        const std::string id = Draw(
            ann, {0, 5}, std::make_unique<TextDisplayEntry>(author, QVBox2<float>{0, 1, 1, 0}, 1, 2, ""));
        write(ann, id, text);
        return id;
    };
    const std::string typed = addTextBox("please "), answered = addTextBox("red?"), empty = addTextBox("");
    review.Settle();
    // One line goes out, so the room has "please w" while Ann has had no echo of it.
    write(ann, typed, "please w");
    ann.SendOne(); // and never hears of it
    const auto draw = [&](std::unique_ptr<LineDisplayEntry> stroke) {
        // Nine points from 0.1234996 to 0.6234996. With three decimals the first is 0.123, so what
        // the room holds is close to what was drawn but not equal to it.
        for (int point = 0; point < 9; ++point)
            stroke->AddPoint({0.1234996f + 0.0625f * static_cast<float>(point), 0.5f, 1}, false);
        return Draw(ann, {0, 5}, std::move(stroke));
    };
    const std::string line =
        draw(std::make_unique<LineDisplayEntry>(author, 0.1234996f, 0.5f, 0x800000ff, 2.f));
    // Too few for the whole stroke: the others get its beginning and the rest stays behind.
    for (int sent = 0; sent < 5; ++sent)
        ann.SendOne();
    ann.LoseConnection();
    // Goes over the same points as the line, so it can serve below as the measure of the complete
    // stroke.
    const std::string eraser =
        draw(std::make_unique<EraseDisplayEntry>(author, 0.1234996f, 0.5f, 0xffffffff, 2.f));
    write(ann, typed, "please warmer");
    write(ann, answered, "red? or blue?");
    write(ann, empty, "darker\n\"here\"");
    ASSERT_TRUE(ann.operations.SaveSession(home / "alone.qvj"));
    ann.LoseConnection();

    write(ben, answered, "yes, red");
    const auto erase = [&] {
        return Draw(
            ben, {0, 5},
            std::make_unique<EraseDisplayEntry>(ben.state.ownUserId.Copy(), 0.5f, 0.5f, 0xffffffff, 2.f));
    };
    // Ben erases, draws and erases again while Ann is away. Where these three end up among her
    // strokes is checked at the end.
    const std::string removal = erase(), answer = DrawCircle(ben, {0, 5}), correction = erase();
    while (ben.SendOne()) {
    }
    // Ben has the box open for typing, which the text arriving from Ann's file must not end.
    ben.state.GetDisplayStore()->Edit<TextDisplayEntry>(typed)->editing = true;
    ann.Join();
    // Opening the file a second time must add nothing, neither a second rest of the line nor
    // another eraser.
    for (int time = 0; time < 2; ++time) {
        ASSERT_EQ(ann.operations.OpenSessionFile(home / "alone.qvj"), SessionFileResult::Read);
        ann.operations.FinishOpening();
        review.ExpectAgreement();
    }
    // Cy joins afresh and the checks below read his store, so they also cover what the room hands
    // to a newcomer.
    review.cy.Join();
    review.ExpectAgreement();

    const LockedStore store = review.cy.state.GetDisplayStore();
    // Ann's later text wins where it carries on from what the room has. Where Ben has changed the
    // text in the meantime his stays, and the box that was empty is filled.
    EXPECT_EQ(store->Find<TextDisplayEntry>(typed)->GetText(), "please warmer");
    EXPECT_TRUE(ben.state.GetDisplayStore()->Find<TextDisplayEntry>(typed)->editing) << "he types there, too";
    EXPECT_EQ(store->Find<TextDisplayEntry>(answered)->GetText(), "yes, red");
    EXPECT_EQ(store->Find<TextDisplayEntry>(empty)->GetText(), "darker\n\"here\"");
    std::vector<std::string> order;
    for (const IDisplayEntry* const entry : store->GetFrameEntries(0, 5))
        if (!EntryAs<TextDisplayEntry>(entry))
            order.push_back(entry->objectId);
    // Ben's first eraser covers the part of the line that had arrived, so it stands before the
    // rest, which comes in later under an id of its own.
    ASSERT_THAT(order, testing::ElementsAre(line, removal, line + "-rest", eraser, answer, correction))
        << "her eraser spares what he has drawn meanwhile";
    const std::vector<StrokePoint>&begun = store->Find<LineDisplayEntry>(line)->GetPoints(),
          &rest = store->Find<LineDisplayEntry>(line + "-rest")->GetPoints(),
          &whole = store->Find<LineDisplayEntry>(eraser)->GetPoints();
    // The two parts meet in one point. One copy has been through the room and lost decimals on the
    // way, hence the tolerance.
    EXPECT_NEAR(begun.back().x, rest.front().x, 0.0011);
    EXPECT_EQ(rest.back(), whole.back());
    // For example, if 4 of the 9 points had arrived, the rest has 6, as one is in both. With the
    // doubled starts that is 5 + 7 = 12, against 9 + 1 = 10 for the whole.
    EXPECT_EQ(begun.size() + rest.size(), whole.size() + 2) << "they share one, and each begins twice";
}

TEST_F(SameMoment, TheEchoOfAnOddRateDoesNotPutTheFilmBack)
{
    Review review(home);
    review.ann.operations.SetPlayState(25.f / 24, 10);
    // The film has moved on from 10 to 14 when the echo arrives. 25 / 24 is 1.041666 and so on, so
    // the rate read from the line may differ from the one set; taking that for somebody's change
    // would set the frame back to 10.
    review.ann.session.view.frame = 14;
    review.Settle();
    EXPECT_EQ(review.ann.session.view.frame, 14);
}

TEST_F(SameMoment, ASquareMaskIsSwitchedOffForEverybody)
{
    Review review(home);
    MovieMask square;
    for (const bool on : {true, false}) {
        square.SetEnabled(on);
        // The ratio is the same both times, so the switch alone has to be noticed and passed on.
        review.ann.operations.SetMovieMask(0, square);
        review.ExpectAgreement();
    }
}

TEST_F(SameMoment, TheLastNameOfASequenceHolds)
{
    Review review(home);
    // Written into each play list directly, so item 1 is a sequence for everybody without a line
    // being sent.
    for (Person* const person : review.people)
        StoredItem(person->state.playList, 1).fileName = "all.ref";
    review.ann.operations.SetSequenceName(1, "day.refA,B.ref");
    review.ben.operations.SetSequenceName(1, "night.refB.ref");
    // Ann's call comes last in time, but both of her lines reach the room ahead of Ben's, so his
    // name holds.
    review.ann.operations.SetSequenceName(1, "noon.refA.ref");
    review.ExpectAgreement();
    EXPECT_EQ(review.ann.state.playList.GetEntry(1).fileName, "night.refB.ref");
}

TEST_F(SameMoment, NewFilmsOfASequenceEndThePlayRangeThatWasSetBefore)
{
    Review review(home);
    for (Person* const person : review.people)
        StoredItem(person->state.playList, 1).fileName = "all.refA.ref";
    review.ann.operations.SelectMovie(1);
    review.Settle();
    // Item 1 carries its name from case to case. First Ben's range follows Ann's new films and
    // stays, then Ben's new films follow Ann's range and end it, giving -1. In the last case the
    // name changes but the film is still B, so the range stays.
    const struct {
        Person &editor, &other;
        const char* name;
        int inFrame;
    } cases[] = {{review.ann, review.ben, "all.refA,B.ref", 5}, // what Ann does reaches the room first
                 {review.ben, review.ann, "all.refB.ref", -1},
                 {review.ben, review.ann, "cut.refB.ref", 5}};
    for (const auto& [editor, other, name, inFrame] : cases) {
        editor.operations.SetSequenceName(1, name);
        other.operations.SetMoviePlayRange(5, 20, true);
        review.ExpectAgreement();
        EXPECT_EQ(review.cy.state.playList.GetEntry(1).inFrame, inFrame) << name;
    }
}

TEST_F(SameMoment, TheLastFileForAnItemTellsItsHash)
{
    Review review(home);
    AddMovieOptions options;
    options.fileName = "from a tracker.mov";
    options.keepWhenMissing = true;
    review.ann.operations.AddMovies("", options, {});
    review.Settle();
    for (Person* const person : {&review.ann, &review.ben}) {
        // The content includes the name, so the two files have different fingerprints. Ben's
        // choice reaches the room second, and Ann must end up with the hash of his file instead of
        // her own.
        home.Put(person->name, "64 36 100 " + person->name);
        EXPECT_TRUE(person->controller.GetLocator().GiveFile(3, home / person->name));
    }
    review.ExpectAgreement();
    EXPECT_EQ(review.ann.state.playList.GetEntry(3).hash, ComputeFileFingerprint(home / "ben"));
}

TEST_P(SameMomentAtRandom, AllEndWithTheSameSession)
{
    for (int seed = GetParam(); seed < GetParam() + seedsInACase && !HasFailure(); ++seed) {
        // A new generator for each seed, so a seed that fails can be run without those before it.
        std::mt19937 random(seed);
        Review review(home);
        const size_t longestBurst = 2 + seed % 12; // short ones let the lines pile up
        for (int step = 1; step <= 300 && !HasFailure(); ++step) {
            Person& person = *review.people[random() % 3];
            // Of 100 steps about 45 are changes, 20 send, 34 hear and one joins again, half of the
            // time after losing the connection. A burst is all sending or all hearing, as the kind
            // is drawn once for it.
            const unsigned kind = random() % 100;
            if (kind < 45)
                RandomChanges(review, person, random).DoOne();
            else if (kind < 99)
                for (size_t count = random() % longestBurst; count > 0; --count)
                    kind < 65 ? person.SendOne() : person.HearOne();
            else {
                if (random() % 2)
                    person.LoseConnection();
                person.Join();
            }
            if (step % 30 == 0) // often, or later changes would cover what has gone wrong
                review.ExpectAgreement();
        }
        if (!HasFailure())
            continue;
        // After a failure, the lines in the room's history are shown together with the seed.
        std::string history;
        for (const SimulatedRoom::Line& line : review.room.history)
            history += line.author + ": " + line.text + "\n";
        FAIL() << "seed " << seed << "\n" << history;
    }
}

// Gives eight cases that start at 0, 25 and so on up to 175; the end of the range, 200, is not
// included.
INSTANTIATE_TEST_SUITE_P(Seeds, SameMomentAtRandom, testing::Range(0, 200, seedsInACase));
