/*
 * Sets where and how drawings are saved, and the gamma correction applied to the play list. Fill
 * shows the stored preferences, and the controls write back as they are used. The typed scale is
 * the exception: Commit reads it when the focus or the page is left, and notes a refusal that
 * Check reports later, when a message box can be opened. Scale and gamma are read back from the
 * preferences after each change, so the page shows what was stored.
 */
#include "widgets/preferences/DrawingsPage.h"

#include "common/colour/CGHandler.h"
#include "common/foundations/Text.h"
#include "common/foundations/XmlElement.h"
#include "common/preferences/Preferences.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/radiobut.h>
#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/spinbutt.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <cmath>
#include <utility>

using Settings = ApplicationPreferences;

// The limits for typing and stepping alike. The message in Check names them in words and must be
// changed with them.
static constexpr float leastScale = 0.1f, mostScale = 2;

DrawingsPage::DrawingsPage(wxWindow* dialog) : PreferencesPage(dialog)
{
    AddDrawingsGroup();
    AddGammaGroup();
}

void DrawingsPage::AddDrawingsGroup()
{
    wxSizer& group = AddGroup("Drawings");
    folder = MakeLabel("");
    AddRow(group, {MakeLabel("Save Drawings To:"), folder});
    AddRow(group, {MakeButton("Choose Folder...", [this] { ChooseDrawingsFolder(); })});

    // wxRB_GROUP starts a new group, which the PNG button made next joins, so that choosing one
    // clears the other.
    jpeg =
        new wxRadioButton(this, wxID_ANY, Translated("JPEG"), wxDefaultPosition, wxDefaultSize, wxRB_GROUP);
    png = new wxRadioButton(this, wxID_ANY, Translated("PNG"));
    for (wxRadioButton* format : {jpeg, png})
        format->Bind(wxEVT_RADIOBUTTON, [this](wxCommandEvent&) { SetFormat(jpeg->GetValue()); });
    AddRow(group, {MakeLabel("Format:"), jpeg, png});
    AddRow(group, {MakeSwitch("Display drawings while playing", &Settings::DisplayDrawingsWhilstPlaying)});
    // Must come before the row below is put together, because this call also creates scale.
    wxWindow* const steps = MakeScaleControls();
    AddRow(group, {MakeLabel("Saved Frame Scale:"), scale, steps});
    AddRow(group, {MakeSwitch("Save frame at display size", &Settings::SaveAtScreenSize)});
    // The place in the list is cast to PdfQuality, so the entries must follow the order of its
    // values.
    pdfQuality = MakeChoice("PDF Quality:", {"Standard", "High"}, [this] {
        Preferences::GetInstance().Set(&Settings::PdfGenQuality,
                                       static_cast<PdfQuality>(pdfQuality->GetSelection()));
    });
    AddRow(group, {MakeLabel("PDF Quality:"), pdfQuality});
}

/// Makes the field, and gives the buttons beside it.
wxWindow* DrawingsPage::MakeScaleControls()
{
    scale = MakeField("Saved Frame Scale:", 70);
    scale->Bind(wxEVT_KILL_FOCUS, [this](wxFocusEvent& event) {
        // wxWidgets needs the focus event passed on, or the native control may not handle losing
        // the focus properly.
        event.Skip();
        Commit();
        CallAfter([this] { Check(); }); // no box can be opened while the focus moves
    });
    auto* steps = new wxSpinButton(this);
    // Used only for its two arrows. From 0 there is always room for one step either way, and
    // vetoing each event keeps the value at 0, so the arrows never run into an end.
    steps->SetRange(-1, 1);
    steps->SetValue(0);
    const auto step = [this](double by) {
        return [this, by](wxSpinEvent& event) {
            event.Veto(); // it stays in the middle of its range
            StepScale(by);
        };
    };
    steps->Bind(wxEVT_SPIN_UP, step(0.1));
    steps->Bind(wxEVT_SPIN_DOWN, step(-0.1));
    return steps;
}

void DrawingsPage::AddGammaGroup()
{
    wxSizer& group = AddGroup("Colour Grading");
    AddRow(group, {MakeLabel("Global Gamma Correction")});
    AddRow(group, {MakeNote("Applies a gamma correction to all the files in the play list. ", 400)});
    AddRow(group, {MakeNote("This value is not synchronized with other clients in the session.", 400)});
    gammaSlider =
        new wxSlider(this, wxID_ANY, 0, -100, 100, wxDefaultPosition, wxSize(ScaledForText(230), -1));
    // The slider holds whole numbers and the setting a hundredth of them: -100 to 100 stands for
    // -1 to 1.
    gammaSlider->Bind(wxEVT_SLIDER,
                      [this](wxCommandEvent&) { SetGamma(float(gammaSlider->GetValue()) / 100); });
    gammaValue = MakeLabel("2.0");
    AddRow(group, {MakeLabel("Y"), gammaSlider, gammaValue});
    // The buttons set a fixed gamma rather than adding to the present one. The natural logarithm
    // of 1.8 / 2.2 is about -0.20, which puts the slider at -20; the reverse gives about 0.20 and
    // 20.
    AddRow(group, {MakeButton("1.8->2.2", [this] { SetGamma(std::log(1.8f / 2.2f)); }),
                   MakeButton("2.2->1.8", [this] { SetGamma(std::log(2.2f / 1.8f)); })});
    AddRow(group, {MakeButton("Reset", [this] { SetGamma(0); })});
}

void DrawingsPage::Fill()
{
    const Settings settings = Preferences::GetInstance().Copy();
    SetPathLabel(settings.SaveDrawingsFolder, *folder);
    (settings.SaveFormat == FrameFormat_Jpeg ? jpeg : png)->SetValue(true);
    // Whatever is not PdfQuality_Reduced is shown as High.
    pdfQuality->SetSelection(settings.PdfGenQuality != PdfQuality_Reduced);
    ShowScale();
    ShowGamma();
}

void DrawingsPage::ChooseDrawingsFolder()
{
    const std::string before = Preferences::GetInstance()->SaveDrawingsFolder;
    const std::string chosen = ChooseDirectory(before);
    if (chosen.empty())
        return;
    Preferences::GetInstance().Set(&Settings::SaveDrawingsFolder, chosen);
    RefreshPage();
}

void DrawingsPage::SetFormat(bool isJpeg)
{
    Preferences::GetInstance().Set(&Settings::SaveFormat, isJpeg ? FrameFormat_Jpeg : FrameFormat_Png);
}

// -- The scale

/// Takes what was typed. A click on the toolbar leaves the focus in the field, so leaving the page does this
/// too.
void DrawingsPage::Commit()
{
    // An untouched field is not read, because it shows a rounded value, and reading that back
    // could alter the stored scale.
    if (!scale->IsModified())
        return;
    std::string text = FromWx(scale->GetValue());
    std::ranges::replace(text, ',', '.'); // "1,5", as most of Europe writes it
    // Text without a number becomes 0 and 150 becomes 99, both of which are refused below. The
    // number is made a float before the comparison, because 0.1 as a double is slightly less than
    // 0.1f and would be refused.
    const auto typed = static_cast<float>(std::clamp(ReadLeadingNumber(text).value_or(0), 0.0, 99.0));
    if (typed >= leastScale && typed <= mostScale)
        Preferences::GetInstance().Set(&Settings::SaveDrawingScale, typed);
    else
        isScaleRefused = true;
    // Puts the stored scale back after a refusal, and clears the modified mark so that the same
    // text is not handled twice.
    ShowScale();
}

void DrawingsPage::Check()
{
    // The exchange clears the mark, so one refusal is reported once, although Check may run both
    // after the focus is lost and when the page is left.
    if (std::exchange(isScaleRefused, false))
        Tell("Saved frame drawing scale value must be between 0.1 and 2.0.", "Invalid Scale Value!");
}

void DrawingsPage::StepScale(double step)
{
    const float before = Preferences::GetInstance()->SaveDrawingScale;
    // Steps from the stored scale and stops at the limits: 1.95 goes up to 2, and 0.15 goes down
    // to 0.1.
    Preferences::GetInstance().Set(&Settings::SaveDrawingScale,
                                   std::clamp(static_cast<float>(before + step), leastScale, mostScale));
    ShowScale();
}

void DrawingsPage::ShowScale()
{
    const float value = Preferences::GetInstance()->SaveDrawingScale;
    scale->ChangeValue(ToWx(FormatFixed(value, 3)));
    scale->DiscardEdits();
}

// -- The gamma

void DrawingsPage::SetGamma(float gamma)
{
    Preferences::GetInstance().Set(&Settings::BaseGamma, gamma);
    ShowGamma();
}

void DrawingsPage::ShowGamma()
{
    const float gamma = Preferences::GetInstance()->BaseGamma;
    gammaValue->SetLabelText(ToWx(FormatFixed(SliderValueToFactor(gamma), 1)));
    // Rounded to the nearest slider place, so the slider may stand slightly off the stored gamma,
    // which itself stays exact.
    gammaSlider->SetValue(static_cast<int>(std::lround(gamma * 100)));
}
