#include "widgets/shotgrid/ShotgunAttachUsers.h"

#include "common/foundations/Text.h"
#include "common/shotgrid/ShotgunExportList.h"
#include "common/shotgrid/ShotgunSite.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/RegionGrid.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"

#include <wx/sizer.h>
#include <wx/srchctrl.h>

#include <vector>

class ShotgunAttachUsers::Grid : public RegionGrid
{
public:
    Grid(wxWindow* parent, ShotgunExportList& list)
        : RegionGrid(parent, 10439, {}, {ScaledForText(300), ScaledForText(300)}), list(list)
    {
        SetColumns({{}});
        SetRowHeight(30);
    }

    std::vector<ShotgunAddressee> entries;
    int serial = ShotgunExportList::allNotes;

private:
    void DrawCell(CellRendererCommon& cell) override
    {
        const ShotgunAddressee& entry = entries[cell.row];
        const bool isFixed = serial != list.allNotes && list.GetAddressees(list.allNotes).contains(entry);
        const wxColour ink = isFixed ? wxColour(128, 128, 128) : *wxBLACK;
        cell.DrawBitmap(entry.isGroup ? groupIcon : userIcon, 7, 7);
        const auto drawAt = [&](const std::string& text, int x) {
            cell.DrawClippedText(text, x, (cell.GetHeight() - cell.Measure(text).y) / 2, ink);
        };
        drawAt(entry.name, 60);
        cell.SetFont(14);
        drawAt(list.GetAddressees(serial).contains(entry) ? "☑" : "☐", 34);
        if (!isFixed)
            cell.RegisterClickRegion({0, 0, cell.GetWidth() - 1, cell.GetHeight() - 1}, 0);
    }

    void OnRegionClick(const CellClickRegion& region) override
    {
        list.ToggleAddressee(serial, entries.at(region.row));
        RequestRefresh();
    }

    ShotgunExportList& list;
    const wxBitmap groupIcon = ResourceBase::BitmapFromResource("../Images/BuddyList.png");
    const wxBitmap userIcon = ResourceBase::BitmapFromResource("../Images/BuddyListUser.png");
};

ShotgunAttachUsers::ShotgunAttachUsers(wxWindow* parent, const ShotgunSite& site, ShotgunExportList& list)
    : QuorvaneDialog(parent, 10422, "ShotGrid Users", Leave::Freely, wxRESIZE_BORDER), site(site),
      searchControl(new wxSearchCtrl(this, 10514)), grid(new Grid(this, list))
{
    searchControl->Bind(wxEVT_TEXT, [this](wxCommandEvent&) { RefreshGrid(); });
    column->Add(searchControl, wxSizerFlags().Expand().Border());
    column->Add(grid, wxSizerFlags(1).Expand().Border());
    FitAndCentre();
}

void ShotgunAttachUsers::ShowInstance(int serial)
{
    grid->serial = serial;
    searchControl->ChangeValue(wxString());
    searchControl->SetFocus();
    RefreshGrid();
    ShowModal();
}

void ShotgunAttachUsers::RefreshGrid()
{
    const std::string wanted = FoldCase(FromWx(searchControl->GetValue()));
    grid->entries = site.GetAddressees();
    std::erase_if(grid->entries, [&](const ShotgunAddressee& entry) {
        return FoldCase(entry.name).find(wanted) == std::string::npos;
    });
    grid->SetRowCount(grid->entries.size());
}
