#pragma once

#include "common/annotations/MovieIndex.h"

#include <vector>

class SessionController;

/// The order that the user has given the shown items. A group, and the playlist of an offline session, take
/// it at once. The playlist of a room takes it when the room's line comes back. GUI thread.
void RequestPlaylistOrder(SessionController& controller, const std::vector<MovieIndex>& order);
