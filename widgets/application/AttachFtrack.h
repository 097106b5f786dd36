#pragma once

class SessionFrame;

/// Gives the session window the commands of the ftrack menu, and the session its tracker. Once, at start-up.
void AttachFtrack(SessionFrame& frame);
