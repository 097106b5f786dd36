// The keywords that do more than to raise one signal with their fields.
#pragma once

class ReceivedLine;

void ApplyChangeMovie(ReceivedLine& line);
void ApplyLastFrames(ReceivedLine& line);
void Apply360Settings(ReceivedLine& line);
void ApplyMovieMask(ReceivedLine& line);
void ApplyMovieZoom(ReceivedLine& line);
void ApplyReplayStart(ReceivedLine& line);
void ApplyReplayStop(ReceivedLine& line);

void ApplyNewMovies(ReceivedLine& line);
void ApplyPlaylist(ReceivedLine& line);
void ApplySetPlaylistGroup(ReceivedLine& line);
void ApplyRemovePlaylistGroup(ReceivedLine& line);
void ApplyMovieRelocate(ReceivedLine& line);
void ApplySetMoviePlayRange(ReceivedLine& line);
