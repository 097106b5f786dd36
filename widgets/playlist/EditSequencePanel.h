#pragma once

#include "common/annotations/MovieIndex.h"
#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/session/ISessionPanel.h"

#include <string>
#include <vector>

class MovieGrid;
class SessionFrame;
class wxTextCtrl;

/// Renames a sequence, and adds, removes and reorders its films. Nothing changes in the session before
/// "Apply".
class EditSequencePanel : public QuorvaneDialog, public ISessionPanel
{
public:
    EditSequencePanel(wxWindow* parent, SessionFrame& frame);
    static inline OneWindow<EditSequencePanel> instance;

    void Load(MovieIndex movie); ///< edits that were not applied are dropped

private:
    wxSizer* MakeButtons();
    void OnSessionChange(SessionChange change) override;
    void HidePanel() override { Hide(); }
    bool IsSequenceThere() const;
    void TakeOverChanges();
    void CheckSequenceStillExists();

    void RefreshList();
    void OnAdd();
    void OnRemove();
    void OnReordered(const std::vector<MovieIndex>& order);
    void OnApply();
    void RemoveSequence();
    bool RemoveMissingMembers();

    SessionFrame& frame;
    MovieIndex sequence;
    int serial = -1; ///< the item's own: in another session its number names another one
    std::string loadedFileName;
    std::vector<MovieIndex> loadedFilms, films; ///< one for each row
    bool isClosing = false;                     ///< the user is being told that the sequence is gone

    wxTextCtrl* name = nullptr;
    MovieGrid* list = nullptr;
    wxButton *remove = nullptr, *apply = nullptr;
    wxDialog* picker = nullptr; ///< while it is shown
};

void TellThatMembersAreMissing(wxWindow* parent);
