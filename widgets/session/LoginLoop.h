#pragma once

#include <string>

class SessionFrame;

/// The start dialog, again and again until the user is in a session, has opened one, or gives up.
class LoginLoop
{
public:
    explicit LoginLoop(SessionFrame& frame) : frame(frame) {}

private:
    SessionFrame& frame;
};
