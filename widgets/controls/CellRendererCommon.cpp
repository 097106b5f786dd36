/*
 * Draws the content of one grid cell and notes on the way where it can be clicked and how high it
 * needs to be. Places and lengths are kept in units for 96 dots per inch; ToWindow turns them into
 * window pixels just before painting, and Measure turns text extents back into units. Painted
 * grounds are remembered in `fills`, where PaintText looks up what lies behind a text to choose a
 * readable ink, so a ground has to be drawn before the text on it.
 */
#include "widgets/controls/CellRendererCommon.h"

#include "widgets/controls/FitInto.h"
#include "widgets/controls/RegionGrid.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/controls/WrapNoteText.h"

#include <wx/dc.h>
#include <wx/graphics.h>
#include <wx/settings.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <utility>

namespace
{

constexpr int marginBelowContent = 8;

/// No line of a cell shows more letters than this, so longer texts need not be measured.
constexpr size_t mostLetters = 1000;

/// A file's name can have line breaks, but a cell has one line for it.
wxString ToOneLine(const std::string& text)
{
    wxString line = ToWx(text).Left(mostLetters);
    line.Replace(L"\n", L" ");
    return line;
}

/// Numbers tell shots and versions apart, and what follows the last of them variants. So as little of that
/// goes as can be, and otherwise what is nearest to the middle.
wxString LeaveOut(const wxString& line, int count)
{
    // Without a dot the search starts at the end of the line. Without a digit the result is npos,
    // no place lies behind it, and all letters weigh 0, so the gap goes to the middle.
    const size_t lastNumber = line.find_last_of(L"0123456789", line.rfind('.')); // not that of ".mp4"
    const auto weigh = [&](size_t place) {
        const bool isDigit = line[place] >= '0' && line[place] <= '9';
        return isDigit ? 4 : place > lastNumber ? 1 : 0;
    };
    // The most letters that can stand before the gap, and so the last place where it can begin.
    const int mostBefore = static_cast<int>(line.length()) - count;
    int loss = 0, before = 0;
    for (int place = 0; place < count; ++place)
        loss += weigh(place);
    // Pairs compare the loss first and then the distance from the middle, doubled to stay in whole
    // numbers. With "scene_12.mp4" and a count of 3, the gap can begin at 0 to 3 without loss; 3
    // is nearest to the middle, which gives "sce…12.mp4".
    std::pair least(loss, mostBefore);
    for (int begin = 1; begin <= mostBefore; ++begin) {
        // The gap moves on by one letter: one comes in at its end and one is set free at its
        // start, so the sum need not be built anew.
        loss += weigh(begin + count - 1) - weigh(begin - 1);
        if (const std::pair now(loss, std::abs(2 * begin - mostBefore)); now < least) {
            least = now;
            before = begin;
        }
    }
    return line.Left(before) + L"\u2026" + line.Mid(before + count);
}

} // namespace

bool CellClickRegion::Contains(int atX, int atY, int atColumn, int atRow) const
{
    return atColumn == column && atRow == row && atX >= x && atX <= x + width && atY >= y &&
           atY <= y + height;
}

// `corner` stays in window pixels while `size` is converted to units; ToWindow counts on this.
CellRendererCommon::CellRendererCommon(RegionGrid& grid, int row, int column, const wxRect& pixels, wxDC* dc)
    : row(row), column(column), grid(grid), dc(dc), corner(pixels.GetPosition()),
      size(grid.FromPixels(pixels.width), grid.FromPixels(pixels.height)), font(grid.GetFont())
{
}

bool CellRendererCommon::IsSelected() const
{
    return grid.IsRowSelected(row);
}

void CellRendererCommon::NeedHeight(int height)
{
    neededHeight = std::max(neededHeight, height);
}

void CellRendererCommon::RegisterClickRegion(const wxRect& area, int id, int tag)
{
    regions.push_back({id, area.x, area.y, area.width, area.height, column, row, tag});
}

wxRect CellRendererCommon::ToWindow(const wxRect& area) const
{
    return wxRect(corner.x + grid.ToPixels(area.x), corner.y + grid.ToPixels(area.y),
                  grid.ToPixels(area.width), grid.ToPixels(area.height));
}

// -- Texts

void CellRendererCommon::SetFont(int points, bool bold)
{
    font.SetPointSize(points);
    font.SetWeight(bold ? wxFONTWEIGHT_BOLD : wxFONTWEIGHT_NORMAL);
}

wxSize CellRendererCommon::Measure(const wxString& text) const
{
    wxSize pixels;
    grid.GetTextExtent(text.Left(mostLetters), &pixels.x, &pixels.y, nullptr, nullptr, &font);
    return wxSize(grid.FromPixels(pixels.x), grid.FromPixels(pixels.y));
}

wxSize CellRendererCommon::Measure(const std::string& text) const
{
    return Measure(ToOneLine(text));
}

wxString CellRendererCommon::Cut(const std::string& text, int width, Losing part) const
{
    // A blank has the height of a line, so whatever is placed below an empty text still moves
    // down.
    if (text.empty())
        return L" ";
    const wxString line = ToOneLine(text);
    if (Measure(line).x <= width)
        return line;
    // `letters` is how many of the line's letters stay. Losing::Middle puts an ellipsis in
    // addition to them, Losing::End adds none.
    const auto keep = [&](size_t letters) {
        return part == Losing::End ? line.Left(letters)
                                   : LeaveOut(line, static_cast<int>(line.length() - letters));
    };
    // Halves the range between a count taken as fitting and one that is too long. If 6 of 10
    // letters fit, it tries 5, 7 and 6 and keeps 6. Zero is never measured, so with no room at all
    // the result is empty, or the ellipsis alone.
    size_t fitting = 0, tooLong = line.length();
    while (tooLong - fitting > 1) {
        const size_t middle = (fitting + tooLong) / 2;
        (Measure(keep(middle)).x <= width ? fitting : tooLong) = middle;
    }
    return keep(fitting);
}

wxColour CellRendererCommon::GetGroundAt(const wxPoint& place) const
{
    // Searched from the back, because what was painted last lies on top.
    const auto last = std::find_if(fills.rbegin(), fills.rend(),
                                   [&](const auto& fill) { return fill.first.Contains(place); });
    return last != fills.rend() ? last->second : grid.GetRowGround(row);
}

void CellRendererCommon::PaintText(const wxString& text, const wxRect& area, const wxColour& colour)
{
    const wxRect place = ToWindow(area);
    // Lines wholly above or below the window are skipped, which spares the work for long wrapped
    // texts.
    if (!dc || place.GetBottom() < 0 || place.y > grid.GetClientSize().y)
        return;
    // The ground under the middle of the text decides for all of it.
    const wxColour ground = GetGroundAt({area.x + area.width / 2, area.y + area.height / 2});
    const wxColour ink = ReadableOn(ground, colour);
    dc->SetFont(font);
    dc->SetTextForeground(grid.IsEnabled() ? ink : Mix(ink, ground, 0.5));
    dc->DrawText(text, place.GetPosition());
}

wxRect CellRendererCommon::DrawClippedText(const std::string& text, int x, int y, const wxColour& colour,
                                           int kept)
{
    return PaintLine(Cut(text, size.x - kept - x), x, y, colour);
}

wxRect CellRendererCommon::DrawName(const std::string& name, int x, int y, const wxColour& colour, int kept)
{
    return PaintLine(Cut(name, size.x - kept - x, Losing::Middle), x, y, colour);
}

wxRect CellRendererCommon::PaintLine(const wxString& line, int x, int y, const wxColour& colour)
{
    const wxRect area(wxPoint(x, y), Measure(line));
    PaintText(line, area, colour);
    return area;
}

wxRect CellRendererCommon::DrawCentredText(const std::string& text, int y, const wxColour& colour)
{
    // Cut before centring, or a long text would begin left of the cell.
    const wxString line = Cut(text, size.x);
    const wxSize extent = Measure(line);
    const wxRect area(wxPoint((size.x - extent.x) / 2, y), extent);
    PaintText(line, area, colour);
    return area;
}

wxRect CellRendererCommon::DrawLinkText(const std::string& text, int x, int y, const wxColour& colour, int id,
                                        int tag)
{
    const wxRect area = DrawClippedText(text, x, y, colour);
    RegisterClickRegion(area, id, tag);
    // The underline takes the lowest unit of the text's area. It goes straight to Fill, since
    // ReadableOn has already fitted the colour to the ground.
    Fill({x, y + area.height - 1, area.width, 1}, ReadableOn(GetGroundAt({x, y}), colour));
    return area;
}

wxRect CellRendererCommon::DrawWrappedText(const std::string& text, int x, int y, const wxColour& colour)
{
    // At least 1, since it is a divisor below.
    const int lineHeight = std::max(1, Measure(wxString(L" ")).y);
    // Rows of fixed height need only the lines that can show, with one more for a line cut off at
    // the bottom: 40 units of room and lines of 15 give 40 / 15 + 1 = 3. Rows that grow need them
    // all, as their height depends on them.
    const size_t mostLines = grid.rowHeights == RegionGrid::RowHeights::Fixed
                                 ? std::max(0, size.y - y) / lineHeight + 1
                                 : SIZE_MAX;
    const auto measure = [this](const std::string& word) { return grid.GetWordWidth(word, font); };
    wxRect area(x, y, size.x - x, 0);
    // Words are measured in pixels, so the width is given in pixels too. `area.height` grows with
    // each line and so is also the offset of the next.
    for (const std::string& line : WrapNoteText(text, grid.ToPixels(area.width), measure, mostLines)) {
        PaintText(ToWx(line).Left(mostLetters), {x, y + area.height, area.width, lineHeight}, colour);
        area.height += lineHeight;
    }
    NeedHeight(y + area.height + marginBelowContent);
    return area;
}

// -- Areas and lines

void CellRendererCommon::Fill(const wxRect& area, const wxColour& colour)
{
    if (!dc)
        return;
    // Kept in units and with the colour as painted, so that GetGroundAt can compare it with places
    // in the cell.
    fills.emplace_back(area, colour);
    dc->SetPen(*wxTRANSPARENT_PEN);
    dc->SetBrush(colour);
    dc->DrawRectangle(ToWindow(area));
}

void CellRendererCommon::DrawFilledRectangle(const wxRect& area, const wxColour& colour)
{
    Fill(area, ThemedFill(colour));
}

void CellRendererCommon::DrawClickableRectangle(const wxRect& area, const wxColour& colour, int id, int tag)
{
    DrawFilledRectangle(area, colour);
    RegisterClickRegion(area, id, tag);
}

void CellRendererCommon::DrawSwatch(const wxRect& area, const wxColour& colour)
{
    // Both fills go past ThemedFill, so the theme doesn't change them. The grey stays visible as a
    // border one unit wide.
    Fill(area, wxColour(128, 128, 128));
    Fill(wxRect(area).Deflate(1), colour);
}

void CellRendererCommon::DrawButton(const std::string& label, const wxRect& area, int id, int tag)
{
    // Comes before the test for a device, so the region exists without one too, and
    // `regions.back()` below is this button.
    RegisterClickRegion(area, id, tag);
    if (!dc)
        return;
    // The comparison covers every field, so like buttons in a cell are told apart by their tag or
    // their place.
    const bool hovered = grid.hoveredRegion == regions.back();
    // A button that is held down looks pressed only while the pointer is over it.
    const bool pressed = hovered && grid.press && grid.press->region == regions.back();
    const wxColour plain = wxSystemSettings::GetColour(wxSYS_COLOUR_BTNFACE);
    const wxColour ink = ReadableOn(plain, *wxBLACK);
    const wxColour face = Mix(plain, ink, pressed ? 0.22 : hovered ? 0.12 : 0.04);
    dc->SetPen(Mix(plain, ink, 0.35));
    dc->SetBrush(face);
    dc->DrawRoundedRectangle(ToWindow(area), grid.ToPixels(3));
    // The rounded rectangle doesn't go through Fill, so its face is noted here; otherwise the
    // label's ink would be chosen for the ground behind the button.
    fills.emplace_back(area, face);
    const wxString line = Cut(label, area.width - 4);
    PaintText(line, wxRect(Measure(line)).CentreIn(area), *wxBLACK);
}

// -- Pictures

void CellRendererCommon::DrawBitmap(const wxBitmap& bitmap, int x, int y)
{
    if (bitmap.IsOk())
        DrawPicture(ResourceBase::InCurrentTheme(bitmap), wxRect(wxPoint(x, y), bitmap.GetLogicalSize()));
}

void CellRendererCommon::DrawClickableBitmap(const wxBitmap& bitmap, int x, int y, int id, int tag)
{
    DrawBitmap(bitmap, x, y);
    RegisterClickRegion(wxRect(wxPoint(x, y), bitmap.IsOk() ? bitmap.GetLogicalSize() : wxSize()), id, tag);
}

wxSize CellRendererCommon::GetPixelSize(const wxSize& area) const
{
    // ToWindow gives logical pixels, and the content scale factor turns them into those of the
    // screen: 150 logical pixels at a factor of 2 are 300.
    return ToWindow(wxRect(area)).GetSize() * grid.GetContentScaleFactor();
}

void CellRendererCommon::DrawPicture(const wxBitmap& bitmap, const wxRect& box)
{
    if (!dc || !bitmap.IsOk() || box.IsEmpty())
        return;
    const wxRect room = ToWindow(box);
    const wxRect place = wxRect(FitInto(bitmap.GetSize(), room.GetSize())).CentreIn(room);
    // The graphics context scales the bitmap into `place`, so one made for the screen's pixels
    // keeps its sharpness. The device must have such a context.
    dc->GetGraphicsContext()->DrawBitmap(bitmap, place.x, place.y, place.width, place.height);
}

void CellRendererCommon::DrawPicture(const wxImage& image, const wxRect& box, const std::string& placeholder)
{
    if (!dc || box.IsEmpty() || (!image.IsOk() && placeholder.empty()))
        return;
    const wxImage& shown = image.IsOk() ? image : grid.pictures.GetBuiltIn(placeholder);
    // The scaled form is asked for in screen pixels, as the other DrawPicture expects.
    DrawPicture(grid.pictures.Get(shown, GetPixelSize(box.GetSize())), box);
}

std::vector<wxRect> CellRendererCommon::DrawTiles(int count, int y,
                                                  const std::function<wxImage(int index)>& getImage,
                                                  const std::string& placeholder, int id)
{
    const wxSize tile(117, 64), step(125, 75);
    // A width of 400 gives (400 - 2 - 117) / 125 + 1 = 3 tiles, the last of which ends at 369. A
    // cell too narrow for one still gets one in each line.
    const int inALine = std::max(1, (size.x - 2 - tile.x) / step.x + 1);
    std::vector<wxRect> boxes;
    for (int index = 0; index < count; ++index) {
        // With 3 in a line, index 4 is the second tile of the second line, at x = 127 and y + 75.
        const wxRect box(wxPoint(2 + index % inALine * step.x, y + index / inALine * step.y), tile);
        const wxImage image = getImage(index);
        // The black ground has to come before the picture, which is painted over it. A tile with
        // only a placeholder gets no region and can't be clicked.
        if (image.IsOk())
            DrawClickableRectangle(box, *wxBLACK, id, index);
        DrawPicture(image, box, placeholder);
        NeedHeight(box.y + step.y);
        boxes.push_back(box);
    }
    return boxes;
}

wxBitmap CellRendererCommon::ScaleBitmapToFit(const wxImage& image, const wxSize& box)
{
    // A picture 3000 wide that has to become 96 wide is first cut to 288 by picking pixels, and
    // only those are averaged. One at most three times as wide as the result skips the first step.
    const wxSize size = FitInto(image.GetSize(), box);
    // Averaging all pixels of a large picture would take too long for a repaint.
    const wxImage near =
        image.GetWidth() > 3 * size.x ? image.Scale(3 * size.x, 3 * size.y, wxIMAGE_QUALITY_NEAREST) : image;
    return wxBitmap(near.Scale(size.x, size.y, wxIMAGE_QUALITY_HIGH));
}
