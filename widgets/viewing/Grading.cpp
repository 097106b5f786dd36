#include "widgets/viewing/Grading.h"

#include "common/colour/OcioInterface.h"
#include "common/media/NewItem.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/SessionFrame.h"

#include <vector>

static OrderedMovieList& GetPlayList(const SessionFrame& frame)
{
    return frame.GetSessionState()->playList;
}

// -- The grading --------------------------------------------------------------------------------------------

static ColourSettings GetGradingOf(const SessionFrame& frame, MovieIndex movie)
{
    return GetPlayList(frame).GetLockedEntry(movie)->colourSettings;
}

/// For another range everybody opens the film again, which takes each of them a different time. Only a pause
/// keeps them on the same frame.
static void PauseIfRangeChanges(SessionFrame& frame, const std::function<void()>& change)
{
    const std::vector<ColourRange> before = frame.GetMovieWindow().GetColourRanges();
    change();
    if (frame.GetPlaybackSpeed() != 0 && frame.MayControl() &&
        frame.GetMovieWindow().GetColourRanges() != before)
        frame.GetSessionController()->GetOperations().Play(0);
}

void ChangeGradingOf(SessionFrame& frame, MovieIndex movie,
                     const std::function<void(ColourSettings&)>& change, DragStep drag)
{
    ColourSettings settings = GetGradingOf(frame, movie);
    change(settings);
    frame.GetSessionController()->GetOperations().SetColourSettings(movie, settings, drag);
}

ColourSettings GetGrading(const SessionFrame& frame)
{
    return GetGradingOf(frame, frame.GetDisplayedMovieIndex());
}

void ChangeGrading(SessionFrame& frame, const std::function<void(ColourSettings&)>& change)
{
    PauseIfRangeChanges(frame, [&] { ChangeGradingOf(frame, frame.GetDisplayedMovieIndex(), change); });
}

void ToggleGrading(SessionFrame& frame)
{
    ChangeGrading(frame, [](ColourSettings& grading) { grading.enabled = !grading.enabled; });
}

void ToggleChannelView(SessionFrame& frame, ColourChannels channels)
{
    ChangeGrading(frame, [channels](ColourSettings& grading) {
        grading.activeChannels = grading.activeChannels == channels ? Channels_All : channels;
    });
}

void CopyGrading(SessionFrame& frame)
{
    if (frame.HasCurrentMovie())
        frame.GetSessionController()->GetMedia().CopyColourSettings(GetGrading(frame));
}

void PasteGrading(SessionFrame& frame)
{
    PauseIfRangeChanges(frame, [&] { frame.GetSessionController()->GetMedia().PasteColourSettings(); });
}

void ShareGrading(SessionFrame& frame, bool on)
{
    const auto change = [on](ColourSettings& grading) { grading.applyColourGradingChangesToAllMovies = on; };
    if (on) {
        ChangeGrading(frame, change);
        return;
    }
    for (const MovieIndex movie : GetPlayList(frame).GetPlayList())
        ChangeGradingOf(frame, movie, change);
}

// -- OpenColorIO --------------------------------------------------------------------------------------------

void ShowOcioChange(SessionFrame& frame)
{
    frame.GetSessionState()->RebuildChangedFrames();
    frame.OnSessionChange(SessionChange::Colours);
}

void TellUnreadableConfig(const std::string& path, const std::string& reason, wxWindow* parent)
{
    QuorvaneMessageBox(path + " could not be read as an OpenColorIO configuration.\n\n" + reason,
                       "Colour Grading Error!", parent);
}

static void ChangeItems(SessionFrame& frame, const std::vector<MovieIndex>& movies,
                        const std::function<void(MovieListEntry&)>& change)
{
    for (const MovieIndex movie : movies)
        if (GetPlayList(frame).ChangeEntry(movie, change))
            frame.GetSessionState()->MarkMovieFramesChanged(movie);
    frame.OnSessionChange(SessionChange::Colours);
}

static std::vector<MovieIndex> GetItemsOfProfile(const SessionFrame& frame)
{
    const MovieIndex movie = frame.GetDisplayedMovieIndex();
    if (GetGradingOf(frame, movie).applyColourGradingLUTToAllMovies)
        return GetPlayList(frame).GetPlayList();
    return {movie};
}

void SetColourSpace(SessionFrame& frame, const std::string& name, bool alsoCompared)
{
    std::vector<MovieIndex> movies = GetItemsOfProfile(frame);
    if (alsoCompared) {
        const MovieIndex left = frame.GetCurrentMovieIndex();
        movies.insert(movies.end(), {left, GetPlayList(frame).GetLinkedEntry(left)->movieIndex});
    }
    ChangeItems(frame, movies, [&](MovieListEntry& item) { item.ocioColourSpace = name; });
}

void SetLook(SessionFrame& frame, const std::string& name)
{
    ChangeItems(frame, GetItemsOfProfile(frame), [&](MovieListEntry& item) { item.ocioLook = name; });
}

void ShareOcioProfile(SessionFrame& frame, bool on)
{
    if (on && !frame.HasCurrentMovie())
        return;
    MovieListEntry source = GetPlayList(frame).GetEntry(frame.GetDisplayedMovieIndex());
    source.colourSettings.applyColourGradingLUTToAllMovies = on;
    // What the user sees chosen. An EXR's own "linear" would mean nothing to the other items.
    source.ocioColourSpace = GetOcioConfiguration().GetColourSpaceOf(source);
    ChangeItems(frame, GetPlayList(frame).GetPlayList(), [&](MovieListEntry& item) {
        item.colourSettings.applyColourGradingLUTToAllMovies = on;
        TakeSharedProfile(item, source);
    });
}
