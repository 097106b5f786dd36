#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

class ShotgunExportList;
class ShotgunSite;
class wxSearchCtrl;

/// Chooses the users and groups that one note, or all, are addressed to. Each click counts at once.
class ShotgunAttachUsers : public QuorvaneDialog
{
public:
    ShotgunAttachUsers(wxWindow* parent, const ShotgunSite& site, ShotgunExportList& list);

    void ShowInstance(int serial); ///< modal; the note's, or ShotgunExportList::allNotes
    void RefreshGrid();            ///< the site's people have arrived

private:
    class Grid;

    const ShotgunSite& site;
    wxSearchCtrl* searchControl;
    Grid* grid;
};
