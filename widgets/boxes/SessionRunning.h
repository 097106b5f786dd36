#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// The account has a session running elsewhere: work off line, or end the program?
class SessionRunning : public QuorvaneDialog
{
public:
    SessionRunning();

    enum Answer { Quit = 2, GoOffline = 8, Closed = 16 };
    Answer answer = Closed;
};

/// Asks with SessionRunning: true for "Go Offline" alone. Any other answer ends the program, so `mayQuit` is
/// asked first, which offers to save the session; while that says no, the user is asked again.
bool AskToGoOffline(const std::function<bool()>& mayQuit);
