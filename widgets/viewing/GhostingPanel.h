#pragma once

#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/session/ISessionPanel.h"

class SessionFrame;
class wxCheckBox;
class wxSpinCtrl;

/// Whether the drawings of neighbouring frames are seen, and of how many. All but the last switch is for the
/// whole session.
class GhostingPanel : public QuorvaneDialog, public ISessionPanel
{
public:
    static inline OneWindow<GhostingPanel> instance;

    explicit GhostingPanel(SessionFrame& frame); ///< its child

    void Refresh(); ///< shows the session's values; nothing is sent

    void OnSessionChange(SessionChange change) override;
    void HidePanel() override { Hide(); }

private:
    using wxWindow::Refresh;
    wxSpinCtrl* AddCount(const char* label);
    void Apply();

    SessionFrame& frame;
    wxCheckBox* ghosting;
    wxSpinCtrl* before;
    wxSpinCtrl* after;
    wxCheckBox* inSavedFrames;
};
