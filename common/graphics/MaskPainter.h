#pragma once

class MovieMask;

/// Paints the black mask of an item over its picture, in a projection of the picture's places. The mask has
/// its frame's size and pixel ratio set. `handles`: also the corners and the cross while the user moves it,
/// in lines that grow with the screen's scale.
void DrawMask(const MovieMask& mask, bool flipped, bool flopped, bool handles, float screenScale = 1);
