// SessionState's annotations: the locked store, undo, and the frames whose pictures are out of date.
#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <limits>

LockedStore SessionState::GetDisplayStore()
{
    return {std::unique_lock(stateLock), displayStore};
}

LockedStore SessionState::TryGetDisplayStore()
{
    return {std::unique_lock(stateLock, std::try_to_lock), displayStore};
}

const IDisplayEntry& SessionState::AddDisplayEntry(MovieIndex movieIndex, int frame,
                                                   std::unique_ptr<IDisplayEntry> entry)
{
    CHECK_THAT(IsGuiThread());
    changedFrames.insert({movieIndex, frame});
    return GetDisplayStore()->AddEntry(movieIndex, frame, std::move(entry));
}

void SessionState::EraseAllDrawingsOnFrame(MovieIndex movieIndex, int frame)
{
    CHECK_THAT(IsGuiThread());
    const bool is360 = view->is360;
    const LockedStore store = GetDisplayStore();
    store->EraseAllDrawingsOnFrame(movieIndex, frame,
                                   is360 ? DisplayStore::CameraOnly : DisplayStore::FlatOnly);
    if (!store->HasEntriesAt(movieIndex, frame)) // those of the other view have still to be saved
        changedFrames.erase({movieIndex, frame});
}

void SessionState::RemoveFrameMarker(MovieIndex movieIndex, int frame)
{
    CHECK_THAT(IsGuiThread());
    GetDisplayStore()->RemoveFrameMarker(movieIndex, frame);
}

bool SessionState::DeleteDisplayEntry(const std::string& objectId)
{
    CHECK_THAT(IsGuiThread());
    const LockedStore store = GetDisplayStore();
    const IDisplayEntry* const entry = store->FindEntry(objectId);
    if (!entry)
        return false;
    const FrameIdentifier place = entry->place;
    store->DeleteEntry(objectId);
    if (store->HasEntriesAt(place.movieIndex, place.frame)) // its saved picture still shows what has gone
        changedFrames.insert(place);
    return true;
}

void SessionState::RemoveMovieAnnotations(MovieIndex movieIndex)
{
    CHECK_THAT(IsGuiThread());
    GetDisplayStore()->RemoveMovieContent(movieIndex);
    std::erase_if(changedFrames,
                  [&](const FrameIdentifier& place) { return place.movieIndex == movieIndex; });
}

void SessionState::MoveDisplayEntryToTop(const std::string& objectId)
{
    CHECK_THAT(IsGuiThread());
    GetDisplayStore()->MoveToTop(objectId);
}

const IDisplayEntry* SessionState::FindDisplayEntry(const std::string& objectId)
{
    return GetDisplayStore()->FindEntry(objectId);
}

std::vector<int> SessionState::GetDrawingFramesOfMovie(MovieIndex movieIndex)
{
    return GetDisplayStore()->GetDrawingFrames(movieIndex);
}

// -- The shown sequence

std::vector<int> SessionState::GetSequenceFrames(std::vector<int> (DisplayStore::*getFrames)(MovieIndex)
                                                     const)
{
    const SequenceParts shown = sequence.Copy();
    const LockedStore store = GetDisplayStore();
    std::set<int> found;
    int start = 0;
    for (const SequenceParts::Part& part : shown.parts) {
        for (const int frame : ((*store).*getFrames)(part.movieIndex))
            if (frame >= part.inHandle && frame < part.inHandle + part.frameCount)
                found.insert(start + frame - part.inHandle);
        start += part.frameCount;
    }
    return {found.begin(), found.end()};
}

std::vector<int> SessionState::GetSequenceAnnotatedFrames()
{
    return GetSequenceFrames(&DisplayStore::GetAnnotatedFrames);
}

std::vector<int> SessionState::GetSequenceDrawingFrames()
{
    return GetSequenceFrames(&DisplayStore::GetDrawingFrames);
}

int SessionState::NextSequenceAnnotatedFrame(int current)
{
    const std::vector<int> frames = GetSequenceAnnotatedFrames();
    if (frames.empty())
        return -1;
    const auto next = std::upper_bound(frames.begin(), frames.end(), current);
    return next == frames.end() ? frames.front() : *next;
}

int SessionState::PreviousSequenceAnnotatedFrame(int current)
{
    const std::vector<int> frames = GetSequenceAnnotatedFrames();
    if (frames.empty())
        return -1;
    const auto next = std::lower_bound(frames.begin(), frames.end(), current);
    return next == frames.begin() ? frames.back() : next[-1];
}

// -- Undo

void SessionState::PushUndoRecord(const IDisplayEntry& entry)
{
    undoStacks.PushUndoRecord(entry);
}

std::string SessionState::Undo(FrameIdentifier place)
{
    CHECK_THAT(IsGuiThread());
    const LockedStore store = GetDisplayStore();
    const std::string objectId = undoStacks.Undo(place, *store);
    if (objectId.empty())
        return {};
    if (store->HasEntriesAt(place.movieIndex, place.frame))
        changedFrames.insert(place);
    return objectId;
}

SessionState::Redone SessionState::Redo(FrameIdentifier place)
{
    CHECK_THAT(IsGuiThread());
    const LockedStore store = GetDisplayStore();
    const IDisplayEntry* const entry = undoStacks.Redo(place, *store);
    if (!entry)
        return {};
    changedFrames.insert(place);
    const bool isText = EntryAs<TextDisplayEntry>(entry);
    return {entry, isText ? store->Find<ArrowDisplayEntry>(entry->linkId) : nullptr};
}

// -- Strokes in progress

void SessionState::BeginStroke(const std::string& userId, const LineDisplayEntry& stroke)
{
    const bool isEraser = EntryAs<EraseDisplayEntry>(&stroke);
    (isEraser ? erasersInProgress : linesInProgress)[userId] = {stroke.place, stroke.objectId};
}

bool SessionState::IsInProgress(const std::string& userId, const LineDisplayEntry& stroke) const
{
    const auto& strokes = EntryAs<EraseDisplayEntry>(&stroke) ? erasersInProgress : linesInProgress;
    const auto found = strokes.find(userId);
    return found != strokes.end() && found->second.objectId == stroke.objectId;
}

void SessionState::ForgetDisplayEntry(const IDisplayEntry& entry)
{
    for (auto* const strokes : {&linesInProgress, &erasersInProgress})
        std::erase_if(*strokes, [&](const auto& stroke) { return stroke.second.objectId == entry.objectId; });
}

// -- Own drawings on their way through the room

void SessionState::EraseDrawingsBeforeOwn(FrameIdentifier place)
{
    const bool is360 = drawingsUnderWay.roomIs360.value_or(view->is360);
    const LockedStore store = GetDisplayStore();
    const std::vector<const IDisplayEntry*> entries = store->GetFrameEntries(place.movieIndex, place.frame);
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
        const std::string id = (*entry)->objectId;
        if ((*entry)->camera.IsFlat() != is360 && !drawingsUnderWay.IsBeingAdded(id) &&
            id != drawingsUnderWay.inHand)
            DeleteDisplayEntry(id);
    }
    if (!store->HasEntriesAt(place.movieIndex, place.frame))
        changedFrames.erase(place);
}

void SessionState::RaiseDrawingsUnderWay(FrameIdentifier place)
{
    const LockedStore store = GetDisplayStore();
    for (const DrawingsUnderWay::Line& line : drawingsUnderWay.GetLines())
        for (const std::string& id : {line.objectId, line.noteId})
            if (const IDisplayEntry* const entry = store->FindEntry(id); entry && entry->place == place)
                store->MoveToTop(id);
}

// -- Changed frames

void SessionState::MarkFrameChanged(MovieIndex movieIndex, int frame)
{
    CHECK_THAT(IsGuiThread());
    changedFrames.insert({movieIndex, frame});
}

void SessionState::MarkMovieFramesChanged(MovieIndex movieIndex)
{
    for (const int frame : GetDisplayStore()->GetMarkedFrames(movieIndex))
        MarkFrameChanged(movieIndex, frame);
}

void SessionState::RebuildChangedFrames()
{
    changedFrames = GetDisplayStore()->GetAnnotatedPlaces();
}

std::vector<int> SessionState::GetChangedFrames(MovieIndex movieIndex) const
{
    std::vector<int> frames;
    for (auto place = changedFrames.lower_bound({movieIndex, std::numeric_limits<int>::min()});
         place != changedFrames.end() && place->movieIndex == movieIndex; ++place)
        frames.push_back(place->frame);
    return frames;
}

bool SessionState::HasChangedFrames(MovieIndex movieIndex) const
{
    const auto place = changedFrames.lower_bound({movieIndex, std::numeric_limits<int>::min()});
    return place != changedFrames.end() && place->movieIndex == movieIndex;
}
