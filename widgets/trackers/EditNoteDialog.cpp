/*
 * Edits a copy of one note and hands the result to the callback given to Edit, which therefore has
 * to come before any saving. The grid records which of the original pictures are left, so the
 * callback gets indexes into the list that its caller passed in. "Save" calls it in any case,
 * Finish only after a change.
 */
#include "widgets/trackers/EditNoteDialog.h"

#include "widgets/controls/Fonts.h"
#include "widgets/controls/RegionGrid.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"

#include <wx/sizer.h>
#include <wx/textctrl.h>

#include <numeric>
#include <utility>

// One cell that holds all pictures as tiles. `pictures` and `kept` run in parallel, so whatever
// removes from one must remove the same place from the other.
class EditNoteDialog::FrameGrid : public RegionGrid
{
public:
    FrameGrid(wxWindow* parent, const wxSize& size, TrackerLook look)
        : RegionGrid(parent, 10386, {}, size), look(std::move(look))
    {
        SetColumns({{}});
        SetRowHeight(25, RowHeights::Growing);
    }

    void SetPictures(std::vector<NotePicture> all)
    {
        pictures = std::move(all);
        kept.resize(pictures.size());
        // Three pictures start as 0, 1, 2; without the middle one, 0, 2 are left. Erasing alone
        // keeps them ascending.
        std::iota(kept.begin(), kept.end(), 0);
        SetRowCount(1);
    }

    std::vector<size_t> kept; ///< for each tile its place among all pictures

private:
    enum Region { Delete, Picture };

    void DrawCell(CellRendererCommon& cell) override
    {
        // Tiles start at 12 because the delete icon begins 11 above its tile, which leaves it at
        // 1, still inside the cell.
        const std::vector<wxRect> tiles = DrawNotePictures(cell, *this, look, pictures, 12, Picture);
        // Also for a picture that is missing, since the note cannot be published with it.
        for (int index = 0; const wxRect& tile : tiles) {
            if (pictures[index].isRemovable)
                cell.DrawClickableBitmap(deleteIcon, tile.GetRight() - 7, tile.y - 11, Delete, index);
            ++index;
        }
    }

    // The tag is a place among the tiles that are left, not an original index: once the middle one
    // of three is gone, tag 1 means original picture 2.
    void OnRegionClick(const CellClickRegion& region) override
    {
        if (region.id == Picture)
            return ShowInFrameViewer(*this, look, pictures.at(region.tag));
        pictures.erase(pictures.begin() + region.tag);
        kept.erase(kept.begin() + region.tag);
        SetRowCount(1);
    }

    const TrackerLook look;
    const wxBitmap deleteIcon = ResourceBase::BitmapFromResource("../Images/sgr_delete.png");
    std::vector<NotePicture> pictures;
};

EditNoteDialog::EditNoteDialog(wxWindow* parent, std::string_view title, const TrackerLook& look)
    : QuorvaneDialog(parent, 10381, title, Leave::Freely, wxRESIZE_BORDER)
{
    const wxSize half(ScaledForText(400), ScaledForText(165));
    noteText = new wxTextCtrl(this, 10385, wxString(), wxDefaultPosition, half, wxTE_MULTILINE);
    frameGrid = new FrameGrid(this, half, look);
    column->Add(noteText, wxSizerFlags(1).Expand().Border());
    column->Add(frameGrid, wxSizerFlags(1).Expand().Border());
    AddButton(wxID_CANCEL, "Cancel");
    AddButton(10388, "Save", [this] {
        // The controls are read after this, so closing must leave them alive.
        Close();
        onSave(FromWx(noteText->GetValue()), frameGrid->kept);
    });
    FitAndCentre();
    SetMaxSize(FromDIP(wxSize(1920, 2048)));
}

void EditNoteDialog::Edit(const std::string& text, std::vector<NotePicture> pictures, Save save)
{
    onSave = std::move(save);
    shownPictures = pictures.size();
    noteText->ChangeValue(ToWx(text));
    // Read back from the control, which may return the text in another form, such as with other
    // line ends. An untouched note then compares equal in Finish.
    shownText = FromWx(noteText->GetValue());
    noteText->SetInsertionPointEnd();
    noteText->SetFocus();
    frameGrid->SetPictures(std::move(pictures));
    Show();
    Raise();
}

void EditNoteDialog::Finish()
{
    // A hidden dialog has already been saved or cancelled, and must not save again.
    if (!IsShown())
        return;
    Hide();
    const std::string text = FromWx(noteText->GetValue());
    // Pictures can only be removed, so comparing their number is enough to notice a change.
    if (text != shownText || frameGrid->kept.size() != shownPictures)
        onSave(text, frameGrid->kept);
}
