#pragma once

#include <string>

struct FileVersion;
struct MovieFrame;

/// The program was started with this file. When it is a large film, it is looked through and its first frame
/// is decoded while the windows are made and the user is logged in. Returns at once.
void DecodeFirstFrameAhead(const std::string& path);

/// The first frame of this film, once, if it was decoded ahead; waits for it while it is on its way. What was
/// decoded of another film is dropped. Any thread.
MovieFrame TakeFirstFrameAhead(const FileVersion& film);
