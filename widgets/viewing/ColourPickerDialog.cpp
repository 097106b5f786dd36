#include "widgets/viewing/ColourPickerDialog.h"

#include "common/preferences/Preferences.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/viewing/ColourSpectrumControl.h"
#include "widgets/viewing/ColourWheelControl.h"

#include <wx/bmpbuttn.h>
#include <wx/choice.h>
#include <wx/panel.h>
#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/statline.h>
#include <wx/stattext.h>

namespace
{

// clang-format off
constexpr Rgb palette[] = {
    {0, 0, 0},       {154, 54, 4},    {51, 51, 2},     {4, 54, 4},
    {4, 54, 104},    {4, 4, 130},     {54, 54, 154},   {54, 54, 54},
    {130, 4, 4},     {254, 104, 4},   {129, 129, 4},   {4, 129, 4},
    {4, 129, 129},   {4, 4, 254},     {104, 104, 154}, {127, 127, 127},
    {254, 4, 4},     {254, 154, 4},   {154, 204, 4},   {54, 154, 104},
    {54, 204, 204},  {54, 104, 254},  {130, 4, 130},   {154, 154, 154},
    {254, 4, 254},   {254, 204, 4},   {254, 254, 4},   {4, 254, 4},
    {4, 254, 254},   {4, 204, 254},   {154, 54, 104},  {192, 192, 192},
    {254, 154, 204}, {254, 204, 154}, {254, 254, 154}, {204, 254, 204},
    {204, 254, 254}, {154, 204, 254}, {204, 154, 254}, {255, 255, 255},
};
// clang-format on
constexpr int paletteColumns = 8;

Rgb Unpack(uint32_t colour)
{
    return {static_cast<int>(colour & 255), static_cast<int>(colour >> 8 & 255),
            static_cast<int>(colour >> 16 & 255)};
}

wxWindow* MakePictureButton(wxWindow* parent, const wxBitmap& picture, const wxString& name,
                            std::function<void()> pressed)
{
    auto* const button = new wxBitmapButton(parent, wxID_ANY, picture, wxDefaultPosition, wxDefaultSize,
                                            wxBU_EXACTFIT | wxBORDER_NONE);
    button->SetName(name);
    button->Bind(wxEVT_BUTTON, [pressed](wxCommandEvent&) { pressed(); });
    return button;
}

/// A picture of the colour: themes paint their own over the ground of a button.
wxBitmap MakePatch(Rgb colour)
{
    const int side = ScaledForText(20);
    wxImage patch(side, side);
    patch.SetRGB(wxRect(0, 0, side, side), 128, 128, 128);
    patch.SetRGB(wxRect(1, 1, side - 2, side - 2), colour.red, colour.green, colour.blue);
    return wxBitmap(patch);
}

} // namespace

// -- The controls -------------------------------------------------------------------------------------------

ColourPickerDialog::ColourPickerDialog(SessionFrame& frame) : ToolWindow(frame, 10053, "Colour")
{
    column->Add(MakePageButtons(), wxSizerFlags().CentreHorizontal());
    column->Add(new wxStaticLine(this), wxSizerFlags().Expand().Border(wxTOP | wxBOTTOM));
    pages = {MakeWheelPage(), MakeSliderPage(), MakePalettePage(), MakeSpectrumPage()};
    for (wxWindow* page : pages)
        column->Add(page, wxSizerFlags().CentreHorizontal());
    column->Add(MakeSwatchRow(), wxSizerFlags().Expand().Border());

    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(MakeLabel(this, "Opacity"), wxSizerFlags().CentreVertical());
    opacity = MakeSlider(this, "Opacity", 0, 255, 140, [this](int) { SetColour(GetColour()); });
    row->Add(opacity, wxSizerFlags(1).CentreVertical());
    column->Add(row, wxSizerFlags().Expand().Border(wxLEFT));
    ShowPage(Page_Wheel);
}

wxSizer* ColourPickerDialog::MakePageButtons()
{
    constexpr const char* names[Page_Count] = {"Wheel", "Slider", "Palette", "Spectrum"};
    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    for (const Page page : {Page_Wheel, Page_Sliders, Page_Palette, Page_Spectrum}) {
        const wxBitmap picture =
            ResourceBase::BitmapFromResource(std::string("../Images/Colour") + names[page] + ".png");
        row->Add(MakePictureButton(this, picture, Translated(names[page]), [this, page] { ShowPage(page); }));
    }
    return row;
}

wxWindow* ColourPickerDialog::MakeWheelPage()
{
    auto* const page = new wxPanel(this);
    wheel = new ColourWheelControl(page, [this](Hsv picked) { SetHsv(picked); });
    brightness = MakeSlider(
        page, "Brightness", 0, 255, -1,
        [this](int value) {
            SetHsv({hsv.hue, hsv.saturation, value});
        },
        wxSL_VERTICAL | wxSL_INVERSE);
    page->SetSizer(new wxBoxSizer(wxHORIZONTAL));
    page->GetSizer()->Add(wheel, wxSizerFlags().CentreVertical().Border());
    page->GetSizer()->Add(brightness, wxSizerFlags().Expand().Border());
    return page;
}

wxWindow* ColourPickerDialog::MakeSliderPage()
{
    auto* const page = new wxPanel(this);
    model = MakeChoice(page, "Model", {"Red, Green, Blue", "Hue, Saturation, Brightness", "Greyscale"},
                       [this](int) { ShowPage(Page_Sliders); });
    auto* const grid = new wxFlexGridSizer(2);
    grid->AddGrowableCol(1);
    for (size_t channel = 0; channel < channels.size(); ++channel) {
        channelLabels[channel] = MakeLabel(page, "");
        channels[channel] = MakeSlider(page, "", 0, 255, 160, [this](int) { OnChannelSlider(); });
        grid->Add(channelLabels[channel], wxSizerFlags().CentreVertical().Border());
        grid->Add(channels[channel], wxSizerFlags().Expand());
    }
    page->SetSizer(new wxBoxSizer(wxVERTICAL));
    page->GetSizer()->Add(model, wxSizerFlags().Expand().Border());
    page->GetSizer()->Add(grid, wxSizerFlags().Expand());
    return page;
}

wxWindow* ColourPickerDialog::MakePalettePage()
{
    auto* const page = new wxPanel(this);
    page->SetSizer(new wxGridSizer(paletteColumns));
    for (const Rgb colour : palette) {
        const wxString name = wxColour(colour.red, colour.green, colour.blue).GetAsString(wxC2S_HTML_SYNTAX);
        page->GetSizer()->Add(
            MakePictureButton(page, MakePatch(colour), name, [=, this] { SetColour(colour); }));
    }
    return page;
}

wxWindow* ColourPickerDialog::MakeSpectrumPage()
{
    auto* const page = new wxPanel(this);
    spectrum = new ColourSpectrumControl(page, [this](Hsv picked) { SetHsv(picked); });
    page->SetSizer(new wxBoxSizer(wxVERTICAL));
    page->GetSizer()->Add(spectrum, wxSizerFlags().Border());
    return page;
}

wxSizer* ColourPickerDialog::MakeSwatchRow()
{
    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(MakePictureButton(this, ResourceBase::BitmapFromResource("../Images/ColourPicker.png"),
                               Translated("Eyedropper"), [this] { StartPicking(); }));
    swatch = new wxWindow(this, wxID_ANY, wxDefaultPosition, wxSize(100, 20), wxBORDER_SIMPLE, wxS("Swatch"));
    swatch->DisableFocusFromKeyboard();
    row->Add(swatch, wxSizerFlags(1).CentreVertical().Border(wxLEFT));
    return row;
}

// -- Showing the colour -------------------------------------------------------------------------------------

void ColourPickerDialog::Edit(Mode edited)
{
    mode = edited;
    ShowPage(Page_Wheel);
}

void ColourPickerDialog::ShowPage(Page page)
{
    StopPicking();
    UpdateControls();
    for (wxWindow* each : pages)
        each->Show(each == pages[page]);
    Fit();
    Layout();
}

void ColourPickerDialog::UpdateControls()
{
    hsv = RgbToHsv(GetColour());
    wheel->SetColour(hsv);
    spectrum->SetColour(hsv);
    brightness->SetValue(hsv.value);
    opacity->SetValue(static_cast<int>(GetStored() >> 24));
    opacity->Enable(mode == Mode::LineColour); // texts are always opaque
    UpdateChannelSliders();
    UpdateSwatch();
}

void ColourPickerDialog::UpdateChannelSliders()
{
    struct Channel {
        const char* label = nullptr; ///< null: the model has no such channel
        int value = 0;
    };
    const auto [red, green, blue] = GetColour();
    const Channel models[][3] = {
        {{"Red", red}, {"Green", green}, {"Blue", blue}},
        {{"Hue", hsv.hue}, {"Saturation", hsv.saturation}, {"Brightness", hsv.value}},
        {{"Greyscale", (19595 * red + 38470 * green + 7471 * blue) >> 16}}};
    for (size_t index = 0; index < channels.size(); ++index) {
        const auto [label, value] = models[model->GetSelection()][index];
        channelLabels[index]->SetLabel(label ? Translated(label) : wxString());
        channelLabels[index]->Show(label != nullptr);
        channels[index]->SetName(channelLabels[index]->GetLabel());
        channels[index]->SetValue(value);
        channels[index]->Show(label != nullptr);
    }
}

/// A line lets the ground shine through, as it does the picture.
void ColourPickerDialog::UpdateSwatch()
{
    const float alpha = mode == Mode::LineColour ? static_cast<float>(GetStored() >> 24) / 255 : 1;
    const auto blend = [alpha](int own, int ground) {
        return static_cast<int>(own * alpha + ground * (1 - alpha));
    };
    const auto [red, green, blue] = GetColour();
    const wxColour ground = GetGround(*this);
    swatch->SetBackgroundColour(
        wxColour(blend(red, ground.Red()), blend(green, ground.Green()), blend(blue, ground.Blue())));
    swatch->Refresh();
}

// -- Changing the colour ------------------------------------------------------------------------------------

uint32_t ColourPickerDialog::GetStored() const
{
    if (mode == Mode::LineColour)
        return Preferences::GetInstance()->LineColour;
    return Preferences::GetInstance()->TextColour;
}

Rgb ColourPickerDialog::GetColour() const
{
    return Unpack(GetStored());
}

void ColourPickerDialog::SetColour(Rgb colour)
{
    StopPicking();
    const uint32_t packed =
        static_cast<uint32_t>(opacity->GetValue()) << 24 | colour.blue << 16 | colour.green << 8 | colour.red;
    if (mode == Mode::LineColour) {
        Preferences::GetInstance().Set(&ApplicationPreferences::LineColour, packed);
        frame.ApplyDrawingColour();
    } else {
        Preferences::GetInstance().Set(&ApplicationPreferences::TextColour, packed);
    }
    UpdateSwatch();
    frame.RedrawMovie();
}

void ColourPickerDialog::SetHsv(Hsv colour)
{
    hsv = colour;
    wheel->SetColour(hsv);
    spectrum->SetColour(hsv);
    SetColour(HsvToRgb(hsv));
}

void ColourPickerDialog::OnChannelSlider()
{
    const int first = channels[0]->GetValue(), second = channels[1]->GetValue(),
              third = channels[2]->GetValue();
    switch (model->GetSelection()) {
    case Model_Rgb:
        SetColour({first, second, third});
        break;
    case Model_Hsv:
        SetColour(HsvToRgb({first, second, third}));
        break;
    case Model_Grey:
        SetColour({first, first, first});
        break;
    }
}

void ColourPickerDialog::StartPicking()
{
    frame.GetMovieWindow().PickColour([this](uint32_t colour) {
        SetColour(Unpack(colour));
        UpdateControls();
    });
}

void ColourPickerDialog::StopPicking()
{
    frame.GetMovieWindow().PickColour(nullptr);
}
