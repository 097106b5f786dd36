// What must not harm a client: any text that somebody sends into its session.
#pragma once

#include <string>

/// Gives the text to a client with two items as the body of a message: from another participant, from the
/// room and from itself. What comes out of it is applied to the playlist.
void HearAnything(const std::string& text);
