#pragma once

class SessionFrame;

/// Gives the session window NIM's commands.
void AttachNim(SessionFrame& frame);
