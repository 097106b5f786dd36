#include "common/annotations/UndoStacks.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/DisplayStore.h"
#include "common/annotations/TextDisplayEntry.h"

#include <algorithm>

UndoStacks::UndoStacks() = default;
UndoStacks::~UndoStacks() = default;

void UndoStacks::PushUndoRecord(const IDisplayEntry& entry)
{
    Stacks& here = stacks[entry.place];
    here.redo.clear();
    here.undo.push_back(entry.objectId);
}

std::string UndoStacks::Undo(FrameIdentifier place, DisplayStore& store)
{
    if (!CanUndo(place))
        return {};
    Stacks& here = stacks[place];
    const std::string objectId = std::move(here.undo.back());
    here.undo.pop_back(); // first: the store reports the removal, and this one is not to be forgotten
    if (std::unique_ptr<IDisplayEntry> entry = store.RemoveEntry(objectId))
        here.redo.push_back(std::move(entry));
    return objectId;
}

const IDisplayEntry* UndoStacks::Redo(FrameIdentifier place, DisplayStore& store)
{
    if (!CanRedo(place))
        return nullptr;
    Stacks& here = stacks[place];
    std::unique_ptr<IDisplayEntry> entry = std::move(here.redo.back());
    here.redo.pop_back();
    if (!store.FindEntry(entry->linkId))
        entry->linkId.clear();
    const IDisplayEntry& added = store.AddEntry(place.movieIndex, place.frame, std::move(entry));
    here.undo.push_back(added.objectId);
    // The text box may have moved while its arrow was away.
    const auto* const text = store.Find<TextDisplayEntry>(added.linkId);
    if (auto* const arrow = text ? store.Edit<ArrowDisplayEntry>(added.objectId) : nullptr)
        arrow->SetAttachingEnd(text->GetArrowPoint());
    return &added;
}

bool UndoStacks::CanUndo(FrameIdentifier place) const
{
    const auto here = stacks.find(place);
    return here != stacks.end() && !here->second.undo.empty();
}

bool UndoStacks::CanRedo(FrameIdentifier place) const
{
    const auto here = stacks.find(place);
    return here != stacks.end() && !here->second.redo.empty();
}

void UndoStacks::RemoveRecord(const IDisplayEntry& entry)
{
    const auto here = stacks.find(entry.place);
    if (here == stacks.end())
        return;
    std::vector<std::string>& undo = here->second.undo;
    const auto found = std::find(undo.rbegin(), undo.rend(), entry.objectId);
    if (found != undo.rend())
        undo.erase(std::next(found).base());
}

void UndoStacks::ClearAll()
{
    stacks.clear();
}
