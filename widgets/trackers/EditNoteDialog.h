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
    /// Shows the dialog with this note. Finish the earlier one first: what this shows may depend on it.
    void Edit(const std::string& text, std::vector<NotePicture> pictures, Save save);
    /// Before the user goes on elsewhere: saves what they have changed, as "Save" does, and hides the dialog.
    /// Only its own "Cancel" and close box drop that.
    void Finish();

private:
    class FrameGrid;

    wxTextCtrl* noteText;
    std::string shownText;
    size_t shownPictures = 0;
    FrameGrid* frameGrid;
    Save onSave;
};
