#pragma once

#include <string>

/// A note: on one frame, on a whole item or on the session.
struct FrameMarker {
    FrameMarker() = default;
    /// Cuts white space off the end of the text.
    FrameMarker(std::string name, std::string text, std::string category, std::string thumbnailPath = "",
                bool flag = false);

    std::string name; ///< the author's user id
    std::string text;
    /// "Label", "LabelMovie", "LabelSession", or "Drawing" where it stands for drawings.
    std::string category;
    std::string thumbnailPath; ///< may be empty
    bool flag = false;         ///< the note has a thumbnail

    bool operator==(const FrameMarker&) const = default;
};
