#include "common/annotations/DisplayStore.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/JoinNotes.h"
#include "common/annotations/LineDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"

#include <algorithm>
#include <limits>

namespace
{

int CountPoints(const IDisplayEntry& entry)
{
    const auto* const line = EntryAs<LineDisplayEntry>(&entry);
    return line ? static_cast<int>(line->GetPoints().size()) : 0;
}

FrameMarker AppendNote(const std::string& old, const FrameMarker& marker)
{
    return {marker.name, JoinNotes(old, marker.text), marker.category, marker.thumbnailPath, marker.flag};
}

bool MatchesFilter(const IDisplayEntry& entry, DisplayStore::Filter filter)
{
    return filter == DisplayStore::Everything || entry.camera.IsFlat() == (filter == DisplayStore::FlatOnly);
}

} // namespace

// -- Drawings

IDisplayEntry& DisplayStore::AddEntry(MovieIndex movieIndex, int frame, std::unique_ptr<IDisplayEntry> entry)
{
    // A text box that comes once more keeps its arrow, although the one before takes leave of it.
    const auto* const before = Find<TextDisplayEntry>(entry->objectId);
    const std::string arrowId = before ? before->linkId : "";
    DeleteEntry(entry->objectId);
    if (auto* const arrow = dynamic_cast<ArrowDisplayEntry*>(Lookup(arrowId)))
        arrow->linkId = entry->objectId;
    IDisplayEntry& added = Insert({movieIndex, frame}, std::move(entry));
    std::optional<FrameMarker>& marker = frames[added.place].marker;
    if (frames[added.place].entries.size() == 1)
        frames[added.place].isNoteFirst = marker.has_value();
    if (!marker)
        marker.emplace();
    Attach(added);
    changes.Add(EntryChange::Work);
    return added;
}

IDisplayEntry& DisplayStore::Insert(FrameIdentifier place, std::unique_ptr<IDisplayEntry> entry)
{
    IDisplayEntry& added = *entry;
    added.place = place;
    linePointCount += CountPoints(added);
    entriesById[added.objectId] = &added;
    frames[place].entries.push_back(std::move(entry));
    return added;
}

/// The frontmost arrow that names the text box; empty when there is none.
std::string DisplayStore::FindArrowOf(const IDisplayEntry& textBox) const
{
    std::string arrow;
    if (const FrameContent* const content = FindFrame(textBox.place.movieIndex, textBox.place.frame))
        for (const auto& other : content->entries)
            if (other->linkId == textBox.objectId && EntryAs<ArrowDisplayEntry>(other.get()))
                arrow = other->objectId;
    return arrow;
}

/// Ties the entry to its partner, whichever of the two names the other. Texts are drawn above their arrows.
void DisplayStore::Attach(IDisplayEntry& entry)
{
    if (dynamic_cast<TextDisplayEntry*>(&entry)) {
        for (const auto& other : frames[entry.place].entries)
            if (other->linkId == entry.objectId)
                entry.linkId = other->objectId;
        if (auto* const arrow = dynamic_cast<ArrowDisplayEntry*>(Lookup(entry.linkId)))
            arrow->linkId = entry.objectId;
    } else if (dynamic_cast<ArrowDisplayEntry*>(&entry)) {
        if (auto* const text = dynamic_cast<TextDisplayEntry*>(Lookup(entry.linkId))) {
            text->linkId = entry.objectId;
            MoveToTop(text->objectId);
        }
    }
}

/// What follows from the end of each of these entries, which their frame has already given away. The newest
/// goes first, as undo finds it.
void DisplayStore::Leave(Entries& leaving)
{
    for (auto entry = leaving.rbegin(); entry != leaving.rend(); ++entry) {
        if (onRemoved)
            onRemoved(**entry);
        linePointCount -= CountPoints(**entry);
        IDisplayEntry* const linked = Lookup((*entry)->linkId);
        if (linked && linked->linkId == (*entry)->objectId)
            linked->linkId = FindArrowOf(*linked); // two people may have given a text box an arrow at once
        entriesById.erase((*entry)->objectId);
    }
    if (!leaving.empty())
        changes.Add(EntryChange::Work);
}

void DisplayStore::EraseIfEmpty(Frames::iterator frame)
{
    const FrameContent& content = frame->second;
    if (content.entries.empty() && (!content.marker || content.marker->text.empty()))
        frames.erase(frame);
}

std::unique_ptr<IDisplayEntry> DisplayStore::RemoveEntry(const std::string& objectId)
{
    const IDisplayEntry* const entry = Lookup(objectId);
    if (!entry)
        return nullptr;
    const auto frame = frames.find(entry->place);
    Entries& entries = frame->second.entries;
    const auto found = std::find_if(entries.rbegin(), entries.rend(),
                                    [&](const auto& candidate) { return candidate.get() == entry; });
    Entries leaving;
    leaving.push_back(std::move(*found));
    entries.erase(std::next(found).base());
    Leave(leaving);
    EraseIfEmpty(frame);
    return std::move(leaving.front());
}

bool DisplayStore::DeleteEntry(const std::string& objectId)
{
    return RemoveEntry(objectId) != nullptr;
}

void DisplayStore::EraseAllDrawingsOnFrame(MovieIndex movieIndex, int frame, Filter filter)
{
    const auto found = frames.find({movieIndex, frame});
    if (found == frames.end() || found->second.entries.empty())
        return;
    Entries& entries = found->second.entries;
    const auto first = std::stable_partition(
        entries.begin(), entries.end(), [&](const auto& entry) { return !MatchesFilter(*entry, filter); });
    Entries leaving(std::make_move_iterator(first), std::make_move_iterator(entries.end()));
    entries.erase(first, entries.end());
    Leave(leaving);
    EraseIfEmpty(found);
}

void DisplayStore::RemoveMovieContent(MovieIndex movieIndex)
{
    const FrameRange range = FramesOf(movieIndex);
    const bool hasContent = range.first != range.last || movieMarkers.count(movieIndex);
    for (auto frame = range.first; frame != range.last; frame = frames.erase(frame)) {
        Entries leaving = std::move(frames[frame->first].entries);
        Leave(leaving);
    }
    movieMarkers.erase(movieIndex);
    if (hasContent)
        changes.Add(EntryChange::Work);
}

bool DisplayStore::MoveToTop(const std::string& objectId)
{
    const IDisplayEntry* const entry = Lookup(objectId);
    if (!entry)
        return false;
    Entries& entries = frames[entry->place].entries;
    const auto found = std::find_if(entries.begin(), entries.end(),
                                    [&](const auto& candidate) { return candidate.get() == entry; });
    if (std::next(found) != entries.end())
        changes.Add(EntryChange::Work);
    std::rotate(found, std::next(found), entries.end());
    return true;
}

void DisplayStore::DetachArrows(const std::string& textBoxId)
{
    for (const auto& [id, entry] : entriesById)
        if (entry->linkId == textBoxId && EntryAs<ArrowDisplayEntry>(entry))
            entry->linkId.clear();
    if (auto* const textBox = dynamic_cast<TextDisplayEntry*>(Lookup(textBoxId)))
        textBox->linkId.clear();
}

IDisplayEntry* DisplayStore::Lookup(const std::string& objectId) const
{
    const auto found = entriesById.find(objectId);
    return found == entriesById.end() ? nullptr : found->second;
}

const IDisplayEntry* DisplayStore::FindEntry(const std::string& objectId) const
{
    return Lookup(objectId);
}

bool DisplayStore::AddLinePoint(const std::string& objectId, const StrokePoint& point, bool filter)
{
    auto* const line = dynamic_cast<LineDisplayEntry*>(Lookup(objectId));
    if (!line || !line->AddPoint(point, filter))
        return false;
    ++linePointCount;
    changes.Add(EntryChange::Work);
    return true;
}

std::vector<const IDisplayEntry*> DisplayStore::GetFrameEntries(MovieIndex movieIndex, int frame) const
{
    std::vector<const IDisplayEntry*> entries;
    if (const FrameContent* const content = FindFrame(movieIndex, frame))
        for (const auto& entry : content->entries)
            entries.push_back(entry.get());
    return entries;
}

// -- Notes

void DisplayStore::SetFrameMarker(MovieIndex movieIndex, int frame, const FrameMarker& marker,
                                  EntryChange change)
{
    FrameContent& content = frames[{movieIndex, frame}];
    content.isNoteFirst = content.isNoteFirst && content.marker;
    content.marker = marker;
    changes.Add(change);
}

void DisplayStore::AppendFrameNote(MovieIndex movieIndex, int frame, const FrameMarker& marker)
{
    SetFrameMarker(movieIndex, frame, AppendNote(GetFrameMarkerText(movieIndex, frame), marker));
}

void DisplayStore::RemoveFrameMarker(MovieIndex movieIndex, int frame)
{
    const auto found = frames.find({movieIndex, frame});
    if (found == frames.end() || !found->second.marker)
        return;
    found->second.marker.reset();
    EraseIfEmpty(found);
    changes.Add(EntryChange::Work);
}

FrameMarker DisplayStore::GetFrameMarker(MovieIndex movieIndex, int frame) const
{
    const FrameContent* const content = FindFrame(movieIndex, frame);
    return content && content->marker ? *content->marker : FrameMarker();
}

std::string DisplayStore::GetFrameMarkerText(MovieIndex movieIndex, int frame) const
{
    return GetFrameMarker(movieIndex, frame).text;
}

bool DisplayStore::HasFrameMarker(MovieIndex movieIndex, int frame) const
{
    const FrameContent* const content = FindFrame(movieIndex, frame);
    return content && content->marker;
}

void DisplayStore::SetMovieMarker(MovieIndex movieIndex, const FrameMarker& marker)
{
    movieMarkers[movieIndex] = marker;
    changes.Add(EntryChange::Work);
}

void DisplayStore::AppendMovieNote(MovieIndex movieIndex, const FrameMarker& marker)
{
    SetMovieMarker(movieIndex, AppendNote(GetMovieMarkerText(movieIndex), marker));
}

FrameMarker DisplayStore::GetMovieMarker(MovieIndex movieIndex) const
{
    const auto found = movieMarkers.find(movieIndex);
    return found == movieMarkers.end() ? FrameMarker() : found->second;
}

std::string DisplayStore::GetMovieMarkerText(MovieIndex movieIndex) const
{
    return GetMovieMarker(movieIndex).text;
}

void DisplayStore::SetSessionMarker(const FrameMarker& marker)
{
    sessionMarker = marker;
    changes.Add(EntryChange::Work);
}

void DisplayStore::AppendSessionNote(const FrameMarker& marker)
{
    sessionMarker.text = JoinNotes(sessionMarker.text, marker.text);
    changes.Add(EntryChange::Work);
}

// -- Frames that have something

DisplayStore::FrameRange DisplayStore::FramesOf(MovieIndex movieIndex) const
{
    return {frames.lower_bound({movieIndex, std::numeric_limits<int>::min()}),
            frames.upper_bound({movieIndex, std::numeric_limits<int>::max()})};
}

const DisplayStore::FrameContent* DisplayStore::FindFrame(MovieIndex movieIndex, int frame) const
{
    const auto found = frames.find({movieIndex, frame});
    return found == frames.end() ? nullptr : &found->second;
}

std::set<FrameIdentifier> DisplayStore::GetAnnotatedPlaces() const
{
    std::set<FrameIdentifier> places;
    for (const auto& [place, content] : frames)
        places.insert(places.end(), place);
    return places;
}

std::vector<MovieIndex> DisplayStore::GetAnnotatedMovies() const
{
    std::vector<MovieIndex> movies;
    for (auto frame = frames.begin(); frame != frames.end(); frame = FramesOf(movies.back()).last)
        movies.push_back(frame->first.movieIndex);
    return movies;
}

std::vector<DisplayStore::ContentItem> DisplayStore::GetFramesWithContent(MovieIndex movieIndex) const
{
    std::vector<ContentItem> items;
    for (const auto& [place, content] : FramesOf(movieIndex)) {
        if (!content.entries.empty())
            items.push_back({movieIndex, place.frame, ContentItem::Drawings});
        if (content.marker)
            items.insert(items.end() - (content.isNoteFirst && !content.entries.empty()),
                         {movieIndex, place.frame, ContentItem::Marker});
    }
    return items;
}

std::vector<int> DisplayStore::GetAnnotatedFrames(MovieIndex movieIndex) const
{
    std::vector<int> found;
    for (const ContentItem& item : GetFramesWithContent(movieIndex))
        found.push_back(item.frame);
    return found;
}

std::vector<int> DisplayStore::GetDrawingFrames(MovieIndex movieIndex) const
{
    std::vector<int> found;
    for (const auto& [place, content] : FramesOf(movieIndex))
        if (!content.entries.empty())
            found.push_back(place.frame);
    return found;
}

std::vector<int> DisplayStore::GetMarkedFrames(MovieIndex movieIndex) const
{
    std::vector<int> found;
    for (const auto& [place, content] : FramesOf(movieIndex))
        if (content.marker)
            found.push_back(place.frame);
    return found;
}

FrameMarker DisplayStore::GetMarkerForContent(const ContentItem& item) const
{
    const FrameContent* const content = FindFrame(item.movieIndex, item.frame);
    if (content && item.kind == ContentItem::Marker && content->marker)
        return *content->marker;
    if (content && item.kind == ContentItem::Drawings && !content->entries.empty())
        return {content->entries.front()->userName, "", "Drawing"};
    return {};
}

int DisplayStore::NextAnnotatedFrame(MovieIndex movieIndex, int current) const
{
    const FrameRange range = FramesOf(movieIndex);
    if (range.first == range.last)
        return -1;
    const auto next = frames.upper_bound({movieIndex, current});
    return next == range.last ? range.first->first.frame : next->first.frame;
}

int DisplayStore::PreviousAnnotatedFrame(MovieIndex movieIndex, int current) const
{
    const FrameRange range = FramesOf(movieIndex);
    if (range.first == range.last)
        return -1;
    const auto next = frames.lower_bound({movieIndex, current});
    return std::prev(next == range.first ? range.last : next)->first.frame;
}

int DisplayStore::NextAnnotatedFrameOfPair(MovieIndex movieA, MovieIndex movieB, int current) const
{
    const int a = NextAnnotatedFrame(movieA, current), b = NextAnnotatedFrame(movieB, current);
    if (a == -1 || b == -1)
        return std::max(a, b);
    // One that lies behind the current frame has wrapped around.
    return (a > current) == (b > current) ? std::min(a, b) : std::max(a, b);
}

int DisplayStore::PreviousAnnotatedFrameOfPair(MovieIndex movieA, MovieIndex movieB, int current) const
{
    const int a = PreviousAnnotatedFrame(movieA, current), b = PreviousAnnotatedFrame(movieB, current);
    if (a == -1 || b == -1)
        return std::max(a, b);
    return (a < current) == (b < current) ? std::max(a, b) : std::min(a, b);
}

// -- Questions

template <class Test> bool DisplayStore::AnyEntry(MovieIndex movieIndex, int frame, Test test) const
{
    const auto matches = [&](const FrameContent& content) {
        return std::any_of(content.entries.begin(), content.entries.end(),
                           [&](const auto& entry) { return test(*entry); });
    };
    if (frame != -1) {
        const FrameContent* const content = FindFrame(movieIndex, frame);
        return content && matches(*content);
    }
    const FrameRange range = FramesOf(movieIndex);
    return std::any_of(range.begin(), range.end(), [&](const auto& item) { return matches(item.second); });
}

bool DisplayStore::HasEntriesAt(MovieIndex movieIndex, int frame) const
{
    const FrameContent* const content = FindFrame(movieIndex, frame);
    return content && !content->entries.empty();
}

bool DisplayStore::MovieHasEntries(MovieIndex movieIndex) const
{
    return AnyEntry(movieIndex, -1, [](const IDisplayEntry&) { return true; });
}

bool DisplayStore::HasContentForMovie(MovieIndex movieIndex) const
{
    const FrameRange range = FramesOf(movieIndex);
    return range.first != range.last || movieMarkers.count(movieIndex);
}

bool DisplayStore::HasCameraEntries(MovieIndex movieIndex, int frame) const
{
    return AnyEntry(movieIndex, frame, [](const IDisplayEntry& entry) { return !entry.camera.IsFlat(); });
}

bool DisplayStore::HasFlatEntries(MovieIndex movieIndex, int frame) const
{
    return AnyEntry(movieIndex, frame, [](const IDisplayEntry& entry) { return entry.camera.IsFlat(); });
}

bool DisplayStore::HasFlatContentAt(MovieIndex movieIndex, int frame) const
{
    return HasFlatEntries(movieIndex, frame) ||
           (HasFrameMarker(movieIndex, frame) && !HasCameraEntries(movieIndex, frame));
}

bool DisplayStore::MovieHasCameraEntries(MovieIndex movieIndex) const
{
    return HasCameraEntries(movieIndex, -1);
}

std::vector<DisplayStore::CameraView> DisplayStore::GetFrameCameras(MovieIndex movieIndex, int frame) const
{
    std::vector<CameraView> views;
    for (const IDisplayEntry* const entry : GetFrameEntries(movieIndex, frame)) {
        if (entry->camera.IsFlat())
            continue;
        const auto known = std::find_if(views.begin(), views.end(), [&](const CameraView& view) {
            return view.camera.IsSameView(entry->camera);
        });
        if (known == views.end())
            views.push_back({entry->camera, 1});
        else
            ++known->count;
    }
    return views;
}

// -- The whole

void DisplayStore::CopyFrom(const DisplayStore& other)
{
    frames.clear();
    entriesById.clear();
    linePointCount = 0;
    entriesById.reserve(other.entriesById.size());
    for (const auto& [place, content] : other.frames) {
        FrameContent& copy = frames.emplace_hint(frames.end(), place, FrameContent())->second;
        copy.marker = content.marker;
        copy.isNoteFirst = content.isNoteFirst;
        copy.entries.reserve(content.entries.size());
        for (const auto& entry : content.entries) {
            copy.entries.push_back(entry->Clone());
            entriesById[copy.entries.back()->objectId] = copy.entries.back().get();
        }
    }
    linePointCount = other.linePointCount;
    movieMarkers = other.movieMarkers;
    sessionMarker = other.sessionMarker;
}
