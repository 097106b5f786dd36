#pragma once

#include "common/nim/NimExportNote.h"
#include "widgets/controls/RegionGrid.h"
#include "widgets/controls/ThumbnailCache.h"

#include <string>
#include <vector>

/// The notes that are about to go to NIM: on the left the daily, on the right its notes and pictures. A click
/// on a picture shows it large.
class NIMExportListGrid : public RegionGrid
{
public:
    explicit NIMExportListGrid(wxWindow* parent);

    struct Row {
        NimExportNote notes;
        std::string name; ///< of the daily; empty, like its icon, while that is not known
        ThumbnailSource icon;
    };
    void ShowNotes(std::vector<Row> shown);

    enum Region { Picture = 9 };

private:
    void DrawCell(CellRendererCommon& cell) override;
    void DrawNotes(CellRendererCommon& cell, const NimExportNote& notes);
    void OnRegionClick(const CellClickRegion& region) override;

    std::vector<Row> rows;
};
