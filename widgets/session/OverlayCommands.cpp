// What the buttons of the heads-up overlay do: most are commands of the menus, with their rights.
#include "common/preferences/Preferences.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/movie/MovieWindowOverlay.h"
#include "widgets/movie/ToolTable.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/SessionFrame.h"

#include <algorithm>
#include <map>
#include <optional>

using Control = OverlayControl;

static const std::map<Control, CommandId> commands = {
    {Control::Play, Command_PlayPause},
    {Control::StepForward, Command_StepForward},
    {Control::StepBack, Command_StepBackward},
    {Control::Timeline, Command_JumpToStart}, // only for its rights
    {Control::Loop, Command_Loop},
    {Control::Colour, Command_DrawingColour},
    {Control::Stereo, Command_StereoSettings},
    {Control::Mask, Command_Masking},
    {Control::ColourGrading, Command_ColourGrading},
};

static std::optional<CommandId> FindCommand(Control control)
{
    for (const ToolEntry& tool : toolTable)
        if (tool.control == control)
            return tool.command;
    const auto found = commands.find(control);
    return found == commands.end() ? std::nullopt : std::optional(found->second);
}

static bool IsEnabled(SessionFrame& frame, Control control)
{
    if (const std::optional<CommandId> command = FindCommand(control))
        return frame.StateOf(*command).enabled;
    if (control == Control::VolumeUp || control == Control::VolumeDown)
        return frame.GetMovieWindow().GetMediaHolder().HasAudio();
    return control == Control::Playlist || control == Control::Time || control == Control::FullScreen;
}

static void ChangeVolume(SessionFrame& frame, float step)
{
    Preferences& preferences = Preferences::GetInstance();
    const float volume = preferences->Volume;
    preferences.Set(&ApplicationPreferences::Volume, std::clamp(volume + step, 0.0f, 1.0f));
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
    else if (const std::optional<CommandId> command = FindCommand(control))
        frame.RunCommand(*command);
}

void AttachOverlayCommands(SessionFrame& frame)
{
    frame.GetMovieWindow().CreateOverlay(std::make_unique<MovieWindowOverlay>(
        frame.GetSessionController(),
        MovieWindowOverlay::Commands{[&frame](Control control) { return IsEnabled(frame, control); },
                                     [&frame](Control control) { Run(frame, control); },
                                     [&frame] { frame.RedrawMovie(); }}));
}
