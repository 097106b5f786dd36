// The stereo display, the 360-degree view and the comparison of two items: each ends the others.
#pragma once

class SessionFrame;

/// Whether this user may end the comparison and the 360-degree view that are there, if any.
bool MayEndOtherModes(const SessionFrame& frame);

/// For this user alone; but a comparison and the 360-degree view end for everybody.
void SetStereoEnabled(SessionFrame& frame, bool on);

/// For everybody.
void Set360Enabled(SessionFrame& frame, bool on);

/// After a change of how the two pictures of a stereo pair are read or laid out.
void ShowStereoLayout(SessionFrame& frame);
