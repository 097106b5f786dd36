#pragma once

#include "common/session/StereoDisplaySettings.h"
#include "widgets/session/HeldKey.h"
#include "widgets/viewing/ToolWindow.h"

/// How a stereo picture is read and shown. The two convergences are the whole session's; the rest is this
/// user's own.
class StereoOptions : public ToolWindow
{
public:
    static inline OneWindow<StereoOptions> instance;

    explicit StereoOptions(SessionFrame& frame);

    void OnSessionChange(SessionChange change) override;

private:
    wxSizer* MakeChoices();
    wxSlider* AddConvergence(const char* label, float StereoDisplaySettings::*field);

    void UpdateControls() override;
    void Change(const std::function<void(StereoDisplaySettings&)>& change); ///< and tells the others
    void SetEyes(StereoEyes chosen);
    void OnKey(wxKeyEvent& event);

    HeldKey heldKey;
    wxCheckBox* enable;
    wxWindow* settings; ///< all that needs the stereo display
    wxChoice* input;
    wxChoice* output;
    wxChoice* aspectRatio;
    wxChoice* eyes;
    wxSlider* imageConvergence;
    wxSlider* overlayConvergence;
    wxButton* reset; ///< the convergences
};
