// Small pictures of what the movie window shows, as files in the temporary folder: for the notes on frames
// (FrameMarker::thumbnailPath) and for the items of the playlist. Those of encrypted media are enciphered;
// read all of them through SessionFrame::GetThumbnails. GUI thread.
#pragma once

#include "common/annotations/MovieIndex.h"

#include <string>

class SessionFrame;

std::string MakeNoteThumbnailPath(MovieIndex movie, int frame);

enum class WhichThumbnails {
    All,
    /// Where a film was cut anew since, only its notes' pictures tell which shots they are about.
    AllButOfFormerMedia,
    Missing
};
/// For the note on the paused frame, and for that of the compared item. True when a picture was written.
bool WriteNoteThumbnails(SessionFrame& frame, WhichThumbnails which);

/// The current item gets the shown frame as its picture.
void UpdateMovieThumbnail(SessionFrame& frame);
