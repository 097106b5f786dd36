/*
 * Builds the two rows of playback controls and keeps them in step with the session. Controls tied
 * to a command are listed in commandControls, so that one loop can enable them by the state of
 * their command; the volume controls and the time display are enabled apart. The Update methods
 * read the state from the SessionFrame and write it to the controls, whereas dragging the timeline
 * goes straight to the session operations. The Make methods create the controls that the others
 * use, so the constructor runs them first.
 */
#include "widgets/session/TransportBar.h"

#include "common/annotations/DisplayStore.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/ItemName.h"
#include "common/session/SessionState.h"
#include "widgets/controls/BitmapButton.h"
#include "widgets/controls/ClickableStaticText.h"
#include "widgets/controls/ContinuousBitmapButton.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/movie/ToolTable.h"
#include "widgets/session/ChoiceField.h"
#include "widgets/session/SessionFrame.h"

#include <wx/bmpbuttn.h>
#include <wx/dcbuffer.h>
#include <wx/menu.h>
#include <wx/sizer.h>
#include <wx/slider.h>
#include <wx/stattext.h>

#include <algorithm>
#include <cmath>

namespace
{

constexpr int gap = 6;
constexpr int margin = 8;

wxBitmap GetImage(const std::string& name)
{
    return ResourceBase::BitmapFromResource("../Images/" + name + ".png");
}

wxColour GetLineColour()
{
    // The lowest byte is red and the highest is alpha: 0x80FF0000 gives red 0, green 0, blue 255
    // and alpha 128.
    const uint32_t colour = Preferences::GetInstance()->LineColour;
    return wxColour(colour & 255, colour >> 8 & 255, colour >> 16 & 255, colour >> 24);
}

/// The drawing colour as it covers the ground.
class ColourField : public wxWindow
{
public:
    explicit ColourField(wxWindow* parent)
        : wxWindow(parent, wxID_ANY, wxDefaultPosition, wxSize(18, 18), wxBORDER_NONE)
    {
        // wxAutoBufferedPaintDC needs this style: the handler paints the whole area itself and no
        // background is erased before it.
        SetBackgroundStyle(wxBG_STYLE_PAINT);
        SetCursor(wxCURSOR_HAND);
        Bind(wxEVT_PAINT, [this](wxPaintEvent&) {
            wxAutoBufferedPaintDC dc(this);
            const wxColour ground = GetParent()->GetBackgroundColour();
            const wxColour colour = GetLineColour();
            // Mixes one channel by alpha in whole numbers. With alpha 128, a channel of 255 over 0
            // gives 128, and 0 over 255 gives 127. At alpha 255 only the drawing colour is left,
            // at 0 only the ground.
            const auto cover = [&](int over, int under) {
                return static_cast<unsigned char>((over * colour.Alpha() + under * (255 - colour.Alpha())) /
                                                  255);
            };
            const wxColour covering(cover(colour.Red(), ground.Red()), cover(colour.Green(), ground.Green()),
                                    cover(colour.Blue(), ground.Blue()));
            // When disabled, the field shows the bare ground in a grey frame, so that no colour
            // seems to be on offer.
            dc.SetPen(IsEnabled() ? ReadableOn(ground, wxColour(60, 60, 60))
                                  : ThemedFill(wxColour(160, 160, 160)));
            dc.SetBrush(IsEnabled() ? covering : ground);
            dc.DrawRectangle(GetClientSize());
        });
    }
    bool AcceptsFocus() const override { return false; }
};

} // namespace

void KeepKeysOff(wxWindow& window)
{
    // This reaches direct children only, and only those that exist at the time of the call. A
    // control that is added later needs another call.
    for (wxWindow* child : window.GetChildren())
        child->SetCanFocus(false);
}

TransportBar::TransportBar(SessionFrame& frame) : wxPanel(&frame), frame(frame)
{
    SetFont(MakeFont(9));
    auto* rows = new wxBoxSizer(wxVERTICAL);
    rows->AddSpacer(gap);
    rows->Add(MakeTimelineRow(), wxSizerFlags().Expand().Border(wxLEFT | wxRIGHT, margin));
    rows->AddSpacer(2);
    rows->Add(MakeControlsRow(), wxSizerFlags().Expand().Border(wxLEFT | wxRIGHT, margin));
    rows->AddSpacer(gap);
    SetSizer(rows);
    // Comes after both rows have been made, since it goes through the children that the panel has
    // by then.
    KeepKeysOff(*this);
    // Just one of pause and play is to be seen. UpdatePlayPauseButtons takes the visibility of
    // pause as the state shown so far, so the two have to start out as opposites.
    pause->Hide();
    volume->SetValue(static_cast<int>(std::floor(Preferences::GetInstance()->Volume * 256)));
}

// -- Layout -------------------------------------------------------------------------------------------------

wxSizer* TransportBar::MakeTimelineRow()
{
    time = new ClickableStaticText(this, wxID_ANY, L"00:00:00.000", ClickableStaticText::Kind::Text,
                                   wxDefaultPosition, wxDefaultSize, wxALIGN_RIGHT | wxST_NO_AUTORESIZE);
    // As wide as the widest that is usual, so that the timeline stands still while the time changes.
    time->SetMinSize(time->GetTextExtent(L"000000/000000") + wxSize(4, 2));
    time->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { frame.CycleTimeDisplay(); });

    timeDisplay = new wxBitmapButton(this, wxID_ANY, GetImage("Selector"), wxDefaultPosition, wxSize(22, 22),
                                     wxBORDER_NONE);
    timeDisplay->SetToolTip(Translated("Time Display"));
    timeDisplay->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { ShowTimeDisplayMenu(); });

    timeline = new QuorvaneSlider(this, wxID_ANY, wxDefaultPosition, wxSize(-1, 16));
    // The slider reports a drag through this callback and not through a wx event; OnDragged tells
    // press and release apart by its argument.
    timeline->dragged = [this](QuorvaneSlider::Drag drag) { OnDragged(drag); };
    // The timeline is usable whenever jumping to the start is. OnDragged asks for the same command
    // again, as its state can change during a drag.
    commandControls.emplace_back(timeline, Command_JumpToStart);
    loop = MakePictureButton(Command_Loop, "loop", "Loop");

    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(time, wxSizerFlags().CentreVertical());
    row->Add(timeDisplay, wxSizerFlags().CentreVertical());
    row->AddSpacer(gap);
    row->Add(timeline, wxSizerFlags(1).CentreVertical());
    row->AddSpacer(gap);
    row->Add(loop, wxSizerFlags().CentreVertical());
    return row;
}

/// The buttons stand in the middle whatever is on their sides.
wxSizer* TransportBar::MakeControlsRow()
{
    media = new ChoiceField(this, Command_ChooseMedia, wxSize(ScaledForText(200), 26));
    media->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { frame.RunCommand(Command_ChooseMedia); });
    // Fields made by hand have to be entered here themselves; AddButton and MakePictureButton do
    // it for their own buttons.
    commandControls.emplace_back(media, Command_ChooseMedia);

    auto* left = new wxBoxSizer(wxHORIZONTAL);
    left->Add(media, wxSizerFlags().CentreVertical());
    auto* right = new wxBoxSizer(wxHORIZONTAL);
    // Takes up the spare width, so that volume and tools stand at the right edge.
    right->AddStretchSpacer();
    right->Add(MakeVolume(), wxSizerFlags().CentreVertical());
    right->AddSpacer(2 * gap);
    right->Add(MakeTools(), wxSizerFlags().CentreVertical());

    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(left, wxSizerFlags(1).CentreVertical());
    row->Add(MakeTransportButtons(), wxSizerFlags().CentreVertical().Border(wxLEFT | wxRIGHT, 2 * gap));
    row->Add(right, wxSizerFlags(1).CentreVertical());
    // Equal proportions alone do not centre the buttons when space is short, because the wider
    // side then claims more. So both sides get the larger minimum: with 200 on the left and 250 on
    // the right, each gets 250. It is measured here because both sizers must have been filled
    // before.
    const int side = std::max(left->CalcMin().x, right->CalcMin().x);
    row->GetItem(left)->SetMinSize(side, -1);
    row->GetItem(right)->SetMinSize(side, -1);
    return row;
}

wxSizer* TransportBar::MakeTransportButtons()
{
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    AddButton(*row, Command_JumpToStart, "start", "Start");
    AddButton(*row, Command_StepBackward, "back", "Back", true);
    // Pause and play are neighbours in the row. A hidden item takes no room in a sizer, so the one
    // that is shown appears in the same place as the other.
    pause = AddButton(*row, Command_Pause, "pause", "Pause");
    play = AddButton(*row, Command_Play, "play", "Play");
    AddButton(*row, Command_StepForward, "forward", "Forward", true);
    AddButton(*row, Command_JumpToEnd, "end", "End");
    return row;
}

BitmapButton* TransportBar::AddButton(wxSizer& row, CommandId command, const std::string& image,
                                      const std::string& help, bool repeats)
{
    // The command also serves as the window id. Only the two step buttons ask for the repeating
    // kind.
    BitmapButton* button = repeats ? new ContinuousBitmapButton(this, command, GetImage(image))
                                   : new BitmapButton(this, command, GetImage(image));
    // Each image name stands for three files: "play" also needs "play-down" and "play-disabled".
    button->SetBitmapSelected(GetImage(image + "-down"));
    button->SetBitmapDisabled(GetImage(image + "-disabled"));
    button->SetToolTip(Translated(help));
    button->Bind(wxEVT_BUTTON, [this, command](wxCommandEvent&) { frame.RunCommand(command); });
    commandControls.emplace_back(button, command);
    row.Add(button, wxSizerFlags().CentreVertical());
    return button;
}

wxSizer* TransportBar::MakeVolume()
{
    // Neither the speaker nor the slider belongs to a command, so they are not in commandControls;
    // UpdateControls enables them by whether there is sound.
    speaker = new wxBitmapButton(this, wxID_ANY, GetImage("speaker3"), wxDefaultPosition, wxSize(24, 24),
                                 wxBORDER_NONE);
    speaker->SetBitmapDisabled(GetImage("speakerDisabled"));
    speaker->SetToolTip(Translated("Mute"));
    speaker->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { OnMute(); });
    volume = new wxSlider(this, wxID_ANY, 256, 0, 256, wxDefaultPosition, wxSize(90, -1));
    volume->SetToolTip(Translated("Volume"));
    volume->Bind(wxEVT_SLIDER, [this](wxCommandEvent&) { OnVolume(); });
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(volume, wxSizerFlags().CentreVertical());
    row->Add(speaker, wxSizerFlags().CentreVertical());
    return row;
}

wxSizer* TransportBar::MakeTools()
{
    tool = new ChoiceField(this, Command_ChooseTool, wxSize(42, 26));
    tool->SetToolTip(Translated("Drawing Tool"));
    tool->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { frame.RunCommand(Command_ChooseTool); });
    commandControls.emplace_back(tool, Command_ChooseTool);

    drawingColour = new ColourField(this);
    drawingColour->SetToolTip(Translated("Drawing Colour"));
    // The field is a plain window that sends no button event, so the released mouse button stands
    // in for a click.
    drawingColour->Bind(wxEVT_LEFT_UP, [this](wxMouseEvent&) {
        frame.FocusPicture();
        frame.RunCommand(Command_DrawingColour);
    });
    commandControls.emplace_back(drawingColour, Command_DrawingColour);

    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(MakePictureButton(Command_ShowNotes, "MarkerIcon", "Notes"), wxSizerFlags().CentreVertical());
    row->AddSpacer(gap);
    row->Add(tool, wxSizerFlags().CentreVertical());
    row->AddSpacer(gap);
    row->Add(drawingColour, wxSizerFlags().CentreVertical());
    return row;
}

wxBitmapButton* TransportBar::MakePictureButton(CommandId command, const std::string& image,
                                                const std::string& help)
{
    auto* button =
        new wxBitmapButton(this, command, GetImage(image), wxDefaultPosition, wxSize(26, 26), wxBORDER_NONE);
    button->SetToolTip(Translated(help));
    button->Bind(wxEVT_BUTTON, [this, command](wxCommandEvent&) {
        // The focus goes to the picture before the command runs, so that a command which moves the
        // focus has the last word.
        frame.FocusPicture();
        frame.RunCommand(command);
    });
    commandControls.emplace_back(button, command);
    return button;
}

// -- What it shows ------------------------------------------------------------------------------------------

void TransportBar::EnableCommandControls()
{
    // The state is asked of the frame anew for each control, so nothing about it is remembered
    // here. It has to be called again whenever the state of a command may have changed.
    for (const auto& [control, command] : commandControls)
        control->Enable(frame.StateOf(command).enabled);
}

void TransportBar::UpdateControls()
{
    EnableCommandControls();
    SessionState& state = *frame.GetSessionState();
    const MovieIndex movie = state.currentMovieIndex;
    media->SetText(frame.HasCurrentMovie() ? ToWx(GetNameToTellApart(state.playList, movie))
                                           : Translated("No files loaded."));
    // A single frame cannot be played, so its volume controls stay disabled even if the media has
    // an audio track.
    const bool hasSound = frame.HasCurrentMovie() && frame.GetMovieWindow().GetMediaHolder().HasAudio() &&
                          frame.GetFrameCount() > 1;
    volume->Enable(hasSound);
    speaker->Enable(hasSound);
    UpdatePlayPauseButtons();
    UpdateLoopButton();
    UpdateToolIcon();
    UpdateMarks();
    UpdateTimeline();
}

TransportBar::Shown TransportBar::GetState() const
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    Shown now;
    now.movie = state->currentMovieIndex;
    now.frame = frame.GetCurrentFrame();
    now.frameCount = frame.GetFrameCount();
    now.timeDisplayMode = frame.GetSessionController()->GetTimeDisplayMode();
    // The marks are cut to the last frame: an outFrame of 99 becomes 49 when there are 50 frames.
    // A mark of -1 means none and stays -1, as the minimum keeps it. With no frames the limit
    // itself is -1, so that both marks count as unset.
    if (const LockedEntry entry = state->playList.GetLockedEntry(now.movie)) {
        now.inFrame = std::min(entry->inFrame, now.frameCount - 1);
        now.outFrame = std::min(entry->outFrame, now.frameCount - 1);
        now.playOnlyRange = entry->playOnlyRange;
        now.time = now.frameCount == 0 ? ""
                                       : frame.GetSessionController()->FormatTimeDisplay(
                                             now.timeDisplayMode, now.movie, now.frame, true);
    } else {
        // Without an entry the movie is marked invalid, by which UpdateTimeline disables the time;
        // the time text keeps its default.
        now.movie = MovieIndex_Invalid;
    }
    return now;
}

void TransportBar::UpdateTimeline()
{
    // This runs after every shown frame, so an unchanged state must cost little. What the
    // timeline, the time or their enabling depend on has to be part of Shown, or a change of it
    // alone would be missed here.
    if (GetState() == shown)
        return;
    frame.GetSessionController()->ValidateTimeDisplayMode();
    // Read again, because validating may have changed the display mode, and with it the text of
    // the time.
    shown = GetState();

    const bool hasRange = shown.inFrame != -1 && shown.outFrame != -1;
    // Frames count from 0 and the slider from 1: frame 0 stands at 1, and a range from 10 to 49 is
    // selected as 11 to 50. With no frames the range is still 1 to 1. Without both marks the
    // selection shrinks to the first position.
    timeline->SetRange(1, std::max(shown.frameCount, 1));
    timeline->SetSelection(hasRange ? shown.inFrame + 1 : 1, hasRange ? shown.outFrame + 1 : 1);
    timeline->SetPlayRangeOnly(hasRange && shown.playOnlyRange);
    timeline->SetValue(shown.frame + 1);

    time->SetLabelText(ToWx(shown.time));
    time->Enable(shown.movie != MovieIndex_Invalid && shown.frameCount > 1);
    timeDisplay->Enable(time->IsEnabled());
}

void TransportBar::UpdateMarks()
{
    // Without a current movie the marks stay empty, and setting them clears those of the item
    // before.
    QuorvaneSlider::Marks marks;
    if (frame.HasCurrentMovie()) {
        const std::shared_ptr<SessionController> controller = frame.GetSessionController();
        SessionState& state = *controller->GetState();
        const bool isSequence = controller->GetMedia().IsCurrentMovieRefFile();
        marks.boundaries = controller->GetMedia().GetSequenceStartFrames();
        // For a sequence the drawings are asked of the whole sequence, since its timeline spans
        // all members; otherwise those of the current item are enough.
        marks.drawings = isSequence ? state.GetSequenceDrawingFrames()
                                    : state.GetDrawingFramesOfMovie(state.currentMovieIndex);
    }
    timeline->SetMarks(std::move(marks));
}

void TransportBar::UpdatePlayPauseButtons()
{
    // A negative speed, which is playing backwards, counts as playing too.
    const bool playing = frame.GetPlaybackSpeed() != 0;
    if (pause->IsShown() == playing)
        return;
    pause->Show(playing);
    play->Show(!playing);
    EnableCommandControls(); // the drawing tools rest while a film plays
    // Showing and hiding do not rearrange a sizer by themselves; without this the button that
    // appears would not get its place.
    Layout();
}

void TransportBar::UpdateLoopButton()
{
    loop->SetBitmapLabel(GetImage(frame.IsLooping() ? "LoopEnabled" : "loop"));
}

void TransportBar::UpdateToolIcon()
{
    // For a tool that is not in the table the last picture stays.
    if (const ToolEntry* const entry = FindTool(frame.GetSessionState()->drawingTool))
        tool->SetPicture(ResourceBase::BitmapFromResource(entry->picture));
}

void TransportBar::UpdateDrawingColour()
{
    // A repaint is enough, because the field reads the colour from the preferences each time it
    // paints.
    drawingColour->Refresh();
}

// -- Time and volume ----------------------------------------------------------------------------------------

/// During a drag the guests may be locked out, or somebody may choose another item.
void TransportBar::OnDragged(QuorvaneSlider::Drag drag)
{
    const MovieIndex movie = frame.GetSessionState()->currentMovieIndex;
    // The speed has to be noted at the press: SetPlayState below stops the film, so later events
    // of the same drag would find 0. The item is noted to recognise a change of it during the
    // drag.
    if (drag == QuorvaneSlider::Drag::Press) {
        draggedMovie = movie;
        speedBeforeDrag = frame.GetPlaybackSpeed();
    }
    if (movie != draggedMovie || !frame.StateOf(Command_JumpToStart).enabled) {
        // The slider has already moved under the mouse and is put back by hand. UpdateTimeline
        // would not do it, as it compares session states and knows nothing of the slider's own
        // position.
        timeline->SetValue(frame.GetCurrentFrame() + 1);
        return;
    }
    SessionOperations& operations = frame.GetSessionController()->GetOperations();
    // The film is held at the dragged place: slider position 25 is frame 24. Only on release may
    // it go on, with the speed that the slider works out from the one before the drag.
    operations.SetPlayState(0, timeline->GetValue() - 1);
    const float speed = timeline->GetSpeedAfterDrag(speedBeforeDrag, frame.IsLooping());
    if (drag == QuorvaneSlider::Drag::Release && speed != 0)
        operations.Play(speed);
    frame.UpdateTimeline();
}

void TransportBar::ShowTimeDisplayMenu()
{
    const std::shared_ptr<SessionController> controller = frame.GetSessionController();
    std::vector modes = {TimeDisplay_FrameNumber, TimeDisplay_Time, TimeDisplay_Timecode};
    if (controller->HasEmbeddedTimecode())
        modes.push_back(TimeDisplay_EmbeddedTimecode);
    wxMenu menu;
    // The ids are the modes plus one, which keeps a mode of value zero off the id zero; the choice
    // is turned back below by subtracting one.
    for (const TimeDisplay mode : modes)
        menu.AppendCheckItem(mode + 1, Translated(SessionController::GetTimeDisplayTitle(mode)))
            ->Check(mode == controller->GetTimeDisplayMode());
    // The menu opens below the button, overlapping its lowest pixel row. The position is relative
    // to this panel, which is the button's parent as well as the window that opens the menu.
    const int chosen = GetPopupMenuSelectionFromUser(menu, timeDisplay->GetPosition() +
                                                               wxPoint(0, timeDisplay->GetSize().y - 1));
    // The menu was closed without a choice, so the mode stays and nobody is notified.
    if (chosen == wxID_NONE)
        return;
    controller->SetTimeDisplayMode(static_cast<TimeDisplay>(chosen - 1));
    frame.OnSessionChange(SessionChange::TimeDisplay);
}

void TransportBar::ApplyVolume()
{
    volume->SetValue(static_cast<int>(Preferences::GetInstance()->Volume * 255));
    // Setting a slider from code sends no event, so the rest has to be called here; OnMute does
    // the same.
    OnVolume();
}

void TransportBar::OnVolume()
{
    const int value = volume->GetValue();
    Preferences::GetInstance().Set(&ApplicationPreferences::Volume, value / 255.0f);
    // Chooses among four pictures by rounding up in steps of 86: 0 gives speaker0, 1 to 86
    // speaker1, 87 to 172 speaker2, and 173 to 256 speaker3. So only silence shows the first one.
    speaker->SetBitmapLabel(GetImage("speaker" + std::to_string((value + 85) / 86)));
    frame.GetMovieWindow().SetVolume(value);
}

void TransportBar::OnMute()
{
    frame.FocusPicture();
    // The position of the slider is itself the muted state. Muting remembers the position and sets
    // 0, and the next press brings it back. If the slider was pulled to 0 by hand, the press
    // restores what the last muting remembered, or the full 256 if there was none.
    if (volume->GetValue() != 0) {
        mutedVolume = volume->GetValue();
        volume->SetValue(0);
    } else {
        volume->SetValue(mutedVolume);
    }
    OnVolume();
}
