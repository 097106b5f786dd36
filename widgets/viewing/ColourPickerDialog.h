#pragma once

#include "widgets/viewing/Hsv.h"
#include "widgets/viewing/ToolWindow.h"

#include <array>
#include <cstdint>

class ColourArea;

/// Chooses the colour and the opacity of drawings, or of texts: on a wheel, with sliders, from a palette, in
/// a spectrum, or from the picture. Both are preferences, and the others are told the colour of drawings.
class ColourPickerDialog : public ToolWindow
{
public:
    enum class Mode { LineColour, TextColour };
    static inline OneWindow<ColourPickerDialog> instance;

    explicit ColourPickerDialog(SessionFrame& frame);

    void Edit(Mode edited); ///< begins on the wheel
    void OnSessionChange(SessionChange) override {}

private:
    enum Page { Page_Wheel, Page_Sliders, Page_Palette, Page_Spectrum, Page_Count };
    enum Model { Model_Rgb, Model_Hsv, Model_Grey };

    wxSizer* MakePageButtons();
    wxWindow* MakeWheelPage();
    wxWindow* MakeSliderPage();
    wxWindow* MakePalettePage();
    wxWindow* MakeSpectrumPage();
    wxSizer* MakeSwatchRow();

    void ShowPage(Page page);
    void UpdateControls() override;
    void UpdateChannelSliders();
    void UpdateSwatch();
    void OnChannelSlider();

    uint32_t GetStored() const; ///< red in the lowest byte, the opacity in the highest
    Rgb GetColour() const;
    void SetColour(Rgb colour); ///< with the opacity of the slider
    void SetHsv(Hsv colour);

    void StartPicking(); ///< the next click in the picture gives the colour
    void StopPicking();
    void OnHidden() override { StopPicking(); }

    Mode mode = Mode::LineColour;
    Hsv hsv; ///< as it was picked: black and grey have a hue here, too

    std::array<wxWindow*, Page_Count> pages;
    ColourArea* wheel;
    ColourArea* spectrum;
    wxSlider* brightness;
    wxChoice* model;
    std::array<wxStaticText*, 3> channelLabels;
    std::array<wxSlider*, 3> channels;
    wxWindow* swatch;
    wxSlider* opacity;
};
