#pragma once

#include "common/annotations/MovieIndex.h"
#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/session/ISessionPanel.h"

#include <utility>
#include <vector>

class SessionFrame;
class wxGrid;

/// How many frames are cut from the start and the end of films when they play in a sequence. A value counts
/// as soon as its cell is left, or the session is saved.
class HandlesPanel : public QuorvaneDialog, public ISessionPanel
{
public:
    explicit HandlesPanel(SessionFrame& frame);
    static inline OneWindow<HandlesPanel> instance;

    /// Only the films among them get a row, and those that the sequences among them play at the time.
    void ShowMovies(const std::vector<MovieIndex>& chosen);

private:
    class Table;

    void OnSessionChange(SessionChange change) override;
    void HidePanel() override { Hide(); }
    void RefreshRows();
    void FitColumns();

    SessionFrame& frame;
    /// With each item's registrationSerial: in another session the same numbers name other items.
    std::vector<std::pair<MovieIndex, int>> movies;
    wxGrid* grid;
    Table* table; ///< owned by the grid
};
