#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/foundations/ViewingModes.h"
#include "widgets/controls/CommandId.h"
#include "widgets/controls/QuorvaneSlider.h"

#include <wx/panel.h>

#include <string>
#include <utility>
#include <vector>

class BitmapButton;
class ChoiceField;
class ClickableStaticText;
class SessionFrame;
class wxBitmapButton;
class wxSizer;
class wxSlider;

/// The two rows below the picture: the timeline with the time, and the buttons.
class TransportBar : public wxPanel
{
public:
    explicit TransportBar(SessionFrame& frame);

    void UpdateControls(); ///< everything, with what may be used now
    /// Time and playhead, after every shown frame: it does nothing as long as nothing has changed.
    void UpdateTimeline();
    void UpdateMarks(); ///< drawings and members of a sequence on the timeline
    void UpdatePlayPauseButtons();
    void UpdateLoopButton();
    void UpdateToolIcon();
    void UpdateDrawingColour();
    void ApplyVolume(); ///< the preference, to slider and media

private:
    /// What the timeline showed last.
    struct Shown {
        MovieIndex movie;
        int frame = -1;
        int frameCount = -1;
        TimeDisplay timeDisplayMode = TimeDisplay_FrameNumber;
        int inFrame = -1, outFrame = -1;
        bool playOnlyRange = true;
        std::string time = "00:00:00.000"; ///< with the frame count, which opening an item may change
        bool operator==(const Shown&) const = default;
    };
    Shown GetState() const;

    wxSizer* MakeTimelineRow();
    wxSizer* MakeControlsRow();
    wxSizer* MakeTransportButtons();
    wxSizer* MakeVolume();
    wxSizer* MakeTools();
    BitmapButton* AddButton(wxSizer& row, CommandId command, const std::string& image,
                            const std::string& help, bool repeats = false);
    wxBitmapButton* MakePictureButton(CommandId command, const std::string& image, const std::string& help);
    void EnableCommandControls();
    void OnDragged(QuorvaneSlider::Drag drag);
    void ShowTimeDisplayMenu();
    void OnVolume();
    void OnMute();

    SessionFrame& frame;
    Shown shown;
    int mutedVolume = 256;
    MovieIndex draggedMovie;
    float speedBeforeDrag = 0;
    std::vector<std::pair<wxWindow*, CommandId>> commandControls; ///< each is enabled with its command

    ClickableStaticText* time;
    wxBitmapButton* timeDisplay;
    QuorvaneSlider* timeline;
    wxBitmapButton* loop;
    ChoiceField* media;
    BitmapButton* pause;
    BitmapButton* play;
    wxSlider* volume;
    wxBitmapButton* speaker;
    ChoiceField* tool;
    wxWindow* drawingColour;
};

/// No control in the window takes the focus: the keys stay with the picture. Everything that these controls
/// do is in the menus too.
void KeepKeysOff(wxWindow& window);
