// Whoever reads files while nobody waits for that leaves a film that plays most of the disk's time: both may
// lie on the same slow one. Any thread.
#pragma once

/// To be called again and again while a film is read to be played.
void TellThatFilmPlays();
/// After each piece of reading, which took so many milliseconds. While a film plays it gets four times as
/// much.
void GiveWayToFilm(double milliseconds);
