// The window hears of this user's changes to drawings as it does of a colleague's.
#include "common/annotations/TextDisplayEntry.h"
#include "common/tools/MovieDrawHandler.h"
#include "common/tools/TextBoxes.h"
#include "tests/common/operations/TestSession.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

using OwnChanges = TestSession;

TEST_F(OwnChanges, TheWindowIsToldTheSameAsOfAColleague)
{
    AddItems(1);
    // Pairs the line a colleague would send with the call by which this user makes the same
    // change.
    const struct {
        std::string line;
        std::function<void()> change;
    } cases[] = {
        {"TEXT_UPDATE_TEXT;\"x:6\";\"new\";0",
         [&] { EditTextBox(controller, "x:6", [](TextDisplayEntry& textBox) { textBox.SetText("new"); }); }},
        {"MOVE_TO_TOP;\"x:6\"", [&] { BringTextBoxToFront(controller, "x:6"); }},
        {"REMOVE_ANNOTATION;\"x:6\"", [&] { RemoveDrawing(controller, "x:6"); }},
    };
    // Puts the old text box back before the change, as the previous case may have edited or
    // removed it, and clears the record so that this preparation is not counted. The calls it
    // returns come from the change alone.
    const auto observe = [&](const std::function<void()>& change) {
        state.DeleteDisplayEntry("x:6");
        state.AddDisplayEntry(
            0, 12, std::make_unique<TextDisplayEntry>(ben, QVBox2<float>{0, 1, 1, 0}, 5, 6, "old", "x:6"));
        Clear();
        change();
        return view.calls;
    };
    std::vector<std::vector<std::string>> ofColleague;
    for (const auto& test : cases) {
        // What arrives from a colleague must reach the window but not be sent on.
        ofColleague.push_back(observe([&] { Say(test.line); }));
        EXPECT_TRUE(view.Was("OnFrameChanged 0 12")) << test.line;
        EXPECT_TRUE(Sent().empty()) << test.line;
    }
    // The same index joins a case to the calls recorded for its line above.
    for (size_t each = 0; each < std::size(cases); ++each) {
        EXPECT_EQ(observe(cases[each].change), ofColleague[each]) << cases[each].line;
        EXPECT_EQ(Sent(), std::vector{cases[each].line});
    }
}
