#include "widgets/viewing/ColourGradingPanel.h"

#include "common/colour/CGHandler.h"
#include "common/foundations/Text.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/boxes/ScrolledContent.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/MenuTable.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/viewing/ColourCommands.h"
#include "widgets/viewing/Grading.h"
#include "widgets/viewing/OcioSection.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/panel.h>
#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/statbmp.h>
#include <wx/stattext.h>

#include <cmath>

/// A slider of the panel. It counts hundredths of its field.
struct GradingSlider {
    enum Scale {
        Offset,  ///< "+12.0%"
        Factor,  ///< "271.8%"
        Turn,    ///< "35.0%"
        Exponent ///< "1.2 "
    };
    const char* name;
    const char* picture; ///< null: the letter of gamma
    float ColourSettings::*field;
    Scale scale;
    ColourChannels channel = Channels_All; ///< it is of no use while another one is looked at
    const char* pictureName = name;
};

namespace
{

constexpr int refreshDelay = 250;

constexpr GradingSlider modifierSliders[] = {
    {"All Channel modifier", "hud-white", &ColourSettings::offsetAll, GradingSlider::Offset},
    {"Red modifier", "hud-red", &ColourSettings::offsetRed, GradingSlider::Offset, Channels_Red},
    {"Green modifier", "hud-green", &ColourSettings::offsetGreen, GradingSlider::Offset, Channels_Green},
    {"Blue modifier", "hud-blue", &ColourSettings::offsetBlue, GradingSlider::Offset, Channels_Blue},
};
constexpr GradingSlider brightnessSliders[] = {
    {"Brightness", "hud-whitebrightness", &ColourSettings::brightness, GradingSlider::Factor},
    {"Red multiplier", "hud-redbrightness", &ColourSettings::multiplierRed, GradingSlider::Factor,
     Channels_Red},
    {"Green multiplier", "hud-greenbrightness", &ColourSettings::multiplierGreen, GradingSlider::Factor,
     Channels_Green},
    {"Blue multiplier", "hud-bluebrightness", &ColourSettings::multiplierBlue, GradingSlider::Factor,
     Channels_Blue},
};
constexpr GradingSlider miscSliders[] = {
    {"Saturation", "hud-saturation", &ColourSettings::saturation, GradingSlider::Factor, Channels_All,
     "Saturation"},
    {"Contrast", "hud-contrast", &ColourSettings::contrast, GradingSlider::Factor},
    {"Hue", "ColourWheelSmall", &ColourSettings::tint, GradingSlider::Turn},
    {"Gamma", nullptr, &ColourSettings::gamma, GradingSlider::Exponent},
};

wxString FormatValue(GradingSlider::Scale scale, float value)
{
    switch (scale) {
    case GradingSlider::Offset:
        return ToWx((value > 0 ? "+" : "") + FormatFixed(value * 100.0, 1) + "%");
    case GradingSlider::Factor:
        return ToWx(FormatFixed(SliderValueToFactor(value) * 100.0, 1) + "%");
    case GradingSlider::Turn:
        return ToWx(FormatFixed(value * 100.0, 1) + "%");
    default:
        return ToWx(FormatFixed(SliderValueToFactor(value), 1) + " ");
    }
}

wxWindow* MakeIcon(wxWindow* parent, const char* picture, const char* toolTip)
{
    wxWindow* icon = nullptr;
    if (picture)
        icon = new wxStaticBitmap(
            parent, wxID_ANY, ResourceBase::BitmapFromResource(std::string("../Images/") + picture + ".png"));
    else
        icon = MakeLabel(parent, " Y");
    icon->SetToolTip(Translated(toolTip));
    return icon;
}

ColourChannels GetChannelsOfCommand(int command)
{
    for (const auto& [id, channels] : channelCommands)
        if (id == command)
            return channels;
    return Channels_All;
}

} // namespace

// -- The controls -------------------------------------------------------------------------------------------

ColourGradingPanel::ColourGradingPanel(SessionFrame& frame) : ToolWindow(frame, 11129, "Colour Grading")
{
    content = new ScrolledContent(this);
    gradingControls = new wxPanel(content);
    auto* const sections = new wxFlexGridSizer(2, 8, 12);
    sections->Add(MakeOutputBoxes());
    sections->Add(MakeSliders("+/-       ", modifierSliders));
    sections->AddSpacer(0);
    sections->Add(MakeSliders("Brightness", brightnessSliders));
    sections->AddSpacer(0);
    sections->Add(
        MakeSliders("Misc", miscSliders,
                    {MakeGammaButton("1.8->2.2", 0.81818175f), MakeGammaButton("2.2->1.8", 1.2222223f)}));
    gradingControls->SetSizer(sections);

    auto* const right = new wxBoxSizer(wxVERTICAL);
    ocio = new OcioSection(content, frame);
    right->Add(ocio);
    right->Add(MakeSwitches(), wxSizerFlags().Border(wxTOP, 10));
    auto* const halves = new wxBoxSizer(wxHORIZONTAL);
    halves->Add(gradingControls, wxSizerFlags().Border());
    halves->Add(right, wxSizerFlags().Border());
    content->GetSizer()->Add(halves);
    column->Add(content, wxSizerFlags(1).Expand());
    content->FitDialog();
    Centre();

    refreshTimer.Bind(wxEVT_TIMER, [this](wxTimerEvent&) {
        if (IsSliderHeld()) // it stays in the hand
            RequestRefresh();
        else
            UpdateControls();
    });
    Bind(wxEVT_CHAR_HOOK, &ColourGradingPanel::OnKey, this);
}

wxSizer* ColourGradingPanel::MakeOutputBoxes()
{
    auto* const grid = new wxFlexGridSizer(2, 6, 4);
    const auto add = [&](const char* name, const char* picture, std::function<void(bool)> clicked) {
        wxCheckBox* const box = MakeCheckBox(gradingControls, "", std::move(clicked));
        box->SetToolTip(Translated(name));
        grid->Add(MakeIcon(gradingControls, picture, name), wxSizerFlags().Centre());
        grid->Add(box, wxSizerFlags().Centre());
        return box;
    };
    const auto addChannel = [&](const char* name, const char* picture, ColourChannels channels) {
        channelBoxes.emplace_back(channels, add(name, picture, [this, channels](bool on) {
                                      Change([&](ColourSettings& grading) {
                                          grading.activeChannels = on ? channels : Channels_All;
                                      });
                                  }));
    };
    addChannel("Greyscale", "hud-greyscale", Channels_Greyscale);
    addChannel("Red Channel", "hud-red", Channels_Red);
    addChannel("Green Channel", "hud-green", Channels_Green);
    addChannel("Blue Channel", "hud-blue", Channels_Blue);
    invert = add("Invert Colour", "hud-invert",
                 [this](bool on) { Change([on](ColourSettings& grading) { grading.invert = on; }); });

    auto* const section = new wxBoxSizer(wxVERTICAL);
    section->Add(MakeLabel(gradingControls, "Output"), wxSizerFlags().CentreHorizontal());
    section->Add(grid, wxSizerFlags().Border(wxTOP));
    return section;
}

wxSizer* ColourGradingPanel::MakeSliders(const char* header, std::span<const GradingSlider> kinds,
                                         std::initializer_list<wxWindow*> moreButtons)
{
    auto* const grid = new wxFlexGridSizer(3);
    for (const GradingSlider& kind : kinds) {
        const int most = kind.scale == GradingSlider::Offset ? 20 : 100;
        wxStaticText* const label = MakeValueLabel(gradingControls, 60);
        wxSlider* const slider = MakeSlider(
            gradingControls, kind.name, -most, most, 224, [&kind, label, this](int position, DragStep drag) {
                const float value = FromHundredths(position);
                ChangeGradingOf(
                    frame, GetDraggedMovie(drag),
                    [&](ColourSettings& grading) { grading.*kind.field = value; }, drag);
                label->SetLabel(FormatValue(kind.scale, value));
            });
        slider->SetToolTip(Translated(kind.name));
        slider->SetValue(0);
        grid->Add(MakeIcon(gradingControls, kind.picture, kind.pictureName), wxSizerFlags().Centre())
            ->SetMinSize(ScaledForText(20), 19);
        grid->Add(slider, wxSizerFlags().CentreVertical());
        grid->Add(label, wxSizerFlags().CentreVertical());
        sliders.push_back({kind, slider, label});
    }

    auto* const buttons = new wxBoxSizer(wxHORIZONTAL);
    for (wxWindow* button : moreButtons) {
        button->MoveAfterInTabOrder(gradingControls->GetChildren().back());
        buttons->Add(button, wxSizerFlags().Border(wxRIGHT));
    }
    buttons->Add(MakeButton(gradingControls, "Reset", [this, kinds] {
        Change([kinds](ColourSettings& grading) {
            for (const GradingSlider& kind : kinds)
                grading.*kind.field = 0;
        });
    }));

    auto* const section = new wxBoxSizer(wxVERTICAL);
    section->Add(MakeLabel(gradingControls, header), wxSizerFlags().CentreHorizontal());
    section->Add(grid);
    section->Add(buttons, wxSizerFlags().CentreHorizontal());
    return section;
}

wxWindow* ColourGradingPanel::MakeGammaButton(const char* label, float factor)
{
    return MakeButton(gradingControls, label, [this, factor] {
        Change([factor](ColourSettings& grading) { grading.gamma = std::log(factor); });
    });
}

wxSizer* ColourGradingPanel::MakeSwitches()
{
    applyToAll = MakeCheckBox(content, "Apply changes to all movies",
                              [this](bool on) { OnApplyChangesToAllMovies(on); });
    linearToLog = MakeCheckBox(content, "Linear-to-log", [this](bool on) {
        Change([on](ColourSettings& grading) { grading.linearToLog = on; });
    });
    applySettings = MakeCheckBox(content, "Apply Settings", [this](bool on) {
        Change([on](ColourSettings& grading) { grading.enabled = on; });
    });
    range = MakeChoice(content, "Range:", {"From file", "Video", "Full Range"}, [this](int index) {
        Change([index](ColourSettings& grading) { grading.colourRange = static_cast<ColourRange>(index); });
    });

    auto* const section = new wxBoxSizer(wxVERTICAL);
    for (wxWindow* box : {applyToAll, linearToLog, applySettings})
        section->Add(box, wxSizerFlags().Border());
    auto* const row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(MakeLabel(content, "Range:"), wxSizerFlags().CentreVertical().Border());
    row->Add(range, wxSizerFlags().Border());
    section->Add(row);
    return section;
}

// -- Showing the grading ------------------------------------------------------------------------------------

void ColourGradingPanel::OnSessionChange(SessionChange change)
{
    if (IsShown() && (change == SessionChange::Colours || change == SessionChange::Everything ||
                      frame.GetDisplayedMovieIndex() != shownMovie))
        RequestRefresh();
}

void ColourGradingPanel::RequestRefresh()
{
    if (!refreshTimer.IsRunning())
        refreshTimer.StartOnce(refreshDelay);
}

bool ColourGradingPanel::MayGrade() const
{
    return frame.HasCurrentMovie() && frame.MayDraw();
}

void ColourGradingPanel::UpdateControls()
{
    shownMovie = frame.GetDisplayedMovieIndex();
    const ColourSettings grading = GetGrading(frame);
    const bool isOn = frame.HasCurrentMovie() && grading.enabled;
    applySettings->Enable(MayGrade());
    applySettings->SetValue(isOn);
    for (wxWindow* control :
         std::initializer_list<wxWindow*>{gradingControls, applyToAll, linearToLog, range})
        control->Enable(isOn && MayGrade());
    ocio->UpdateControls();
    if (!frame.HasCurrentMovie())
        return;

    const ColourChannels seen = grading.activeChannels;
    for (const auto& [kind, slider, label] : sliders) {
        SetHundredths(*slider, grading.*kind.field);
        label->SetLabel(FormatValue(kind.scale, grading.*kind.field));
        slider->Enable(kind.channel == Channels_All || kind.channel == seen || seen == Channels_All ||
                       seen == Channels_Greyscale);
    }
    for (const auto& [channels, box] : channelBoxes)
        box->SetValue(channels == seen);
    invert->SetValue(grading.invert);
    applyToAll->SetValue(grading.applyColourGradingChangesToAllMovies);
    linearToLog->SetValue(grading.linearToLog);
    const bool isKnownRange =
        grading.colourRange == ColourRange_Video || grading.colourRange == ColourRange_Full;
    range->SetSelection(isKnownRange ? grading.colourRange : ColourRange_AsInFile);
    KeepTakingKeys(*applySettings);
}

// -- Changing it --------------------------------------------------------------------------------------------

void ColourGradingPanel::Change(const std::function<void(ColourSettings&)>& change)
{
    ChangeGrading(frame, change);
    UpdateControls();
}

void ColourGradingPanel::OnApplyChangesToAllMovies(bool on)
{
    const MovieIndex movie = frame.GetDisplayedMovieIndex();
    const bool isMeant =
        !on ||
        QuorvaneQuestionBox("This will apply the current and future colour grading settings to all the "
                            "movies in your playlist.\n\n"
                            "The colour settings on the other movies will be overwritten.",
                            "Apply Colour Grading To All Movies", this, "OK", "Cancel")
                .answer == QuorvaneQuestionBox::First;
    // The others may have gone on to another item while the question stood.
    if (isMeant && MayGrade() && frame.GetDisplayedMovieIndex() == movie)
        ShareGrading(frame, on);
    UpdateControls();
}

/// The keys of the menu's grading commands work here too.
void ColourGradingPanel::OnKey(wxKeyEvent& event)
{
    const bool isHeld = heldKey.Press(event);
    const int command = MayGrade() ? FindShortcut(event) : 0;
    const ColourChannels channels = GetChannelsOfCommand(command);
    std::function<void(SessionFrame&)> act;
    if (command == Command_ApplyColourGrading)
        act = ToggleGrading;
    else if (command == Command_CopyColourSettings && frame.MayControl())
        act = CopyGrading;
    else if (command == Command_PasteColourSettings && frame.MayControl())
        act = PasteGrading;
    else if (channels != Channels_All && frame.MayControl() && GetGrading(frame).enabled)
        act = [channels](SessionFrame& window) { ToggleChannelView(window, channels); };

    if (!act) {
        event.Skip();
    } else if (!isHeld) {
        act(frame);
        UpdateControls();
    }
}
