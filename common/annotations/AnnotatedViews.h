#pragma once

#include "common/annotations/DrawingCamera.h"
#include "common/annotations/MovieIndex.h"

#include <vector>

class DisplayStore;

/// The pictures that it takes to show all that a frame has: the flat one for flat drawings or a note alone,
/// then one for each direction of the 360-degree view that was drawn in. None for a frame without anything.
std::vector<DrawingCamera> GetAnnotatedViews(const DisplayStore& store, MovieIndex movieIndex, int frame);
