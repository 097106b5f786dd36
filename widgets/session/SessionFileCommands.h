// Session files that the user chooses, with what they are told about them. GUI thread.
#pragma once

class SessionFrame;

/// Into its own file, or else into one that the user chooses. False when they give up, or it fails.
bool SaveSession(SessionFrame& frame);
/// Opens the file that the user chooses. False when nothing was opened.
bool ChooseSessionFile(SessionFrame& frame);
