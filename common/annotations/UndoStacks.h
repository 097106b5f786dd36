#pragma once

#include "common/annotations/FrameIdentifier.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

class DisplayStore;
class IDisplayEntry;

/// What this client has drawn, frame by frame, so that it can be undone and redone there. GUI thread.
///
/// A drawing that can be undone lies in the store; one that was undone lies here. SessionState has the
/// operations that belong to it: Undo and Redo take the lock, and a drawing that somebody deletes leaves the
/// stacks.
class UndoStacks
{
public:
    UndoStacks();
    ~UndoStacks();

    /// For a drawing just added to the store; empties its frame's redo stack.
    void PushUndoRecord(const IDisplayEntry& entry);

    /// Takes the newest drawing out of the store and gives its object id; empty when there is none.
    std::string Undo(FrameIdentifier place, DisplayStore& store);
    /// Puts the drawing that was undone last back into the store; null when there is none.
    const IDisplayEntry* Redo(FrameIdentifier place, DisplayStore& store);
    bool CanUndo(FrameIdentifier place) const;
    bool CanRedo(FrameIdentifier place) const;

    void RemoveRecord(const IDisplayEntry& entry); ///< for a drawing that leaves the store other than by Undo
    void ClearAll();

private:
    struct Stacks {
        std::vector<std::string> undo; ///< object ids, the newest last
        std::vector<std::unique_ptr<IDisplayEntry>> redo;
    };
    std::map<FrameIdentifier, Stacks> stacks;
};
