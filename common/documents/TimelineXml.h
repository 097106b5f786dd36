// The XML in which editing programs exchange clips and their markers (xmeml). Only TimelineExchange
// uses it, which no user reaches.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct TimelineClip {
    std::string path;
    std::map<int, std::string> markers; ///< their texts by frame

    // Only written
    std::string name;
    int frameCount = 0;
    float framesPerSecond = 0;
};

std::string WriteTimelineXml(const std::vector<TimelineClip>& clips);

/// The clips that name a file, in the document's order; the path is empty where the name is. Nothing when the
/// text is no such document, or one of the first version.
std::optional<std::vector<TimelineClip>> ReadTimelineXml(std::string_view document);
