#include "widgets/session/MovieInspector.h"

#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/operations/MediaAvailability.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/media/MediaBase.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/SessionFrame.h"

#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/stattext.h>
#include <wx/utils.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <utility>

namespace
{

constexpr std::array factLabels = {"File:",     "Location:",   "Availability:", "Size:",    "Frames:",
                                   "Duration:", "Frame rate:", "Codec:",        "Decoder:", "File size:"};
using Facts = std::array<std::string, factLabels.size()>;

constexpr int stepsPerRate = 10; // of the slider, which goes up to twice the item's own rate

/// Without a file here, the item has the numbers that another participant has told of theirs.
MovieListEntry GetKnownEntry(const SessionState& state)
{
    MovieListEntry item = state.playList.GetEntry(state.currentMovieIndex);
    if (!item.fullPathFileName.empty() || item.remoteInfo.totalFrames == 0)
        return item;
    const RemoteMovieInfo& told = item.remoteInfo;
    item.width = told.width;
    item.height = told.height;
    item.totalFrames = told.totalFrames;
    item.duration = told.duration;
    item.durationScale = told.durationScale;
    item.framesPerSecond = told.framesPerSecond;
    item.codecName = told.codecName;
    item.fileSize = told.fileSize;
    return item;
}

/// A sequence of other items has no duration of its own, only the times of its frames. An image sequence has
/// a duration of one unit, whatever its length.
std::string DescribeDuration(const MovieListEntry& item)
{
    const std::vector<int64_t>& times = item.frameTimes;
    if (item.duration == 0 && times.size() >= 2) {
        const double meanLength = static_cast<double>(times.back()) / static_cast<double>(times.size() - 1);
        return FormatTimeHMS(times.back() + std::llround(meanLength), item.durationScale);
    }
    if (item.duration < item.totalFrames && item.framesPerSecond > 0)
        return FormatTimeHMS(std::llround(1000 * item.totalFrames / item.framesPerSecond), 1000);
    return item.GetDurationText();
}

/// What is not known stays empty.
Facts Describe(const SessionFrame& frame, const MovieListEntry& item)
{
    const MediaBase* const media = frame.GetMovieWindow().GetMediaHolder().GetMedia(0);
    return {item.GetDisplayName(),
            item.fullPathFileName,
            GetLocationSummaryText(*frame.GetSessionState(), item.movieIndex),
            item.width > 0 ? FormatText("%d x %d", item.width, item.height) : "",
            item.totalFrames > 0 ? std::to_string(item.totalFrames) : "",
            DescribeDuration(item),
            item.framesPerSecond > 0 ? FormatText("%0.2f", item.framesPerSecond) : "",
            item.codecName,
            frame.IsMediaOpen() ? media->GetName() : "",
            item.fileSize > 0 ? FormatByteSize(item.fileSize) : ""};
}

wxStaticText* MakeValue(wxWindow* parent, const char* name, int width)
{
    return new wxStaticText(parent, wxID_STATIC, wxString(), wxDefaultPosition,
                            wxSize(ScaledForText(width), -1), wxST_NO_AUTORESIZE | wxST_ELLIPSIZE_MIDDLE,
                            ToWx(name) + L" value");
}

/// A text that is cut can be read whole as a tool tip.
void SetValue(wxStaticText& label, const std::string& text)
{
    const wxString value = ToWx(text);
    if (label.GetLabelText() == value)
        return;
    label.SetLabelText(value);
    if (label.GetTextExtent(value).x > label.GetSize().x)
        label.SetToolTip(value);
    else
        label.UnsetToolTip();
}

int ToSteps(float rate)
{
    const float steps = std::isfinite(rate) ? std::round(std::abs(rate) * stepsPerRate) : 0;
    return static_cast<int>(std::clamp<float>(steps, 1, 2 * stepsPerRate));
}

} // namespace

std::string FormatPlaybackRate(float speed, float framesPerSecond, float measured)
{
    speed = std::abs(speed);
    if (speed == 0)
        return "(Available when playing)";
    if (speed > 2)
        return FormatText("%0.2f x%.0f", framesPerSecond, std::trunc(speed));
    const float nominal = speed * framesPerSecond;
    return FormatText("%0.2f", std::abs(measured - nominal) < 2 ? nominal : measured);
}

MovieInspector::MovieInspector(SessionFrame& frame)
    : QuorvaneDialog(&frame, 10177, "Inspector", Leave::Freely), frame(frame)
{
    constexpr int valueWidth = 340;
    auto* grid = new wxFlexGridSizer(2, wxSize(10, 6));
    const auto addRow = [&](const char* text, auto* value) {
        auto* label = new wxStaticText(this, wxID_STATIC, Translated(text));
        label->SetFont(label->GetFont().Bold());
        grid->Add(label, wxSizerFlags().Right().CentreVertical());
        grid->Add(value, wxSizerFlags().Expand());
    };
    for (const char* label : factLabels)
        addRow(label, facts.emplace_back(MakeValue(this, label, valueWidth)));
    addRow("Target rate:", MakeTargetRate());
    playbackRate = MakeValue(this, "Playing at:", valueWidth);
    addRow("Playing at:", playbackRate);
    column->Add(grid, wxSizerFlags().Border());
    FitAndCentre();
    frame.Attach(*this);
}

wxSizer* MovieInspector::MakeTargetRate()
{
    targetRate = new wxSlider(this, wxID_ANY, stepsPerRate, 1, 2 * stepsPerRate);
    targetRate->SetName(Translated("Target rate"));
    targetRate->SetPageSize(1);
    // Else it would have the focus from the start, and keys that step through the film would change its rate
    // for everybody.
    targetRate->SetCanFocus(false);
    targetRate->Bind(wxEVT_SCROLL_THUMBTRACK, [this](wxScrollEvent&) {
        if (!draggedMovie)
            draggedMovie = frame.GetSessionState()->currentMovieIndex;
        ShowTargetRate(static_cast<float>(targetRate->GetValue()) / stepsPerRate);
    });
    targetRate->Bind(wxEVT_SCROLL_CHANGED, [this](wxScrollEvent&) { SendTargetRate(); });
    targetRateText = MakeValue(this, "Target rate:", 60);
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(targetRate, wxSizerFlags(1).CentreVertical());
    row->Add(targetRateText, wxSizerFlags().CentreVertical().Border(wxLEFT));
    return row;
}

void MovieInspector::OnSessionChange(SessionChange change)
{
    if (!IsShown())
        return;
    if (change == SessionChange::Frame)
        UpdatePlaybackRateText();
    else if (change == SessionChange::Everything || change == SessionChange::Playlist ||
             change == SessionChange::Participants)
        UpdateMovieInfo();
}

void MovieInspector::UpdateMovieInfo()
{
    if (draggedMovie && !wxGetMouseState().LeftIsDown())
        return SendTargetRate(); // a box that has opened meanwhile has taken the release
    const bool hasItem = frame.HasCurrentMovie();
    const MovieListEntry item = hasItem ? GetKnownEntry(*frame.GetSessionState()) : MovieListEntry();
    const Facts values = hasItem ? Describe(frame, item) : Facts();
    for (size_t row = 0; row < facts.size(); ++row)
        SetValue(*facts[row], values[row]);

    framesPerSecond = item.framesPerSecond;
    targetRate->Enable(hasItem && frame.MayControl());
    if (!targetRate->IsEnabled())
        draggedMovie.reset(); // the mouse's release would no longer come
    if (!draggedMovie) {
        targetRate->SetValue(ToSteps(item.playbackRate));
        ShowTargetRate(std::abs(item.playbackRate));
    }
    UpdatePlaybackRateText();
}

void MovieInspector::ShowTargetRate(float factor)
{
    SetValue(*targetRateText, framesPerSecond > 0 ? FormatText("%0.2f", factor * framesPerSecond) : "");
}

void MovieInspector::SendTargetRate()
{
    SessionState& state = *frame.GetSessionState();
    const MovieIndex movie = state.currentMovieIndex;
    const bool isForThis = std::exchange(draggedMovie, std::nullopt).value_or(movie) == movie;
    const float factor = static_cast<float>(targetRate->GetValue()) / stepsPerRate;
    if (isForThis && frame.HasCurrentMovie() && frame.MayControl() &&
        state.playList.GetEntry(movie).playbackRate != factor)
        frame.GetSessionController()->GetOperations().SetPlaybackRate(movie, factor);
    UpdateMovieInfo();
}

void MovieInspector::UpdatePlaybackRateText()
{
    const float measured = frame.GetMovieWindow().GetPlaybackFrameRate();
    SetValue(*playbackRate, frame.HasCurrentMovie()
                                ? FormatPlaybackRate(frame.GetPlaybackSpeed(), framesPerSecond, measured)
                                : "");
}
