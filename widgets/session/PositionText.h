#pragma once

#include "common/foundations/ViewingModes.h"

#include <optional>
#include <string>

struct MovieListEntry;

/// The frame of the item that a typed position stands for: "25" as a frame number, "1:02.5" as a time,
/// "1:02:12" as a timecode. Hours and minutes may be left out. Nothing when the text cannot be read or lies
/// outside the item. Whatever SessionController::FormatTimeDisplay writes leads back to its frame.
std::optional<int> FindFrameOfPosition(const std::string& text, TimeDisplay mode, const MovieListEntry& item);
