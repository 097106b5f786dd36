#pragma once

#include "common/session/ColourSettings.h"
#include "widgets/session/SessionCommand.h"

#include <utility>

class SessionFrame;

/// The commands that show one channel, and their views.
inline constexpr std::pair<int, ColourChannels> channelCommands[] = {
    {Command_RedChannel, Channels_Red},
    {Command_GreenChannel, Channels_Green},
    {Command_BlueChannel, Channels_Blue},
    {Command_GreyscaleChannel, Channels_Greyscale}};

/// The commands of the grading, and the menus of colour spaces and of layers.
void AttachColourCommands(SessionFrame& frame);
