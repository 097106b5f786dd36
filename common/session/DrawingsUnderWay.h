#pragma once

#include "common/annotations/FrameIdentifier.h"

#include <deque>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

/// What this user has done to drawings and the room has not yet sent back. GUI thread.
///
/// The user sees their own drawing at once, but for everybody else it comes after all lines that arrive here
/// meanwhile. So these lines must neither take it away nor be drawn over it: then all end with the same
/// drawings in the same order.
class DrawingsUnderWay
{
public:
    /// A line that puts a drawing in front of the others of its frame.
    struct Line {
        std::string objectId;
        bool isAdded = false; ///< otherwise it is only moved there
        std::string noteId;   ///< of an arrow: its text box, which comes to the front after it
    };
    void Sent(Line line);
    /// The line has come back. False when it was not waited for.
    bool Confirm(const std::string& objectId, bool isAdded);
    const std::deque<Line>& GetLines() const { return lines; } ///< the oldest first
    bool IsBeingAdded(const std::string& objectId) const { return added.contains(objectId); }

    /// A frame that this user has cleared.
    struct Clearing {
        FrameIdentifier place;
        bool is360 = false; ///< only the drawings of one view go, flat or not
        std::vector<std::string> objectIds;
    };
    void Sent(Clearing clearing) { clearings.push_back(std::move(clearing)); }
    std::optional<Clearing> Confirm(FrameIdentifier place);

    /// An arrow or circle that is still being dragged: it is sent when the button is released.
    std::string inHand;
    /// What the room's last line about it has said. The user may have switched the view since.
    std::optional<bool> roomIs360;

private:
    std::deque<Line> lines;
    std::unordered_multiset<std::string> added;
    std::deque<Clearing> clearings;
};
