#pragma once

#include <string>

/// Trackers tell an image sequence by a pattern, such as "main.%04d.exr" or "main.####.exr". Gives the path
/// of the first frame that fits; empty when there is none. Asks the disk.
std::string FindFirstFrame(const std::string& pattern);
