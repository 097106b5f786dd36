#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/session/DrawingTool.h"
#include "widgets/viewing/ToolWindow.h"

#include <optional>
#include <string>
#include <vector>

class wxComboBox;

/// The ratio, the opacity and the place of an item's mask. Every ratio that it shows joins the user's list of
/// presets.
class MaskingPanel : public ToolWindow
{
public:
    static inline OneWindow<MaskingPanel> instance;

    explicit MaskingPanel(SessionFrame& frame);

    void OnSessionChange(SessionChange change) override;

private:
    wxSizer* MakeRatioRow();
    wxSizer* MakeOpacityRows();
    wxSizer* MakePlaceRow();

    void UpdateControls() override;
    void ShowName(const std::string& name);
    void FillPresets();

    void OnKey(wxKeyEvent& event);
    void ApplyText(const std::string& text);
    void RemovePreset();
    void SetOpacity(int percent);

    // -- While the mask is moved, the mask tool takes the place of the user's tool

    void StartMoveMask();
    void EndMoveMask();
    void EndMoveMaskIfOver(); ///< another tool, another item, or no mask any more
    void SetMoving(MovieIndex movie, bool moving);
    void OnHidden() override;

    struct MaskMove {
        MovieIndex movie;
        DrawingTool savedTool;
    };
    std::optional<MaskMove> maskMove;
    MovieIndex shownMovie;
    std::string shownName; ///< as long as the mask has it, the field keeps what the user is typing

    wxComboBox* field;
    wxButton* removeButton;
    wxSlider* opacity;
    wxCheckBox* applyToAll;
    wxButton* moveButton;
    std::vector<wxWindow*> controlsOfMask; ///< of no use without one
};
