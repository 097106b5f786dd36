#include "widgets/controls/RegionGrid.h"

#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"

#include <wx/dcclient.h>
#include <wx/scrolbar.h>
#include <wx/settings.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <unordered_set>
#include <utility>

namespace
{

const wxColour stripeColour(230, 230, 230);
const wxColour lineColour(192, 192, 192);

void FillRectangle(wxDC& dc, const wxRect& area, const wxColour& colour)
{
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(colour);
    dc.DrawRectangle(area);
}

} // namespace

RegionGrid::RegionGrid(wxWindow* parent, int id, const Options& options, const wxSize& size)
    : wxWindow(parent, id, wxDefaultPosition, size,
               wxBORDER_THEME | wxWANTS_CHARS | wxFULL_REPAINT_ON_RESIZE),
      options(options), scale(ScaledForText(96) / 96.0),
      scrollBar(new wxScrollBar(this, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxSB_VERTICAL))
{
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    SetMinSize(size.IsFullySpecified() ? size : wxSize(ToPixels(100), ToPixels(60)));
    scrollBar->SetCanFocus(false);
    scrollBar->Hide();
    for (const auto& type : {wxEVT_SCROLL_THUMBTRACK, wxEVT_SCROLL_CHANGED})
        scrollBar->Bind(type, [this](wxScrollEvent& event) { ScrollBy(event.GetPosition() - scrolled); });
    Bind(wxEVT_PAINT, &RegionGrid::OnPaint, this);
    Bind(wxEVT_SIZE, [this](wxSizeEvent&) { Arrange(); });
    BindInput();
}

RegionGrid::~RegionGrid()
{
    if (HasCapture())
        ReleaseMouse();
}

void RegionGrid::DoEnable(bool enable)
{
    wxWindow::DoEnable(enable);
    EndPress();
    RequestRefresh();
}

// -- Columns and rows

void RegionGrid::SetColumns(std::vector<GridColumn> changed)
{
    if (changed.size() != columns.size())
        draggedWidths.assign(changed.size(), 0);
    columns = std::move(changed);
    const bool hasLabels = std::ranges::any_of(columns, [](const auto& each) { return !each.label.empty(); });
    headerHeight = hasLabels ? std::max(ToPixels(20), GetCharHeight() + ToPixels(4)) : 0;
    Arrange();
}

void RegionGrid::SetRowHeight(int height, RowHeights kind)
{
    height = std::max(1, height);
    if (height == rowHeight && kind == rowHeights)
        return;
    const int firstInSight = std::max(0, GetRowAt(headerHeight));
    rowHeight = height;
    rowHeights = kind;
    for (size_t row = 0; row < tops.size(); ++row)
        tops[row] = static_cast<int>(row) * ToPixels(rowHeight);
    measured.assign(keys.size(), false);
    scrolled = tops[firstInSight];
    Arrange();
}

void RegionGrid::SetRowCount(size_t count)
{
    std::vector<int64_t> numbers(count);
    std::iota(numbers.begin(), numbers.end(), 0);
    SetRows(std::move(numbers));
}

void RegionGrid::SetRows(std::vector<int64_t> changed)
{
    if (changed != keys) {
        std::unordered_set<int64_t> selectedKeys;
        for (const int row : GetSelectedRows())
            selectedKeys.insert(keys[row]);
        const std::vector<int64_t> before = std::exchange(keys, std::move(changed));
        const auto follow = [&](int& row) { row = row < 0 ? -1 : FindRow(before[row]); };
        follow(currentRow);
        follow(anchorRow);
        if (press)
            follow(press->row);
        hoveredRegion = focusedRegion = std::nullopt;
        selected.clear();
        for (const int64_t key : keys)
            selected.push_back(selectedKeys.contains(key));
        // The heights so far serve as estimates, so that the view stays where it is.
        while (tops.size() <= keys.size())
            tops.push_back(tops.back() + ToPixels(rowHeight));
        tops.resize(keys.size() + 1);
    }
    measured.assign(keys.size(), false);
    Arrange();
}

int RegionGrid::FindRow(int64_t key) const
{
    const auto found = std::ranges::find(keys, key);
    return found == keys.end() ? -1 : static_cast<int>(found - keys.begin());
}

std::vector<int> RegionGrid::GetSelectedRows() const
{
    std::vector<int> rows;
    for (int row = 0; row < GetRowCount(); ++row) {
        if (selected[row])
            rows.push_back(row);
    }
    return rows;
}

void RegionGrid::SelectRows(const std::vector<int>& rows)
{
    selected.assign(keys.size(), false);
    currentRow = anchorRow = -1;
    lastStep = Step::Plain;
    for (const int row : rows) {
        if (row < 0 || row >= GetRowCount())
            continue;
        selected[row] = true;
        currentRow = anchorRow = row;
    }
    RequestRefresh();
}

// -- Places

int RegionGrid::ToPixels(int length) const
{
    return static_cast<int>(std::lround(length * scale));
}

int RegionGrid::FromPixels(int pixels) const
{
    return static_cast<int>(std::lround(pixels / scale));
}

int RegionGrid::GetWordWidth(const std::string& word, const wxFont& font)
{
    constexpr size_t mostKept = 20000, longestMeasured = 1000;
    auto& widths = wordWidths[{font.GetPointSize(), font.GetNumericWeight()}];
    if (widths.size() > mostKept)
        widths.clear();
    const auto [entry, isNew] = widths.try_emplace(word.substr(0, longestMeasured), 0);
    if (isNew)
        GetTextExtent(ToWx(entry->first), &entry->second, nullptr, nullptr, nullptr, &font);
    return entry->second;
}

wxRect RegionGrid::GetRowsArea() const
{
    const wxSize size = GetClientSize();
    const int bar = scrollBar->IsShown() ? scrollBar->GetBestSize().x : 0;
    return wxRect(0, headerHeight, std::max(0, size.x - bar), std::max(0, size.y - headerHeight));
}

wxRect RegionGrid::GetCellRect(int row, int column) const
{
    if (row < 0 || row >= GetRowCount() || column < 0 || column + 1 >= std::ssize(lefts))
        return wxRect();
    return wxRect(lefts[column], headerHeight + tops[row] - scrolled, lefts[column + 1] - lefts[column],
                  tops[row + 1] - tops[row]);
}

wxRect RegionGrid::GetRegionRect(const CellClickRegion& region) const
{
    const wxRect cell = GetCellRect(region.row, region.column);
    return wxRect(cell.x + ToPixels(region.x), cell.y + ToPixels(region.y), ToPixels(region.width),
                  ToPixels(region.height));
}

int RegionGrid::GetRowAt(int y) const
{
    const auto below = std::ranges::upper_bound(tops, y - headerHeight + scrolled);
    return below == tops.end() ? -1 : static_cast<int>(below - tops.begin()) - 1;
}

int RegionGrid::GetColumnAt(int x) const
{
    const auto beside = std::ranges::upper_bound(lefts, x);
    return beside == lefts.end() ? -1 : static_cast<int>(beside - lefts.begin()) - 1;
}

std::vector<CellClickRegion> RegionGrid::GetClickRegions(int row)
{
    std::vector<CellClickRegion> regions;
    for (int column = 0; column < std::ssize(columns) && row >= 0 && row < GetRowCount(); ++column) {
        CellRendererCommon cell(*this, row, column, GetCellRect(row, column), nullptr);
        DrawCell(cell);
        regions.insert(regions.end(), cell.regions.begin(), cell.regions.end());
    }
    return regions;
}

// -- Layout and scrolling

void RegionGrid::FitColumns()
{
    std::vector<int> widths;
    int rest = GetRowsArea().width;
    for (size_t column = 0; column < columns.size(); ++column) {
        widths.push_back(ToPixels(std::max(columns[column].width, draggedWidths[column])));
        rest -= widths.back();
    }
    std::vector<int> fitted{0};
    for (size_t column = 0; column < columns.size(); ++column)
        fitted.push_back(fitted.back() +
                         (columns[column].width == GridColumn::rest ? std::max(0, rest) : widths[column]));
    if (std::exchange(lefts, fitted) != fitted)
        measured.assign(keys.size(), false);
}

void RegionGrid::MeasureRow(int row)
{
    // Before the first layout the columns are too narrow to say anything.
    if (rowHeights == RowHeights::Fixed || measured[row] || GetRowsArea().width < ToPixels(50))
        return;
    measured[row] = true;
    int height = rowHeight;
    for (int column = 0; column < std::ssize(columns); ++column) {
        wxRect area = GetCellRect(row, column);
        area.height = ToPixels(rowHeight);
        CellRendererCommon cell(*this, row, column, area, nullptr);
        DrawCell(cell);
        height = std::max(height, cell.neededHeight);
    }
    const int growth = ToPixels(height) - (tops[row + 1] - tops[row]);
    if (tops[row + 1] <= scrolled)
        scrolled += growth;
    for (size_t below = row + 1; growth != 0 && below < tops.size(); ++below)
        tops[below] += growth;
}

void RegionGrid::MeasureRowsInSight()
{
    const int room = GetRowsArea().height;
    const auto keepInRange = [&] {
        const int before = scrolled;
        scrolled = std::max(0, std::min(scrolled, tops.back() - room));
        return scrolled != before;
    };
    keepInRange();
    do {
        for (int row = GetRowAt(headerHeight); row >= 0 && row < GetRowCount() && tops[row] < scrolled + room;
             ++row)
            MeasureRow(row);
    } while (keepInRange());
}

void RegionGrid::Arrange()
{
    FitColumns();
    MeasureRowsInSight();
    if (scrollBar->Show(tops.back() > GetRowsArea().height)) {
        FitColumns();
        MeasureRowsInSight();
    }
    const wxRect area = GetRowsArea();
    if (scrollBar->IsShown() && area.height > 0) {
        scrollBar->SetSize(area.width, area.y, scrollBar->GetBestSize().x, area.height);
        scrollBar->SetScrollbar(scrolled, area.height, tops.back(), area.height);
    }
    RequestRefresh();
    OnCellsMoved();
}

void RegionGrid::ScrollBy(int pixels)
{
    if (pixels == 0)
        return;
    // Rows that come in from above are measured first, so that those in sight move by just that distance.
    const int room = GetRowsArea().height;
    for (int row = GetRowAt(headerHeight); row >= 0 && pixels >= -room && tops[row + 1] > scrolled + pixels;
         --row)
        MeasureRow(row);
    const bool toTheEnd = pixels > 0 && scrolled + pixels >= tops.back() - room;
    for (int row = GetRowCount() - 1; toTheEnd && row >= 0 && tops.back() - tops[row + 1] < room; --row)
        MeasureRow(row);
    scrolled = toTheEnd ? tops.back() : scrolled + pixels;
    hoveredRegion.reset();
    Arrange();
}

void RegionGrid::ScrollRowIntoView(int row)
{
    if (row < 0 || row >= GetRowCount())
        return;
    const int room = GetRowsArea().height;
    for (int above = row; above >= 0 && (above == row || tops[row + 1] - tops[above + 1] < room); --above)
        MeasureRow(above);
    scrolled = std::min(std::max(scrolled, tops[row + 1] - room), tops[row]);
    Arrange();
}

// -- Painting

wxColour RegionGrid::GetRowGround(int row) const
{
    const wxColour plain = ThemedFill(options.striped && row % 2 == 1 ? stripeColour : *wxWHITE);
    if (!IsRowSelected(row))
        return plain;
    const wxColour highlight = wxSystemSettings::GetColour(wxSYS_COLOUR_HIGHLIGHT);
    return Mix(plain, highlight, (IsDark(plain) ? 0.9 : 0.5) * (HasFocus() ? 1 : 0.6));
}

void RegionGrid::PaintRow(wxDC& dc, int row)
{
    const wxRect whole(0, headerHeight + tops[row] - scrolled, GetRowsArea().width,
                       tops[row + 1] - tops[row]);
    FillRectangle(dc, whole, GetRowGround(row));
    for (int column = 0; column < std::ssize(columns); ++column) {
        const wxRect area = GetCellRect(row, column);
        if (area.IsEmpty())
            continue;
        dc.SetClippingRegion(area);
        CellRendererCommon cell(*this, row, column, area, &dc);
        DrawCell(cell);
        dc.DestroyClippingRegion();
    }
    if (HasSeparatorBelow(row))
        FillRectangle(dc, {ToPixels(5), whole.GetBottom(), whole.width, 1}, ThemedFill(lineColour));
}

void RegionGrid::PaintHeader(wxDC& dc)
{
    const wxColour ground = wxSystemSettings::GetColour(wxSYS_COLOUR_BTNFACE);
    const int width = GetClientSize().x;
    FillRectangle(dc, {0, 0, width, headerHeight}, ground);
    FillRectangle(dc, {0, headerHeight - 1, width, 1}, ThemedFill(lineColour));
    dc.SetFont(GetFont());
    dc.SetTextForeground(ReadableOn(ground, *wxBLACK));
    for (size_t column = 0; column < columns.size(); ++column) {
        const wxRect area(lefts[column], 0, lefts[column + 1] - lefts[column], headerHeight);
        if (column > 0)
            FillRectangle(dc, {area.x, 0, 1, headerHeight}, ThemedFill(lineColour));
        const wxString label = Translated(columns[column].label);
        if (dc.GetTextExtent(label).x <= area.width)
            dc.DrawLabel(label, area, wxALIGN_CENTRE);
    }
}

void RegionGrid::OnPaint(wxPaintEvent&)
{
    wxPaintDC dc(this);
    const wxSize size = GetClientSize();
    const wxColour ground = ThemedFill(*wxWHITE);
    FillRectangle(dc, wxRect(size), ground);
    for (int row = GetRowAt(headerHeight);
         row >= 0 && row < GetRowCount() && headerHeight + tops[row] - scrolled < size.y; ++row)
        PaintRow(dc, row);

    const wxColour accent = ReadableOn(ground, wxSystemSettings::GetColour(wxSYS_COLOUR_HIGHLIGHT));
    if (press && press->dropRow >= 0 && press->dropRow <= GetRowCount())
        FillRectangle(dc, {0, headerHeight + tops[press->dropRow] - scrolled - 1, size.x, ToPixels(3)},
                      accent);
    if (focusedRegion && std::ranges::count(GetClickRegions(focusedRegion->row), *focusedRegion) == 0)
        focusedRegion.reset(); // its row has changed
    if (focusedRegion && HasFocus()) {
        dc.SetPen(wxPen(accent, ToPixels(2)));
        dc.SetBrush(*wxTRANSPARENT_BRUSH);
        dc.DrawRectangle(GetRegionRect(*focusedRegion).Inflate(1));
    }
    if (headerHeight > 0)
        PaintHeader(dc);
}
