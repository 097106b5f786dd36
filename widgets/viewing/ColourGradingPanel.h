#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/session/ColourSettings.h"
#include "widgets/session/HeldKey.h"
#include "widgets/viewing/ToolWindow.h"

#include <wx/timer.h>

#include <span>
#include <utility>
#include <vector>

class OcioSection;
class ScrolledContent;
struct GradingSlider;

/// The controls of an item's grading. Each writes its own field of the record and no other, so what somebody
/// else has changed a moment ago stays.
class ColourGradingPanel : public ToolWindow
{
public:
    static inline OneWindow<ColourGradingPanel> instance;

    explicit ColourGradingPanel(SessionFrame& frame);

    void OnSessionChange(SessionChange change) override;

private:
    struct SliderRow {
        const GradingSlider& kind;
        wxSlider* slider;
        wxStaticText* label;
    };

    wxSizer* MakeOutputBoxes();
    wxSizer* MakeSliders(const char* header, std::span<const GradingSlider> kinds,
                         std::initializer_list<wxWindow*> moreButtons = {});
    wxWindow* MakeGammaButton(const char* label, float factor);
    wxSizer* MakeSwitches();

    void RequestRefresh(); ///< all requests of a quarter of a second are served at its end
    void UpdateControls() override;
    void Change(const std::function<void(ColourSettings&)>& change); ///< and shows it at once
    void OnApplyChangesToAllMovies(bool on);
    void OnKey(wxKeyEvent& event);
    bool MayGrade() const;

    wxTimer refreshTimer;
    HeldKey heldKey;
    MovieIndex shownMovie;

    ScrolledContent* content;
    wxWindow* gradingControls; ///< the left half
    std::vector<SliderRow> sliders;
    std::vector<std::pair<ColourChannels, wxCheckBox*>> channelBoxes;
    wxCheckBox* invert;
    OcioSection* ocio;
    wxCheckBox* applyToAll;
    wxCheckBox* linearToLog;
    wxCheckBox* applySettings;
    wxChoice* range;
};
