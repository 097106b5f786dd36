// What the buttons of the heads-up overlay do: most are commands of the menus, with their rights.
#include "common/preferences/Preferences.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/movie/MovieWindowOverlay.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/SessionFrame.h"

#include <algorithm>
#include <map>

using Control = OverlayControl;

static const std::map<Control, int> commands = {
    {Control::Play, Command_PlayPause},
    {Control::StepForward, Command_StepForward},
    {Control::StepBack, Command_StepBackward},
    {Control::Timeline, Command_JumpToStart}, // only for its rights
    {Control::Loop, Command_Loop},
    {Control::Colour, Command_DrawingColour},
    {Control::Zoom, Command_ZoomTool},
    {Control::Pencil, Command_PencilTool},
    {Control::Arrow, Command_ArrowTool},
    {Control::Circle, Command_CircleTool},
    {Control::Text, Command_TextTool},
    {Control::Eraser, Command_EraserTool},
    {Control::Stereo, Command_StereoSettings},
    {Control::Mask, Command_Masking},
    {Control::ColourGrading, Command_ColourGrading},
};

static bool IsEnabled(SessionFrame& frame, Control control)
{
    if (const auto command = commands.find(control); command != commands.end())
        return frame.StateOf(command->second).enabled;
    if (control == Control::VolumeUp || control == Control::VolumeDown)
        return frame.GetMovieWindow().GetMediaHolder().HasAudio();
    return control == Control::Playlist || control == Control::Time || control == Control::FullScreen;
}

static void ChangeVolume(SessionFrame& frame, float step)
{
    Preferences& preferences = Preferences::GetInstance();
    const float volume = preferences->Volume;
    preferences->Volume = std::clamp(volume + step, 0.0f, 1.0f);
    preferences.Save();
    frame.ApplyVolume();
}

static void Run(SessionFrame& frame, Control control)
{
    if (control == Control::Playlist)
        frame.TogglePlaylistView();
    else if (control == Control::FullScreen)
        frame.ToggleFullScreen();
    else if (control == Control::Time)
        frame.CycleTimeDisplay();
    else if (control == Control::VolumeUp || control == Control::VolumeDown)
        ChangeVolume(frame, control == Control::VolumeUp ? 0.34f : -0.34f);
    else
        frame.RunCommand(commands.at(control));
}

void AttachOverlayCommands(SessionFrame& frame)
{
    frame.GetMovieWindow().CreateOverlay(std::make_unique<MovieWindowOverlay>(
        frame.GetSessionController(),
        MovieWindowOverlay::Commands{[&frame](Control control) { return IsEnabled(frame, control); },
                                     [&frame](Control control) { Run(frame, control); }}));
}
