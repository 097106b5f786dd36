#pragma once

class SessionFrame;

/// Gives the session window the commands of the ShotGrid menu, and the session its tracker. Once, at
/// start-up.
void AttachShotGrid(SessionFrame& frame);
