#pragma once

#include <wx/bitmap.h>
#include <wx/colour.h>
#include <wx/font.h>
#include <wx/gdicmn.h>
#include <wx/image.h>

#include <functional>
#include <string>
#include <utility>
#include <vector>

class RegionGrid;
class wxDC;

/// A part of a cell that can be clicked.
struct CellClickRegion {
    int id = 0; ///< what it does; each grid has its own numbers
    int x = 0, y = 0, width = 0, height = 0;
    int column = 0, row = 0;
    int tag = -1; ///< which of several like regions of the cell it is

    /// The right and the lower edge count as inside.
    bool Contains(int atX, int atY, int atColumn, int atRow) const;
    bool operator==(const CellClickRegion&) const = default;
};

/// One cell of a RegionGrid, with the means to draw it.
///
/// Places count from the cell's upper left corner. All lengths are those for 96 dots per inch and grow with
/// the screen's texts; all colours are those for light ground and follow the theme and the selection. So a
/// grid applies no scale and no theme of its own.
class CellRendererCommon
{
public:
    const int row, column;

    int GetWidth() const { return size.x; }
    int GetHeight() const { return size.y; }
    bool IsSelected() const;

    /// Asks for a row of at least that height, in a grid whose rows grow. Wrapped texts and tiles do so
    /// themselves.
    void NeedHeight(int height);

    // -- Texts. Each gives the rectangle that it took, so that the next can go beside or below it.

    void SetFont(int points, bool bold = false); ///< at first the grid's own
    wxSize Measure(const std::string& text) const;

    /// One line, cut at the cell's right edge, or `kept` before it. An empty text takes the room of a blank.
    wxRect DrawClippedText(const std::string& text, int x, int y, const wxColour& colour = *wxBLACK,
                           int kept = 0);
    /// The same, but what doesn't fit is left out in between, and numbers last: they tell shots and versions
    /// apart.
    wxRect DrawName(const std::string& name, int x, int y, const wxColour& colour = *wxBLACK, int kept = 0);
    wxRect DrawCentredText(const std::string& text, int y, const wxColour& colour = *wxBLACK);
    wxRect DrawLinkText(const std::string& text, int x, int y, const wxColour& colour, int id, int tag = -1);
    /// In the lines of WrapNoteText, as far as the cell's right edge.
    wxRect DrawWrappedText(const std::string& text, int x, int y, const wxColour& colour = *wxBLACK);

    // -- Areas and lines

    void DrawFilledRectangle(const wxRect& area, const wxColour& colour);
    void DrawClickableRectangle(const wxRect& area, const wxColour& colour, int id, int tag = -1);
    /// Exactly that colour in every theme, with a thin border.
    void DrawSwatch(const wxRect& area, const wxColour& colour);
    /// A push button that reacts to the pointer.
    void DrawButton(const std::string& label, const wxRect& area, int id, int tag = -1);

    // -- Pictures

    /// An icon at its own size.
    void DrawBitmap(const wxBitmap& bitmap, int x, int y);
    void DrawClickableBitmap(const wxBitmap& bitmap, int x, int y, int id, int tag = -1);

    /// As large as fits, in the middle of the box. Pass the same wxImage object or a copy of it each time:
    /// the grid keeps the scaled form. For a picture that is not there yet, pass an empty image: the built-in
    /// picture `placeholder` ("../Images/Cell.png") is drawn; call RegionGrid::RequestRefresh when it has
    /// come.
    void DrawPicture(const wxImage& image, const wxRect& box, const std::string& placeholder = "");
    /// The same for a bitmap that was made for `GetPixelSize(box.GetSize())`.
    void DrawPicture(const wxBitmap& bitmap, const wxRect& box);
    /// The screen's pixels that an area of that size covers.
    wxSize GetPixelSize(const wxSize& area) const;

    /// Pictures in tiles of 117 by 64, in as many lines from `y` down as the cell's width demands. A picture
    /// that is there stands on black, and is the region `id` with its index as the tag. Returns the tiles.
    std::vector<wxRect> DrawTiles(int count, int y, const std::function<wxImage(int index)>& getImage,
                                  const std::string& placeholder, int id);

    /// Makes any area clickable. Where regions overlap, the first one counts.
    void RegisterClickRegion(const wxRect& area, int id, int tag = -1);

    static wxBitmap ScaleBitmapToFit(const wxImage& image, const wxSize& box);

private:
    friend class RegionGrid;
    /// Without a device nothing is painted; regions and the needed height come out the same.
    CellRendererCommon(RegionGrid& grid, int row, int column, const wxRect& pixels, wxDC* dc);

    wxRect ToWindow(const wxRect& area) const;
    enum class Losing { End, Middle };
    wxString Cut(const std::string& text, int width, Losing part = Losing::End) const;
    wxRect PaintLine(const wxString& line, int x, int y, const wxColour& colour);
    wxSize Measure(const wxString& text) const;
    void PaintText(const wxString& text, const wxRect& area, const wxColour& colour);
    void Fill(const wxRect& area, const wxColour& colour);
    wxColour GetGroundAt(const wxPoint& place) const;

    RegionGrid& grid;
    wxDC* const dc;
    const wxPoint corner;
    const wxSize size;
    wxFont font;
    std::vector<std::pair<wxRect, wxColour>> fills;
    std::vector<CellClickRegion> regions;
    int neededHeight = 0;
};
