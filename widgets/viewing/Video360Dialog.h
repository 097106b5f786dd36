#pragma once

#include "widgets/viewing/ToolWindow.h"

#include <wx/timer.h>

#include <vector>

/// The 360-degree view: its switch and its field of view, which are the whole session's, how fast dragging
/// turns it for this user, and the way through the drawings that were made in it.
class Video360Dialog : public ToolWindow
{
public:
    static inline OneWindow<Video360Dialog> instance;

    explicit Video360Dialog(SessionFrame& frame);

    void OnSessionChange(SessionChange change) override;

private:
    wxSizer* MakeSliders();
    void TellFieldOfView();
    void AddAnnotationControls();

    void UpdateControls() override;
    void UpdateAnnotationControls();

    wxCheckBox* enable;
    wxSlider* fieldOfView;
    wxStaticText* fieldOfViewText;
    wxTimer fieldOfViewTold; ///< to the others, while the thumb is held
    wxSlider* speed;
    wxStaticText* speedText;
    std::vector<wxWindow*> annotationControls;
};
