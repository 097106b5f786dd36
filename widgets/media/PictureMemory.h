#pragma once

#include <cstdint>
#include <memory>

struct AVBufferRef;
struct AVFrame;
struct AVPacket;

/// At start-up: how the program's memory is handed out, for the sake of the many large pictures.
void SetUpPictureMemory();

int64_t GetFreeMemory(); ///< bytes that programs can still have

/// Moves what a large packet of a film holds into pages of its own, which go back to the system with it. The
/// heap would keep the holes that packets of all sizes leave in it.
void MoveToOwnPages(AVPacket& packet);

/// The memory stays, but what is in it is lost, unless somebody else needs it. The system gives new pages
/// when it is written again.
void GivePagesBack(const AVBufferRef& buffer);

/// The same picture, for whoever keeps it longer than its decoder does. The decoder holds on to the memory of
/// dropped pictures for its next ones; that of this one goes back to the system after its last use.
std::shared_ptr<const AVFrame> GiveBackAfterUse(const AVFrame& picture);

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
