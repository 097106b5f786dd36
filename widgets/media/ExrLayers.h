#pragma once

#include "widgets/media/ExrFile.h"

#include <string>
#include <vector>

/// Groups the channels of one part of a file, given in the order of its header, and adds them to the layers
/// of the parts before it.
void AddExrLayers(std::vector<ExrLayer>& layers, int part, const std::string& partName,
                  const std::vector<std::string>& channels);

/// They hold positions, directions or movement. The first axis is shown as red.
bool HasAxes(const std::vector<std::string>& channels);

/// By the names that renderers and compositors give it among its passes.
bool IsOfFinishedPicture(const std::string& channel);

/// The layer holds brightness and two colour differences instead of red, green and blue.
bool IsLuminanceAndChroma(const ExrLayer& layer);
