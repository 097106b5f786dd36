#pragma once

#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/trackers/NotePictures.h"

#include <functional>
#include <string>
#include <vector>

class wxTextCtrl;

/// Changes the text of one note before it is published, and takes pictures out of it. Not modal.
class EditNoteDialog : public QuorvaneDialog
{
public:
    EditNoteDialog(wxWindow* parent, std::string_view title, const TrackerLook& look);

    /// `keptPictures`: their indexes, ascending.
    using Save = std::function<void(const std::string& text, const std::vector<size_t>& keptPictures)>;
    /// Shows the dialog with this note in place of an earlier one. `save` is called only for "Save".
    void Edit(const std::string& text, std::vector<NotePicture> pictures, Save save);

private:
    class FrameGrid;

    wxTextCtrl* noteText;
    FrameGrid* frameGrid;
    Save onSave;
};
