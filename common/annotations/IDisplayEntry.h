#pragma once

#include "common/annotations/DrawingCamera.h"
#include "common/annotations/FrameIdentifier.h"
#include "common/annotations/Geometry.h"

#include <cstdint>
#include <memory>
#include <string>

class IDisplayEntryVisitor;

/// One drawing on one frame: an arrow, a circle, a stroke, an eraser stroke or a text box. Every participant
/// has a copy under the same object id.
///
/// Colours are 32 bits, red in the lowest byte, then green, blue and alpha. Entries are made by anybody, but
/// once DisplayStore holds one it is changed through the store alone, on the GUI thread under the state's
/// lock: other threads draw it. Copies are free, and mirrored ones (Flip, Flop) stand as a mirrored item
/// shows them.
class IDisplayEntry
{
public:
    virtual ~IDisplayEntry() = default;

    virtual std::unique_ptr<IDisplayEntry> Clone() const = 0; ///< equal in everything, the object id too
    virtual void Accept(IDisplayEntryVisitor& visitor) const = 0;
    virtual void Flip() = 0; ///< left to right: x becomes 1 - x
    virtual void Flop() = 0; ///< top to bottom: y becomes 1 - y

    /// Something drawn in one view is seen in that view only. `view` is the flat one while the 360-degree
    /// view is off (SessionState::GetCamera).
    bool IsHiddenByCamera(const DrawingCamera& view) const { return !camera.IsSameView(view); }

    const std::string userName; ///< the author's user id
    const std::string objectId; ///< unique in the session
    std::string linkId;         ///< an arrow's text box and a text box's arrow; empty: not attached
    DrawingCamera camera;
    FrameIdentifier place; ///< set by the store that holds it

protected:
    /// With an empty id it gets a new one: this run's client id, ":" and a counter.
    IDisplayEntry(std::string userName, std::string objectId);
    IDisplayEntry(const IDisplayEntry&) = default;
    IDisplayEntry& operator=(const IDisplayEntry&) = delete;
};

/// The entry as that kind, or null. An eraser stroke is a line too.
template <class Kind> const Kind* EntryAs(const IDisplayEntry* entry)
{
    return dynamic_cast<const Kind*>(entry);
}
