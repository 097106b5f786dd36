#pragma once

struct AVPacket;

/// At start-up: how the program's memory is handed out, for the sake of the many large pictures.
void SetUpPictureMemory();

/// Moves what a large packet of a film holds into pages of its own, which go back to the system with it. The
/// heap would keep the holes that packets of all sizes leave in it.
void MoveToOwnPages(AVPacket& packet);

/// While there is one, the memory of a picture that is freed is kept for the next. An image sequence needs
/// some for each frame that it decodes, and fresh memory would cost it a quarter of its speed.
class ReusedPictureMemory
{
public:
    ReusedPictureMemory();
    ~ReusedPictureMemory();
    ReusedPictureMemory(const ReusedPictureMemory&) = delete;
    ReusedPictureMemory& operator=(const ReusedPictureMemory&) = delete;
};
