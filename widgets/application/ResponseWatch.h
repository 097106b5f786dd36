#pragma once

/// From now on, a debug build logs what keeps the windows from answering for more than 50 ms, and the event
/// that it began with. GUI thread, once.
void WatchResponse();
