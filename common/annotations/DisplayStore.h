#pragma once

#include "common/annotations/ChangeCount.h"
#include "common/annotations/FrameMarker.h"
#include "common/annotations/IDisplayEntry.h"
#include "common/annotations/MovieIndex.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <vector>

class LineDisplayEntry;
struct StrokePoint;

/// All annotations of a session: the drawings of each frame in the order in which they are drawn, and the
/// notes on frames, items and the session.
///
/// A frame that has drawings has a note too, at first an empty one; the two leave together unless somebody
/// wrote into the note. The store has no lock of its own: SessionState::GetDisplayStore gives it locked, and
/// it is changed on the GUI thread only.
class DisplayStore
{
public:
    /// What a frame has: drawings, a note, or both in two items.
    struct ContentItem {
        enum Kind { Marker = 0, Drawings = 1 };
        MovieIndex movieIndex;
        int frame;
        Kind kind;

        bool operator==(const ContentItem&) const = default;
    };
    /// What EraseAllDrawingsOnFrame takes.
    enum Filter { Everything = 0, FlatOnly = 1, CameraOnly = 2 };

    DisplayStore() = default;
    DisplayStore(DisplayStore&&) noexcept = default;
    DisplayStore& operator=(DisplayStore&&) noexcept = default;

    // -- Drawings

    /// Adds it in front of the frame's other drawings; one that has its id already leaves first. A text box
    /// and an arrow of which one names the other are attached both ways, and the text box moves to the front.
    IDisplayEntry& AddEntry(MovieIndex movieIndex, int frame, std::unique_ptr<IDisplayEntry> entry);
    std::unique_ptr<IDisplayEntry> RemoveEntry(const std::string& objectId); ///< null when there is none
    bool DeleteEntry(const std::string& objectId);
    void EraseAllDrawingsOnFrame(MovieIndex movieIndex, int frame, Filter filter = Everything);
    void RemoveMovieContent(MovieIndex movieIndex); ///< its drawings and notes
    bool MoveToTop(const std::string& objectId);    ///< drawn last from now on

    void DetachArrows(const std::string& textBoxId); ///< all that name it, whether it is there or not

    const IDisplayEntry* FindEntry(const std::string& objectId) const;
    template <class Kind> const Kind* Find(const std::string& objectId) const
    {
        return EntryAs<Kind>(FindEntry(objectId));
    }
    /// Like Find, for changing the drawing. Strokes grow through AddLinePoint.
    template <class Kind> Kind* Edit(const std::string& objectId, EntryChange change = EntryChange::Work)
    {
        static_assert(!std::is_base_of_v<LineDisplayEntry, Kind>);
        Kind* const entry = const_cast<Kind*>(Find<Kind>(objectId));
        if (entry)
            changes.Add(change);
        return entry;
    }
    /// LineDisplayEntry::AddPoint for a stroke of the store; false also when there is none with that id.
    bool AddLinePoint(const std::string& objectId, const StrokePoint& point, bool filter);
    /// First drawn first.
    std::vector<const IDisplayEntry*> GetFrameEntries(MovieIndex movieIndex, int frame) const;
    /// The points of all strokes, the eraser's too.
    int GetLinePointCount() const { return linePointCount; }

    // -- Notes. Where there is none, an empty one is given. Appending puts "\n\n---\n" between old and new.

    void SetFrameMarker(MovieIndex movieIndex, int frame, const FrameMarker& marker,
                        EntryChange change = EntryChange::Work);
    void AppendFrameNote(MovieIndex movieIndex, int frame, const FrameMarker& marker);
    void RemoveFrameMarker(MovieIndex movieIndex, int frame);
    FrameMarker GetFrameMarker(MovieIndex movieIndex, int frame) const;
    std::string GetFrameMarkerText(MovieIndex movieIndex, int frame) const;
    bool HasFrameMarker(MovieIndex movieIndex, int frame) const;

    void SetMovieMarker(MovieIndex movieIndex, const FrameMarker& marker);
    void AppendMovieNote(MovieIndex movieIndex, const FrameMarker& marker);
    FrameMarker GetMovieMarker(MovieIndex movieIndex) const;
    std::string GetMovieMarkerText(MovieIndex movieIndex) const;

    void SetSessionMarker(const FrameMarker& marker);
    void AppendSessionNote(const FrameMarker& marker);
    const FrameMarker& GetSessionMarker() const { return sessionMarker; }

    // -- Frames that have something, all ascending

    std::set<FrameIdentifier> GetAnnotatedPlaces() const; ///< of all items
    std::vector<MovieIndex> GetAnnotatedMovies() const;   ///< with drawings or notes on frames
    std::vector<ContentItem>
    GetFramesWithContent(MovieIndex movieIndex) const; ///< of a frame, what came first
    /// Names a frame twice when it has drawings and a note.
    std::vector<int> GetAnnotatedFrames(MovieIndex movieIndex) const;
    std::vector<int> GetDrawingFrames(MovieIndex movieIndex) const;
    std::vector<int> GetMarkedFrames(MovieIndex movieIndex) const; ///< with a note
    /// The note itself, or for drawings one of the category "Drawing" in the name of the first one's author.
    FrameMarker GetMarkerForContent(const ContentItem& item) const;

    /// The next one after the current frame, from the last on to the first; -1 when there is none.
    int NextAnnotatedFrame(MovieIndex movieIndex, int current) const;
    int PreviousAnnotatedFrame(MovieIndex movieIndex, int current) const;
    int NextAnnotatedFrameOfPair(MovieIndex movieA, MovieIndex movieB, int current) const;
    int PreviousAnnotatedFrameOfPair(MovieIndex movieA, MovieIndex movieB, int current) const;

    // -- Questions

    bool HasEntriesAt(MovieIndex movieIndex, int frame) const;
    bool MovieHasEntries(MovieIndex movieIndex) const;
    bool HasContentForMovie(MovieIndex movieIndex) const; ///< the item's own note counts too

    /// Drawings made in the 360-degree view, and in the flat one. The frame -1 stands for all of the item's.
    bool HasCameraEntries(MovieIndex movieIndex, int frame) const;
    bool HasFlatEntries(MovieIndex movieIndex, int frame) const;
    /// Flat drawings, or a note on a frame without 360-degree drawings.
    bool HasFlatContentAt(MovieIndex movieIndex, int frame) const;
    bool MovieHasCameraEntries(MovieIndex movieIndex) const;

    struct CameraView {
        DrawingCamera camera;
        int count; ///< drawings made in it
    };
    /// In order of appearance.
    std::vector<CameraView> GetFrameCameras(MovieIndex movieIndex, int frame) const;

    // -- The whole

    /// Becomes a deep copy; `changes` and `onRemoved` stay.
    void CopyFrom(const DisplayStore& other);

    ChangeCount changes;
    /// Hears of every drawing that leaves, just before it does. Not called by CopyFrom and the destructor.
    std::function<void(const IDisplayEntry&)> onRemoved;

private:
    using Entries = std::vector<std::unique_ptr<IDisplayEntry>>;
    struct FrameContent {
        Entries entries;
        std::optional<FrameMarker> marker;
        bool isNoteFirst = false; ///< it was there before the drawings
    };
    using Frames = std::map<FrameIdentifier, FrameContent>;
    struct FrameRange {
        Frames::const_iterator first, last;
        auto begin() const { return first; }
        auto end() const { return last; }
    };

    FrameRange FramesOf(MovieIndex movieIndex) const;
    const FrameContent* FindFrame(MovieIndex movieIndex, int frame) const;
    template <class Test> bool AnyEntry(MovieIndex movieIndex, int frame, Test test) const;
    IDisplayEntry* Lookup(const std::string& objectId) const;
    IDisplayEntry& Insert(FrameIdentifier place, std::unique_ptr<IDisplayEntry> entry);
    void Leave(Entries& leaving);
    void EraseIfEmpty(Frames::iterator frame);
    void Attach(IDisplayEntry& entry);
    std::string FindArrowOf(const IDisplayEntry& textBox) const;

    Frames frames;                                                    ///< without empty ones
    std::unordered_map<std::string_view, IDisplayEntry*> entriesById; ///< the entries own the keys
    std::map<MovieIndex, FrameMarker> movieMarkers;
    FrameMarker sessionMarker;
    int linePointCount = 0;
};
