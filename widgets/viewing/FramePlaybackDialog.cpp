#include "widgets/viewing/FramePlaybackDialog.h"

#include "common/foundations/Text.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/Texts.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/SessionFrame.h"

#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/spinctrl.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <cmath>
#include <set>

#include <regex.h>

static bool IsFrameNumberPattern(const std::string& pattern)
{
    regex_t compiled;
    if (pattern.find("[0-9]") == std::string::npos || regcomp(&compiled, pattern.c_str(), REG_EXTENDED) != 0)
        return false;
    regfree(&compiled);
    return true;
}

FramePlaybackDialog::FramePlaybackDialog(SessionFrame& frame) : ToolWindow(frame, wxID_ANY, "Frame Playback")
{
    auto* const grid = new wxFlexGridSizer(2, 6, 10);
    const auto add = [&](const char* label, auto* control) {
        grid->Add(MakeLabel(this, label), wxSizerFlags().CentreVertical());
        grid->Add(control, wxSizerFlags().Expand());
        control->SetName(Translated(label));
        return control;
    };
    const auto makeNumber = [this](int least, int most) {
        return new wxSpinCtrl(this, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, wxSP_ARROW_KEYS,
                              least, most);
    };
    rate = add("Frame rate:", new wxChoice(this, wxID_ANY));
    forOthers = add("", new wxCheckBox(this, wxID_ANY, Translated("Also for the other image sequences")));
    showRate = add("", new wxCheckBox(this, wxID_ANY, Translated("Show frame rate on the picture")));
    memory = add("Memory for frames (MB):", makeNumber(64, 65536));
    loadingThreads = add("Loading threads:", makeNumber(1, 16));
    decodingThreads = add("Decoding threads:", makeNumber(1, 16));
    floatingPoint = add("Floating-point frames as:", new wxChoice(this, wxID_ANY));
    for (const char* form : {"32-bit float", "16-bit half float", "8-bit RGB"})
        floatingPoint->Append(Translated(form));
    pattern = add("Frame number pattern:", new wxTextCtrl(this, wxID_ANY));
    column->Add(grid, wxSizerFlags().Border());

    AddButton(wxID_CANCEL, "Cancel");
    SetDefaultButton(AddButton(wxID_OK, "OK", [this] { OnOk(); }));
    FitAndCentre();
}

/// Reels of one session may run at different rates. The window is about that of the shown sequence, for
/// everybody. Else, and for guests who may not control, it is about the user's own, for sequences that are
/// added.
static MovieIndex FindShownSequence(const SessionState& state)
{
    const MovieIndex shown = state.currentMovieIndex;
    const LockedEntry item = state.playList.GetLockedEntry(shown);
    const bool hasRate = item->mediaKind == MediaKind_ImageSequence && item->framesPerSecond >= 1;
    return MayControl(state) && hasRate ? shown : MovieIndex_Invalid;
}

/// One may go on to the next reel before the rate is chosen. What else was typed here stays.
void FramePlaybackDialog::OnSessionChange(SessionChange)
{
    if (IsShown() && FindShownSequence(State()) != shownSequence)
        UpdateRate();
}

void FramePlaybackDialog::UpdateRate()
{
    const int ownRate = Preferences::GetInstance()->FramePlaybackFPS;
    shownSequence = FindShownSequence(State());
    shownRate = shownSequence == MovieIndex_Invalid
                    ? ownRate
                    : static_cast<int>(std::lround(State().playList.GetEntry(shownSequence).framesPerSecond));
    std::set<int> all{8, 10, 12, 15, 16, 18, 20, 24, 25, 30, 48, 50, 60};
    all.insert({ownRate, shownRate}); // slides may have a rate from the settings file
    rates.assign(all.begin(), all.end());
    rate->Clear();
    for (const int each : rates)
        rate->Append(ToWx(FormatText("%d FPS", each)));
    rate->SetSelection(static_cast<int>(std::ranges::find(rates, shownRate) - rates.begin()));

    forOthers->SetValue(false);
    forOthers->Enable(MayControl(State()));
}

void FramePlaybackDialog::UpdateControls()
{
    UpdateRate();
    const ApplicationPreferences preferences = Preferences::GetInstance().Copy();
    showRate->SetValue(preferences.FramePlaybackShowFPS);
    memory->SetValue(preferences.FramePlaybackCacheSize);
    loadingThreads->SetValue(preferences.FramePlaybackNumberLoadingThreads);
    decodingThreads->SetValue(preferences.FramePlaybackNumberDecodeThreads);
    floatingPoint->SetSelection(preferences.FramePlaybackFloatingPointRenderType);
    pattern->ChangeValue(ToWx(preferences.FramePlaybackRegEX));
}

void FramePlaybackDialog::OnOk()
{
    const std::string typed = FromWx(pattern->GetValue());
    if (!IsFrameNumberPattern(typed)) {
        QuorvaneMessageBox("The pattern must be a regular expression that contains [0-9] for each digit of "
                           "the frame number.",
                           "Invalid frame number pattern.", this);
        return;
    }
    const int framesPerSecond = rates[rate->GetSelection()];
    Preferences& preferences = Preferences::GetInstance();
    const bool isForAll = forOthers->GetValue();
    const bool isRateChosen = framesPerSecond != shownRate || isForAll;
    if (isRateChosen)
        preferences->FramePlaybackFPS = framesPerSecond;
    preferences->FramePlaybackShowFPS = showRate->GetValue();
    preferences->FramePlaybackCacheSize = memory->GetValue();
    preferences->FramePlaybackNumberLoadingThreads = loadingThreads->GetValue();
    preferences->FramePlaybackNumberDecodeThreads = decodingThreads->GetValue();
    preferences->FramePlaybackFloatingPointRenderType =
        static_cast<FloatRenderType>(floatingPoint->GetSelection());
    preferences->FramePlaybackRegEX = typed;
    preferences.Save();
    if (isRateChosen && MayControl(State()) && (isForAll || shownSequence != MovieIndex_Invalid))
        Operations().SetSequenceFrameRate(static_cast<float>(framesPerSecond),
                                          isForAll ? MovieIndex_Invalid : shownSequence);
    Hide();

    // Media reads these settings when it is opened.
    const MediaHolder& media = frame.GetMovieWindow().GetMediaHolder();
    if (media.IsFramePlayback(0) || media.IsFramePlayback(1))
        frame.RequestMovieReload();
    frame.RedrawMovie();
}
