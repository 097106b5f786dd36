/*
 * Edits the watermark preferences directly, without an OK step. UpdateControls copies the
 * preferences into the controls, and StoreSettings writes the three editable values back after an
 * edit. The controls must therefore be loaded before the first store, or their blank values would
 * replace the user's settings. Choosing a preset also decides whether the preview or the template
 * editor is visible. Edits stay in memory until the close event saves them.
 */
#include "widgets/transfers/SafeStream.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/operations/Watermarks.h"
#include "common/preferences/Preferences.h"
#include "widgets/boxes/LicenseAgreementDialog.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResizebleStaticBitmap.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"

#include <wx/button.h>
#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/statbmp.h>
#include <wx/statbox.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

SafeStream::SafeStream() : QuorvaneDialog(nullptr, 10416, "SafeStream", Leave::ByCloseBox, wxRESIZE_BORDER)
{
    column->Add(new wxStaticBitmap(this, wxID_STATIC,
                                   ResourceBase::BitmapFromResource("../Images/logo-safestream.png")),
                wxSizerFlags().Border(wxALL, 10));
    column->Add(MakeSettings(), wxSizerFlags().Expand().Border());

    previewBox = new wxStaticBoxSizer(wxVERTICAL, this, Translated("Preview"));
    preview = new ResizebleStaticBitmap(previewBox->GetStaticBox(), wxID_ANY, wxBitmap(), wxDefaultPosition,
                                        wxSize(80, 45));
    previewBox->Add(preview, wxSizerFlags(1).Expand().Border());
    customBox = new wxStaticBoxSizer(wxVERTICAL, this, Translated("Custom"));
    customTemplate = new wxTextCtrl(customBox->GetStaticBox(), wxID_ANY, wxString(), wxDefaultPosition,
                                    wxSize(80, 45), wxTE_MULTILINE);
    customBox->Add(customTemplate, wxSizerFlags(1).Expand().Border());
    // Both boxes are given the same place in the column, and UpdateControls shows one of them at a
    // time.
    for (wxSizer* const box : {previewBox, customBox})
        column->Add(box, wxSizerFlags(1).Expand().Border());
    reset = AddButton(wxID_ANY, "Reset", [this] { OnResetTemplate(); });

    // Command events travel up from the children, so this one handler serves both text fields.
    // Text needs no UpdateControls, which would write into the field being typed in.
    Bind(wxEVT_TEXT, [this](wxCommandEvent&) { StoreSettings(); });
    Bind(wxEVT_CHOICE, [this](wxCommandEvent&) {
        StoreSettings();
        UpdateControls();
    });
    Bind(wxEVT_CLOSE_WINDOW, [](wxCloseEvent& event) {
        Preferences::GetInstance().Save();
        // Lets the close go on to its usual handling after the save.
        event.Skip();
    });
    FitTextFields(*this);
    SetMinSize(wxSize(ScaledForText(400), ScaledForText(380)));
    SetSize(wxSize(ScaledForText(500), ScaledForText(500)));
    Centre();
    UpdateControls();
}

wxSizer* SafeStream::MakeSettings()
{
    auto* box = new wxStaticBoxSizer(wxVERTICAL, this, Translated("Settings"));
    preset = new wxChoice(box->GetStaticBox(), wxID_ANY);
    // The position in this list is the number stored as WatermarkConfig2, so reordering would
    // change the meaning of saved settings. "Custom" must stay at customWatermarkPreset.
    for (const char* const name : {"Preset 1", "Preset 2", "Preset 3", "Custom"})
        preset->Append(Translated(name));
    customText = new wxTextCtrl(box->GetStaticBox(), wxID_ANY);

    auto* grid = new wxFlexGridSizer(2, 6, 10);
    grid->AddGrowableCol(1);
    const auto addRow = [&](const char* label, wxWindow* control) {
        grid->Add(new wxStaticText(box->GetStaticBox(), wxID_STATIC, Translated(label)),
                  wxSizerFlags().Align(wxALIGN_RIGHT | wxALIGN_CENTRE_VERTICAL));
        grid->Add(control, wxSizerFlags().Expand());
    };
    addRow("Preset:", preset);
    addRow("Custom Text", customText);
    box->Add(grid, wxSizerFlags().Expand().Border());
    return box;
}

void SafeStream::UpdateControls()
{
    const ApplicationPreferences settings = Preferences::GetInstance().Copy();
    const bool isCustom = settings.WatermarkConfig2 == customWatermarkPreset;
    preset->SetSelection(settings.WatermarkConfig2);
    // ChangeValue sends no text event, unlike SetValue. An event here would run StoreSettings
    // while the template field still holds its old text, and that would overwrite the stored
    // template.
    customText->ChangeValue(ToWx(settings.WatermarkCompanyName));
    // The first preset, number 0, takes no custom text.
    customText->Enable(settings.WatermarkConfig2 != 0);
    customTemplate->ChangeValue(ToWx(settings.WatermarkCustomConfig));
    // The preset's number picks the picture: 1 loads "SafeStreamPreviewPreset1.png". The custom
    // preset has no preview, so no picture is looked up for it.
    if (!isCustom)
        preview->SetImage(ResourceBase::NewImageFromResource(
            FormatText("../Images/SafeStreamPreviewPreset%d.png", settings.WatermarkConfig2)));
    column->Show(previewBox, !isCustom);
    column->Show(customBox, isCustom);
    reset->Show(isCustom);
    // Showing and hiding sizer items takes effect on their places only with a new layout.
    Layout();
}

void SafeStream::StoreSettings()
{
    Preferences& preferences = Preferences::GetInstance();
    // Stores all three values whichever control has changed, so the others must be up to date.
    preferences->WatermarkConfig2 = preset->GetSelection();
    preferences->WatermarkCompanyName = FromWx(customText->GetValue());
    preferences->WatermarkCustomConfig = FromWx(customTemplate->GetValue());
}

void SafeStream::OnResetTemplate()
{
    if (QuorvaneQuestionBox("Are you sure you want to reset the SafeStream watermark template.",
                            "Reset Template", this, "OK", "Cancel")
            .answer != QuorvaneQuestionBox::First)
        return;
    // An unreadable file counts as empty, and an empty text leaves the user's template as it is.
    std::string text = ReadWholeFile(GetResourceFolder() + "safeStreamCustomDefault.txt").value_or("");
    ReplaceAll(text, "\r\n", "\n");
    // SetValue is needed here: its text event runs StoreSettings, which puts the new template into
    // the preferences.
    if (!text.empty())
        customTemplate->SetValue(ToWx(text));
}

void ShowSafeStreamDialog()
{
    // Declining the terms leaves without opening the window, and they are put again at the next
    // call. Acceptance is recorded first.
    if (!IsSafeStreamEnabled()) {
        if (LicenseAgreementDialog(LicenseAgreementDialog::Watermarking).ShowModal() != wxID_OK)
            return;
        Preferences::GetInstance().Set(&ApplicationPreferences::WatermarkLicenseSeen, true);
    }
    SafeStream::instance.Open().UpdateControls();
}
