#pragma once

#include "widgets/preferences/PreferencesPage.h"

class wxRadioButton;
class wxSlider;

/// Where and how frames are saved, and the gamma correction of this computer's picture.
class DrawingsPage : public PreferencesPage
{
public:
    explicit DrawingsPage(wxWindow* dialog);

    void Commit() override;
    void Check() override;

private:
    void AddDrawingsGroup();
    wxWindow* MakeScaleControls();
    void AddGammaGroup();
    void Fill() override;

    void ChooseDrawingsFolder();
    void SetFormat(bool isJpeg);
    void StepScale(double step);
    void ShowScale();
    void SetGamma(float gamma);
    void ShowGamma();

    wxStaticText *folder, *gammaValue;
    wxRadioButton *jpeg, *png;
    wxTextCtrl* scale;
    wxChoice* pdfQuality;
    wxSlider* gammaSlider;
    bool isScaleRefused = false; ///< and the user has not been told yet
};
