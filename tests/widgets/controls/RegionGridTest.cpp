/*
 * Tests the wrapping of notes and drives a RegionGrid with real pointer and key input. ExampleGrid
 * draws a name with a link, a wrapped note with tiles, and a button; its overridden handlers write
 * what they are told into heard, which the tests compare with the expected order. The Grid fixture
 * creates a fresh grid per test through Make, which must run before anything else uses grid.
 * GridAtScale runs its test at two font resolutions.
 */
#include "widgets/controls/RegionGrid.h"

#include "common/foundations/Text.h"
#include "tests/support/Grids.h"
#include "tests/support/ScreenPicture.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/WrapNoteText.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <wx/frame.h>

#include <gdk/gdk.h>

#include <cstdlib>
#include <set>

namespace
{

using testing::ElementsAre;
using testing::IsEmpty;
using Lines = std::vector<std::string>;

// The width is 8 and a letter measures 1. The space at a line's end does not count towards the
// width, so eightfol and its space still fit. A longer word is cut: eightfold leaves its d for the
// next line.
TEST(WrapNoteText, BreaksBetweenWordsAndAtLineEnds)
{
    const auto letters = [](const std::string& word) { return static_cast<int>(ToCharacters(word).size()); };
    // Empty text gives no line, but a newline at the end adds a blank one. An e stays with its
    // combining accents, so they move to the next line together.
    for (const auto& [text, lines] : std::vector<std::pair<std::string, Lines>>{
             {"", {}},
             {"one two", {"one two "}},
             {"first second", {"first ", "second "}},
             {"end\n", {"end ", " "}},
             {"a\tb\rc\n\nd", {"a b c ", " ", "d "}},
             {"an eightfold b", {"an ", "eightfol", "d b "}},
             {"a eightfol b", {"a ", "eightfol ", "b "}},
             {"a/b/see-what", {"a/b/see-", "what "}},
             {"絵がまだ暗いです。光は？ v", {"絵がまだ暗いで", "す。光は？ v "}},
             {"aaaaaaae\u0301\u0302b", {"aaaaaaa", "e\u0301\u0302b "}},
             {"first second\nx", {"first ", "second ", "x "}}})
        EXPECT_EQ(WrapNoteText(text, 8, letters), lines) << text;
    // Each letter is 5 wide in a width of 1; a line still takes one letter, or the wrapping would
    // never end.
    EXPECT_THAT(WrapNoteText(" ab", 1, [&](const std::string& word) { return 5 * letters(word); }),
                ElementsAre(" ", "a", "b "))
        << "in a cell that is narrower than a letter";
    // The fourth argument caps the number of lines; the rest of the text is dropped.
    EXPECT_THAT(WrapNoteText("a\nb\nc", 8, letters, 2), ElementsAre("a ", "b "));
    EXPECT_THAT(WrapNoteText("a bcdefghijklmnopqrstuvwxyz c", 8, letters, 2), ElementsAre("a ", "bcdefghi"));
}

class ExampleGrid : public RegionGrid
{
public:
    enum Region { Link, Button, Tile };

    ExampleGrid(wxWindow* parent, const Options& options) : RegionGrid(parent, wxID_ANY, options)
    {
        SetColumns({{"Name", 120, 200}, {"Note"}, {"Do", 80}});
        SetRowHeight(40, options.selectable ? RowHeights::Fixed : RowHeights::Growing);
    }

    // Plain fields that hold what to draw. The grid cannot notice a change to them, so a test has
    // to make it draw or measure again.
    std::string name = "A name that is much too long for this column";
    std::string note;
    bool hasLink = true;
    int tiles = 0;
    wxImage picture;
    std::set<int> drawnRows;
    Lines heard;

private:
    void DrawCell(CellRendererCommon& cell) override
    {
        drawnRows.insert(cell.row);
        if (cell.column == 0) {
            const wxRect shown = cell.DrawName(name, 2, 2);
            EXPECT_LE(shown.x + shown.width, cell.GetWidth());
            const wxRect nothing = cell.DrawName("", cell.GetWidth(), 2);
            EXPECT_EQ(nothing.width, cell.Measure(" ").x) << "a cut name must not be followed by a dot";
            if (hasLink)
                cell.DrawLinkText("Locate", 2, shown.GetBottom(), *wxBLUE, Link);
            cell.DrawBitmap(ResourceBase::BitmapFromResource("../Images/eye_black_small.png"), 90, 22);
        } else if (cell.column == 1) {
            // The tiles start 8 below the wrapped text, so a longer note pushes them down and
            // needs a taller row.
            const int below = cell.DrawWrappedText(note, 8, 2).GetBottom() + 8;
            cell.DrawTiles(
                tiles, below, [this](int) { return picture; }, "../Images/Cell.png", Tile);
        } else {
            cell.DrawButton("Edit", {10, cell.GetHeight() - 30, 60, 22}, Button);
        }
    }
    void OnRegionClick(const CellClickRegion& region) override
    {
        // A region without a tag reports -1; a tile reports its index.
        heard.push_back(FormatText("region %d.%d in %d", region.id, region.tag, region.row));
    }
    void OnCellDoubleClick(int row, int) override { heard.push_back(FormatText("open %d", row)); }
    void OnColumnLabelClick(int column) override { heard.push_back(FormatText("sort %d", column)); }
    void OnRowMenu(int row) override { heard.push_back(FormatText("menu %d", row)); }
    bool CanDragRows() override { return true; }
    void OnRowsDropped(const std::vector<int>& rows, int before) override
    {
        heard.push_back(FormatText("%zu from %d before %d", rows.size(), rows[0], before));
    }
    void OnRowsDroppedBeside(const std::vector<int>&, const wxPoint&) override { heard.push_back("beside"); }
};

class Grid : public testing::Test
{
protected:
    ExampleGrid& Make(const RegionGrid::Options& options, size_t rows)
    {
        grid = new ExampleGrid(&window, options);
        grid->SetRowCount(rows);
        ShowWindow(window);
        // The grid gets its width from the frame's layout; without the wait, a test could aim at
        // cells that still move.
        WaitFor([&] { return grid->GetSize().x > 500; });
        return *grid;
    }
    std::vector<unsigned char> GetLookOfFirstCell()
    {
        const wxImage cell = Grab(*grid).GetSubImage(grid->GetCellRect(0, 0));
        return std::vector(cell.GetData(), cell.GetData() + 3 * cell.GetWidth() * cell.GetHeight());
    }
    void TearDown() override
    {
        if (const char* folder = std::getenv("SAVE_PICTURES")) {
            RunFor(200);
            std::string name = testing::UnitTest::GetInstance()->current_test_info()->name();
            // Parameterised tests have a slash in their name, which would be taken for a folder.
            std::erase(name, '/');
            Grab(window).SaveFile(wxString::FromUTF8(std::string(folder) + "/" + name + ".png"));
        }
    }

    wxFrame window{nullptr, wxID_ANY, L"Grid", wxDefaultPosition, wxSize(700, 400)};
    ExampleGrid* grid = nullptr;
};

TEST_F(Grid, SelectsByPointerAndKeys)
{
    Make({.selectable = true, .striped = true}, 10000);
    Type(WXK_DOWN);
    WaitFor([&] { return grid->GetSelectedRows() == std::vector{0}; });
    struct Step {
        int row, modifiers;
        std::vector<int> selection;
    };
    // Each step starts from the selection the last one left. Shift selects from the row of the
    // last plain click: from 2, a click on 4 gives 2 to 4, and one on 1 then gives 1 and 2.
    // Control toggles one row, and a plain click on the only selected row clears it.
    for (const Step& step : std::vector<Step>{{1, 0, {1}},
                                              {1, 0, {}},
                                              {2, 0, {2}},
                                              {4, wxMOD_SHIFT, {2, 3, 4}},
                                              {1, wxMOD_SHIFT, {1, 2}},
                                              {2, 0, {2}},
                                              {5, wxMOD_CONTROL, {2, 5}},
                                              {2, wxMOD_CONTROL, {5}},
                                              {3, 0, {3}}}) {
        ClickCell(*grid, step.row, 1, step.modifiers);
        EXPECT_EQ(grid->GetSelectedRows(), step.selection) << step.row;
    }
    Type(WXK_DOWN, wxMOD_SHIFT);
    WaitFor([&] { return grid->GetSelectedRows() == std::vector{3, 4}; });
    // Expected to go to the last row rather than one page on, and to scroll until that row ends
    // flush with the area.
    Type(WXK_PAGEDOWN);
    WaitFor([&] { return grid->GetSelectedRows() == std::vector{9999}; });
    EXPECT_EQ(grid->GetCellRect(9999, 0).GetBottom(), grid->GetRowsArea().GetBottom());

    Type('A', wxMOD_CONTROL);
    WaitFor([&] { return grid->GetSelectedRows().size() == 10000; });
    ClickCell(*grid, 9998, 1, wxMOD_CONTROL);
    EXPECT_EQ(grid->GetSelectedRows().size(), 9999u);

    DoubleClick(*grid, GetCellPlace(*grid, 9999, 1));
    ClickRegion(*grid, 9998, ExampleGrid::Link);
    Click(*grid, GetCellPlace(*grid, 9997, 1), 3);
    Click(*grid, {300, 8});
    EXPECT_THAT(grid->heard, ElementsAre("open 9999", "region 0.-1 in 9998", "menu 9997", "sort 1"));
    EXPECT_LT(grid->drawnRows.size(), 40u);
}

TEST_F(Grid, TheFocusFrameGoesWithItsRegion)
{
    Make({.selectable = true}, 1).hasLink = false;
    grid->SetFocus();
    grid->Refresh();
    // Away from the row, so that hovering does not change its look.
    MoveTo(*grid, {300, 300});
    grid->Update();
    const auto plain = GetLookOfFirstCell();
    grid->hasLink = true;
    Type(WXK_RIGHT);
    Type(WXK_SPACE);
    WaitFor([&] { return grid->heard.size() == 1 && GetLookOfFirstCell() != plain; });
    grid->hasLink = false;
    grid->Refresh();
    WaitFor([&] { return GetLookOfFirstCell() == plain; });
}

// The names are too long for the column and get cut; the part that tells them apart has to
// survive. The last check draws the first name again: if equal names gave different pixels, the
// inequalities would prove nothing.
TEST_F(Grid, LongNamesAreToldApartByTheirNumbers)
{
    Make({}, 1);
    const auto getLook = [&](const std::string& name) {
        grid->name = name;
        grid->Refresh();
        grid->Update();
        return GetLookOfFirstCell();
    };
    EXPECT_TRUE(getLook("lighting_final_seq020_sh0010") != getLook("lighting_final_seq020_sh0020"));
    EXPECT_TRUE(getLook("PRO_sh010_v001_left.mp4") != getLook("PRO_sh010_v001_right.mp4"));
    const auto first = getLook("PRO_sh010_animation_comp_v001");
    EXPECT_TRUE(getLook("PRO_sh020_animation_comp_v001") != first);
    EXPECT_TRUE(getLook("PRO_sh010_animation_comp_v002") != first);
    EXPECT_TRUE(getLook("PRO_sh010_animation_comp_v001") == first);
}

TEST_F(Grid, DragsRowsWhileTheListChanges)
{
    Make({.selectable = true}, 6);
    const auto at = [&](int row) { return GetCellPlace(*grid, row, 1); };
    grid->SelectRows({1, 2});
    // Row 2 is selected along with 1, so both are dragged. A drop on a lower row puts them after
    // it, so 4 gives before 5; a drop on a higher row puts them before it. The third drag ends on
    // a dragged row and reports nothing, hence four lines for five drags.
    Drag(*grid, {at(2), at(4)});
    Drag(*grid, {at(2), at(0)});
    Drag(*grid, {at(2), at(4), at(1)});
    Drag(*grid, {at(2), at(5) + wxPoint(0, 60)});
    Drag(*grid, {at(2), {grid->GetSize().x + 30, 50}});
    EXPECT_THAT(std::exchange(grid->heard, {}),
                ElementsAre("2 from 1 before 5", "2 from 1 before 0", "2 from 1 before 6", "beside"));

    MoveTo(*grid, at(2));
    PressButton();
    MoveTo(*grid, at(3));
    // The new order lists old row numbers: old row 1 is gone and old row 2 is now row 4, so the
    // running drag goes on with one row from 4.
    grid->SetRows({5, 4, 3, 0, 2});
    MoveTo(*grid, at(1));
    ReleaseButton();
    EXPECT_THAT(grid->heard, ElementsAre("1 from 4 before 1"));

    // Pulls the edge of the first column from 120 to 400, but its greatest width is 200.
    Drag(*grid, {{120, 8}, {400, 8}});
    EXPECT_EQ(grid->GetCellRect(0, 0).width, 200);
}

class GridAtScale : public Grid, public testing::WithParamInterface<int>
{
};

TEST_P(GridAtScale, RowsGrowWithTextsAndPicturesComeLater)
{
    const int scale = GetParam();
    // The resolution belongs to the default screen, not to the window, so the end of the test sets
    // it back to 96.
    gdk_screen_set_resolution(gdk_screen_get_default(), 96 * scale);
    window.SetSize(700 * scale, 400 * scale);
    Make({.separators = true}, 2000);
    EXPECT_EQ(grid->GetCellRect(0, 1).height, 40 * scale);
    for (int word = 0; word < 20; ++word)
        grid->note += "wrapped ";
    grid->tiles = 5;
    // Setting the same count again makes the grid measure its rows with the new note.
    grid->SetRowCount(2000);
    EXPECT_GT(grid->GetCellRect(0, 1).height, (150 + 30) * scale);
    // Without a picture the tiles are not clickable, which leaves the link and the button.
    EXPECT_EQ(grid->GetClickRegions(0).size(), 2u);

    grid->picture = wxImage(200, 100);
    grid->picture.SetRGB(wxRect(0, 0, 200, 100), 255, 0, 0);
    grid->RequestRefresh();
    // With the picture there, the regions run by column: link, tiles, button. Index 1 is thus the
    // first tile, which is also where pressing Right twice leads further down.
    const wxRect tile = grid->GetRegionRect(grid->GetClickRegions(0).at(1));
    EXPECT_EQ(tile.GetSize(), wxSize(117, 64) * scale);
    WaitFor([&] { return ScreenPicture(*grid).GetPixel(GetMiddle(tile)) == 0xff0000; });

    ClickRegion(*grid, 1000, ExampleGrid::Tile, 4);
    Type(WXK_END);
    WaitFor([&] { return grid->GetCellRect(1999, 0).GetBottom() == grid->GetRowsArea().GetBottom(); });
    ClickRegion(*grid, 1999, ExampleGrid::Button);
    Type(WXK_HOME);
    Type(WXK_RIGHT);
    Type(WXK_RIGHT);
    Type(WXK_RETURN);
    WaitFor([&] { return grid->heard.size() == 3; });
    EXPECT_THAT(grid->heard, ElementsAre("region 2.4 in 1000", "region 1.-1 in 1999", "region 2.0 in 0"));
    EXPECT_THAT(grid->GetSelectedRows(), IsEmpty());
    EXPECT_LT(grid->drawnRows.size(), 40u);
    gdk_screen_set_resolution(gdk_screen_get_default(), 96);
}

INSTANTIATE_TEST_SUITE_P(, GridAtScale, testing::Values(1, 2));

} // namespace
