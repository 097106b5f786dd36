#include "common/operations/SessionChanges.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/media/MediaFiles.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/ShownFrames.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"

#include <algorithm>

/// The current item, the part that the current sequence plays, or the item beside it.
static bool IsShown(SessionController& controller, MovieIndex movie)
{
    const SessionState& state = *controller.GetState();
    return movie == state.currentMovieIndex || movie == controller.GetMedia().GetMovieUnderFrame() ||
           movie == state.playList.GetLinkedEntry(state.currentMovieIndex)->movieIndex;
}

bool IsOpen(SessionController& controller, MovieIndex movie)
{
    return std::ranges::count(controller.GetMedia().GetOpenMovies(), movie) > 0;
}

// -- One item -----------------------------------------------------------------------------------------------

bool ChangeColourSettings(SessionController& controller, MovieIndex movie, const ColourSettings& settings)
{
    const auto change = [&](MovieListEntry& item) { item.colourSettings = settings; };
    if (!controller.GetState()->playList.ChangeEntry(movie, change))
        return false;
    controller.GetState()->MarkMovieFramesChanged(movie);
    if (IsOpen(controller, movie)) // it has to be opened again for another colour range
        controller.GetView().OnSessionChange(SessionChange::Colours);
    return true;
}

bool ChangeMask(SessionController& controller, MovieIndex movie, const MovieMask& mask)
{
    const auto change = [&](MovieListEntry& item) { item.movieMask = mask; };
    if (!controller.GetState()->playList.ChangeEntry(movie, change))
        return false;
    controller.GetState()->MarkMovieFramesChanged(movie);
    if (IsShown(controller, movie))
        controller.GetView().OnSessionChange(SessionChange::Mask);
    return true;
}

bool ChangeAspect(SessionController& controller, MovieIndex movie, const AspectRatioModifiers& modifiers)
{
    const auto change = [&](MovieListEntry& item) { item.aspectRatioModifiers = modifiers; };
    if (!controller.GetState()->playList.ChangeEntry(movie, change))
        return false;
    controller.GetState()->MarkMovieFramesChanged(movie);
    if (IsShown(controller, movie))
        controller.GetView().OnSessionChange(SessionChange::Aspect);
    return true;
}

bool ChangeZoom(SessionController& controller, MovieIndex movie, const ZoomState& zoom)
{
    const auto change = [&](MovieListEntry& item) { item.zoomState = zoom; };
    if (!controller.GetState()->playList.ChangeEntry(movie, change, EntryChange::Look))
        return false;
    if (IsShown(controller, movie))
        controller.GetView().OnSessionChange(SessionChange::Picture);
    return true;
}

bool ChangeMirroring(SessionController& controller, MovieIndex movie, bool flip, bool flop)
{
    const auto change = [&](MovieListEntry& item) {
        item.enableFlip = flip;
        item.enableFlop = flop;
    };
    if (!controller.GetState()->playList.ChangeEntry(movie, change))
        return false;
    controller.GetState()->MarkMovieFramesChanged(movie);
    controller.GetView().OnSessionChange(SessionChange::View);
    return true;
}

bool Change360Camera(SessionController& controller, MovieIndex movie, float horizontal, float vertical)
{
    const auto change = [&](MovieListEntry& item) {
        item.cameraPitch = horizontal;
        item.cameraYaw = vertical;
    };
    if (!controller.GetState()->playList.ChangeEntry(movie, change, EntryChange::Look))
        return false;
    SessionState& state = *controller.GetState();
    if (movie == state.currentMovieIndex) {
        state.cameraPitch = horizontal;
        state.cameraYaw = vertical;
    }
    controller.GetView().OnSessionChange(SessionChange::View);
    return true;
}

bool ChangePlaybackRate(SessionController& controller, MovieIndex movie, float rate)
{
    const auto change = [&](MovieListEntry& item) { item.playbackRate = rate; };
    if (!controller.GetState()->playList.ChangeEntry(movie, change, EntryChange::Look))
        return false;
    const SessionState& state = *controller.GetState();
    if (state.playback.rate != 0 && movie == state.currentMovieIndex)
        controller.GetOperations().ApplyPlayState(rate, controller.GetOperations().HoldFrame(rate));
    controller.GetView().OnSessionChange(SessionChange::Item);
    return true;
}

void ChangePlayRange(SessionController& controller, MovieIndex movie, int in, int out, bool playOnly)
{
    if (movie == controller.GetState()->currentMovieIndex)
        controller.GetOperations().NotePlaying(); // by the new range, the laps until now would end elsewhere
    controller.GetState()->SetMoviePlayRange(movie, in, out, playOnly);
    controller.GetStatusText().RefreshStatusText();
    controller.GetView().OnSessionChange(SessionChange::PlayRange);
}

void ChangeHandles(SessionController& controller, MovieIndex movie, int in, int out)
{
    if (controller.GetState()->SetMovieHandles(movie, in, out)) // every new item tells that it has none
        controller.GetView().OnSessionChange(SessionChange::Handles);
}

bool LengthenSequence(SessionController& controller, MovieIndex movie, int frameCount)
{
    constexpr int mostFrames = 100'000; // anybody can announce any number
    bool isLonger = false;
    const auto lengthen = [&](MovieListEntry& item) {
        isLonger = item.mediaKind == MediaKind_ImageSequence && frameCount > item.totalFrames &&
                   frameCount <= mostFrames;
        if (!isLonger)
            return;
        if (item.remoteInfo.totalFrames != frameCount) // that was without the new ones
            item.remoteInfo.fileSize = 0;
        item.fileSize = item.remoteInfo.fileSize;
        item.totalFrames = item.probedFrameCount = item.remoteInfo.totalFrames = frameCount;
    };
    controller.GetState()->playList.ChangeEntry(movie, lengthen, EntryChange::Look);
    if (!isLonger)
        return false;
    ReadShownFilesAgain(controller, movie);
    controller.GetView().OnSessionChange(SessionChange::Item);
    return true;
}

void ReadShownFilesAgain(SessionController& controller, MovieIndex movie)
{
    if (IsOpen(controller, movie) && controller.GetView().IsMediaOpen())
        controller.GetOperations().ReloadCurrentMovie();
}

bool ChangeLink(SessionController& controller, MovieIndex movie, const std::string& linkedHash)
{
    const auto change = [&](MovieListEntry& item) { item.linkedHash = linkedHash; };
    if (!controller.GetState()->playList.ChangeEntry(movie, change))
        return false;
    ActivateLeftFrameIfAlone(*controller.GetState());
    if (movie == controller.GetState()->currentMovieIndex)
        controller.GetOperations().ReloadCurrentMovie();
    controller.GetStatusText().RefreshStatusText(); // somebody may lack the item that is shown beside it
    controller.GetView().OnSessionChange(SessionChange::Item);
    return true;
}

bool ChangeSequenceName(SessionController& controller, MovieIndex movie, const std::string& name)
{
    // A film that took such a name would lose its file for everybody.
    if (!controller.GetMedia().IsMovieRefFile(movie) || !name.ends_with(".ref"))
        return false;
    const std::string former = controller.GetState()->playList.GetLockedEntry(movie)->fileName;
    if (former == name) // this user's own line has come back
        return false;
    const std::string path = JoinPath(GetTempDirectory(), name);
    const bool hasNewMembers = GetSequenceMembers(former) != GetSequenceMembers(name);
    bool isMissing = false;
    const auto change = [&](MovieListEntry& item) {
        isMissing = item.fullPathFileName.empty();
        item.formerNames.insert(std::exchange(item.fileName, name));
        item.fullPathFileName = path;
        if (hasNewMembers) { // the play range counted the frames of the old ones
            item.inFrame = item.outFrame = -1;
            item.thumbnailPath.clear();
        }
    };
    if (!controller.GetState()->playList.ChangeEntry(movie, change))
        return false;
    if (movie == controller.GetState()->currentMovieIndex) {
        if (isMissing)
            OpenAwaitedMovie(controller);
        else if (hasNewMembers)
            controller.GetOperations().ReloadCurrentMovie();
    }
    if (hasNewMembers)
        controller.GetView().OnSessionChange(SessionChange::PlayRange);
    controller.GetView().OnSessionChange(SessionChange::Item);
    return true;
}

// -- All items ----------------------------------------------------------------------------------------------

void ChangeCompareMode(SessionController& controller, CompareMode mode, float opacity)
{
    CHECK_THAT(IsGuiThread());
    SessionState& state = *controller.GetState();
    state.view->compareMode = mode;
    state.view->compareOpacity = opacity;
    controller.GetView().OnSessionChange(SessionChange::Aspect);
}

void ChangeGhosting(SessionController& controller, bool on, int before, int after, ChangedBy by)
{
    CHECK_THAT(IsGuiThread());
    controller.GetState()->view->ghosting = on;
    Preferences::GetInstance().SetGhostFrames(before, after, by == ChangedBy::ThisUser);
    controller.GetView().OnSessionChange(SessionChange::View);
}

void ChangeStereoSettings(SessionController& controller, const StereoDisplaySettings& settings)
{
    CHECK_THAT(IsGuiThread());
    controller.GetState()->view->stereo = settings;
    controller.GetView().OnSessionChange(SessionChange::Stereo);
}

void Change360Settings(SessionController& controller, bool on, int fieldOfView)
{
    CHECK_THAT(IsGuiThread());
    SessionState& state = *controller.GetState();
    const bool isSwitched = state.view->is360 != on;
    if (!state.drawingsUnderWay.roomIs360) // until a line says otherwise
        state.drawingsUnderWay.roomIs360 = state.view->is360;
    state.view->is360 = on;
    state.view->fieldOfView360 = fieldOfView;
    if (on)
        state.view->stereoEnabled = false; // never both
    if (isSwitched && state.playList.HasLinkedMovie(state.currentMovieIndex))
        controller.GetOperations().ReloadCurrentMovie(); // a compared item is only shown on flat ground
    else if (isSwitched && state.playList.IsMovieIndexValid(state.currentMovieIndex))
        controller.GetOperations().DeleteMovieTextures();
    controller.GetView().OnSessionChange(SessionChange::Stereo);
    controller.GetView().OnSessionChange(SessionChange::View);
}

void ResetFramePositions(SessionController& controller)
{
    controller.GetOperations().ApplyPlayState(0, 0);
    controller.GetState()->playList.ResetAllFramePositions();
}

void OpenAwaitedMovie(SessionController& controller)
{
    const SessionState& state = *controller.GetState();
    ISessionView& view = controller.GetView();
    if (view.IsMediaOpen() || state.IsReplayed() ||
        !state.playList.IsMovieIndexValid(state.currentMovieIndex))
        return;
    controller.GetOperations().OpenCurrentMovie(controller.GetSharedFrame());
    controller.GetOperations().GoOnPlaying();
    view.OnSessionChange(SessionChange::Everything);
}

void ShowArrivedFile(SessionController& controller, MovieIndex movie, bool isReplaced)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    const MovieIndex current = controller.GetState()->currentMovieIndex;
    const std::string path = playList.GetLockedEntry(movie)->fullPathFileName;
    const bool is360 = controller.GetState()->view->is360;    // no compared item is shown then
    if (!playList.IsMovieIndexValid(current) || path.empty()) // it could not be opened, and has lost it again
        return;
    bool isAwaited = movie == current;
    if (controller.GetMedia().IsCurrentMovieRefFile()) {
        const MovieListEntry sequence = playList.GetEntry(current);
        isAwaited = std::ranges::count(GetSequenceFilms(playList, sequence.fileName), movie) > 0;
        const FileAge age = playList.GetLockedEntry(movie)->copy.age;
        // The first of many films that come together has opened them all.
        if (std::ranges::any_of(sequence.members, [&](const SequenceMember& member) {
                return member.path == path && member.age == age;
            }))
            isReplaced = false;
    }
    const bool isCompared = movie == playList.GetLinkedEntry(current)->movieIndex && !is360;
    if (isAwaited && !(isReplaced && controller.GetView().IsMediaOpen()))
        OpenAwaitedMovie(controller);
    else if (isAwaited || (isCompared && (isReplaced || !controller.GetView().HasSecondaryMedia())))
        controller.GetOperations().ReloadCurrentMovie();
}

// -- Groups -------------------------------------------------------------------------------------------------

bool AddGroup(SessionController& controller, const std::string& name)
{
    if (!controller.GetState()->playList.AddGroup(name))
        return false;
    controller.GetView().OnSessionChange(SessionChange::Playlist);
    return true;
}

void RemoveGroup(SessionController& controller, const std::string& name)
{
    controller.GetState()->playList.RemoveGroup(name);
    controller.GetView().OnSessionChange(SessionChange::Playlist);
}

bool ChangeGroupMembers(SessionController& controller, const std::string& name,
                        const std::vector<MovieIndex>& movies)
{
    if (!controller.GetState()->playList.SetGroupMovies(name, movies))
        return false;
    controller.GetView().OnSessionChange(SessionChange::Playlist);
    return true;
}

// -- Drawings -----------------------------------------------------------------------------------------------

const IDisplayEntry& AddDrawing(SessionController& controller, FrameIdentifier place,
                                std::unique_ptr<IDisplayEntry> drawing)
{
    const auto [movie, frame] = place;
    const IDisplayEntry& added = controller.GetState()->AddDisplayEntry(movie, frame, std::move(drawing));
    controller.GetOperations().OnDisplayEntryAdded(movie, frame);
    controller.GetView().OnFrameChanged(movie, frame, true);
    return added;
}

/// Other threads paint the drawing meanwhile, so it changes under the lock. `change` returns whether the
/// frame has changed.
template <class Kind, class Change>
static bool ChangeDrawing(SessionController& controller, const std::string& id, Change change)
{
    SessionState& state = *controller.GetState();
    FrameIdentifier place;
    bool isChanged = false;
    {
        const LockedStore store = state.GetDisplayStore();
        Kind* const drawing = store->Edit<Kind>(id, EntryChange::Incidental);
        if (!drawing)
            return false;
        isChanged = change(*drawing);
        if (isChanged)
            store->changes.Add(EntryChange::Work);
        place = drawing->place;
    }
    if (isChanged)
        state.MarkFrameChanged(place.movieIndex, place.frame);
    controller.GetView().OnFrameChanged(place.movieIndex, place.frame, isChanged);
    return true;
}

bool ChangeTextBox(SessionController& controller, const std::string& id,
                   const std::function<void(TextDisplayEntry&)>& change)
{
    return ChangeDrawing<TextDisplayEntry>(controller, id, [&](TextDisplayEntry& note) {
        const std::string text = note.GetText();
        const QVBox2<float> box = note.box;
        change(note);
        return note.GetText() != text || note.box != box;
    });
}

bool ChangeArrow(SessionController& controller, const std::string& id,
                 const std::function<void(ArrowDisplayEntry&)>& change)
{
    return ChangeDrawing<ArrowDisplayEntry>(controller, id, [&](ArrowDisplayEntry& arrow) {
        change(arrow);
        return true;
    });
}

bool RaiseDrawing(SessionController& controller, const std::string& id, ChangedBy by)
{
    SessionState& state = *controller.GetState();
    const IDisplayEntry* const drawing = state.FindDisplayEntry(id);
    if (!drawing)
        return false;
    const FrameIdentifier place = drawing->place;
    state.MoveDisplayEntryToTop(id);
    if (by == ChangedBy::Room)
        state.RaiseDrawingsUnderWay(place);
    controller.GetView().OnFrameChanged(place.movieIndex, place.frame, false);
    return true;
}

bool DeleteDrawing(SessionController& controller, const std::string& id)
{
    const IDisplayEntry* const drawing = controller.GetState()->FindDisplayEntry(id);
    if (!drawing)
        return false;
    const FrameIdentifier place = drawing->place;
    controller.GetState()->DeleteDisplayEntry(id);
    controller.GetView().OnFrameChanged(place.movieIndex, place.frame, true);
    return true;
}

static void NoteOwnClearing(SessionState& state, FrameIdentifier place)
{
    DrawingsUnderWay::Clearing clearing{place, state.view->is360};
    const LockedStore store = state.GetDisplayStore();
    for (const IDisplayEntry* const entry : store->GetFrameEntries(place.movieIndex, place.frame))
        if (entry->camera.IsFlat() != clearing.is360)
            clearing.objectIds.push_back(entry->objectId);
    state.drawingsUnderWay.Sent(std::move(clearing));
}

void ClearFrames(SessionController& controller, MovieIndex movie, const std::vector<int>& frames,
                 ChangedBy by)
{
    SessionState& state = *controller.GetState();
    for (const int frame : frames) {
        if (by == ChangedBy::Room) {
            state.EraseDrawingsBeforeOwn({movie, frame});
        } else {
            if (controller.GetSender().MaySend(state.roomAddress))
                NoteOwnClearing(state, {movie, frame});
            state.EraseAllDrawingsOnFrame(movie, frame);
        }
        controller.GetView().OnFrameChanged(movie, frame, false);
    }
    controller.GetView().OnSessionChange(SessionChange::Drawings);
}
