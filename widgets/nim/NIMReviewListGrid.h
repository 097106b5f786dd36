#pragma once

#include "common/nim/NIMRecord.h"
#include "widgets/controls/RegionGrid.h"
#include "widgets/controls/ThumbnailCache.h"

#include <functional>
#include <vector>

/// One level of NIM: a picture and a text for each record, and for dailies the button that adds them.
class NIMReviewListGrid : public RegionGrid
{
public:
    struct Actions {
        std::function<ThumbnailSource(const std::string& path)> getIcon;
        std::function<void(int row)> open;
        std::function<bool(const NIMRecord&)> canAdd;
        std::function<void(const NIMRecord&)> add;
    };
    NIMReviewListGrid(wxWindow* parent, Actions actions);

    void ShowRecords(NimLevel shownLevel, std::vector<NIMRecord> shown);
    const std::vector<NIMRecord>& GetRecords() const { return records; }
    void SetIconPath(int id, const std::string& path);

    enum Region { Open = 1, Add = 4 };

private:
    void DrawCell(CellRendererCommon& cell) override;
    void DrawText(CellRendererCommon& cell, const NIMRecord& record);
    void OnRegionClick(const CellClickRegion& region) override;
    void OnCellClick(int row, int column) override;

    const Actions actions;
    NimLevel level = NimLevel::Jobs;
    std::vector<NIMRecord> records;
};
