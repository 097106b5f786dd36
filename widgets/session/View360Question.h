#pragma once

#include "common/annotations/MovieIndex.h"

class Quorvane360VideoMessageBox;
class SessionFrame;

/// Offers the owner of a session the 360-degree view when the current item has drawings that were made in it.
/// The question stands beside the window until it is answered or another item or session comes.
class View360Question
{
public:
    explicit View360Question(SessionFrame& frame) : frame(frame) {}

    void Update(); ///< call it whenever the session window is updated

private:
    bool IsNeeded(MovieIndex movie) const;
    void Show();
    void OnAnswered(bool enable);

    SessionFrame& frame;
    Quorvane360VideoMessageBox* box = nullptr; ///< a child of the window, from the first question on
    MovieIndex askedFor;                       ///< the item that was looked at last
};
