#pragma once

class MovieMask;

/// Paints the black mask of an item over its picture, in a projection of the picture's places. The mask has
/// its frame's size and pixel ratio set.
void DrawMask(const MovieMask& mask, bool flipped, bool flopped);
/// The corners and the cross by which the user moves it, in lines that grow with the screen's scale. Nothing
/// while nobody does.
void DrawMaskHandles(const MovieMask& mask, bool flipped, bool flopped, float screenScale);
