#pragma once

#include "common/annotations/MovieIndex.h"
#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/session/ISessionPanel.h"

#include <string>
#include <vector>

class SessionFrame;
class wxGrid;

/// How many frames are cut from the start and the end of films when they play in a sequence. A value counts
/// as soon as its cell is left.
class HandlesPanel : public QuorvaneDialog, private ISessionPanel
{
public:
    explicit HandlesPanel(SessionFrame& frame);
    static inline OneWindow<HandlesPanel> instance;

    void ShowMovies(std::vector<MovieIndex> changed); ///< only the films among them get a row

private:
    class Table;

    void OnSessionChange(SessionChange change) override;
    void HidePanel() override { Hide(); }
    void RefreshRows();
    void FitColumns();

    SessionFrame& frame;
    std::string room;
    std::vector<MovieIndex> movies;
    wxGrid* grid;
    Table* table; ///< owned by the grid
};
