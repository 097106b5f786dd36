/*
 * Renders what the movie window shows into PNG files in the temporary folder and records their
 * paths in frame markers or in the playlist entry. Notes and playlist items share
 * ReplaceThumbnail, which exchanges the file and its place in the picture cache. The session data
 * is touched only after that exchange has succeeded, so a failed attempt leaves the recorded path
 * as it was.
 */
#include "widgets/session/Thumbnails.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/ShownFrames.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/controls/PictureCache.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/movie/WindowThumbnail.h"
#include "widgets/session/SessionFrame.h"

#include <cstdio>
#include <optional>

namespace
{

/// `movie` is the item that is seen on the picture, which is enciphered as that one's file. The old picture
/// stays when there is no new one. The cache deletes a file that it forgets, so the new picture waits under
/// another name until then.
bool ReplaceThumbnail(SessionFrame& frame, int eye, MovieIndex movie, const std::string& oldPath,
                      const std::string& newPath)
{
    const SessionState& state = *frame.GetSessionState();
    std::optional<EncryptionKeys> keys;
    // Without keys the picture is written plain, so they are copied only for an item of an
    // encrypted kind.
    if (state.playList.GetLockedEntry(movie)->IsEncryptedKind())
        keys = state.encryptionKeys.Copy();
    const std::string waiting = newPath + ".new";
    if (newPath.empty() || !WriteThumbnailImage(frame.GetMovieWindow(), eye, waiting, keys))
        return false;
    // Both names are forgotten before the rename: the old one because its picture is replaced, the
    // new one because the cache may hold an earlier picture under it. Removing it after the rename
    // would delete the picture just written.
    frame.GetThumbnails().Remove(oldPath);
    frame.GetThumbnails().Remove(newPath);
    return std::rename(waiting.c_str(), newPath.c_str()) == 0;
}

bool WriteNoteThumbnail(SessionFrame& frame, int eye, MovieIndex movie, int number, WhichThumbnails which)
{
    SessionState& state = *frame.GetSessionState();
    if (!state.GetDisplayStore()->HasFrameMarker(movie, number))
        return false;
    FrameMarker marker = state.GetDisplayStore()->GetFrameMarker(movie, number);
    const std::string path = MakeNoteThumbnailPath(movie, number);
    // Missing keeps a picture that exists, All keeps none, and AllButOfFormerMedia keeps one only
    // if the item has former contents.
    const bool isKept =
        which == WhichThumbnails::Missing || (which == WhichThumbnails::AllButOfFormerMedia &&
                                              !state.playList.GetLockedEntry(movie)->formerContents.empty());
    if ((isKept && FileExists(marker.thumbnailPath)) ||
        !ReplaceThumbnail(frame, eye, movie, marker.thumbnailPath, path))
        return false;
    // With an unchanged path the marker needs no change, as only the contents of the file are new.
    if (marker.thumbnailPath != path) {
        marker.thumbnailPath = path;
        marker.flag = true;
        state.GetDisplayStore()->SetFrameMarker(movie, number, marker, EntryChange::Look);
    }
    return true;
}

} // namespace

std::string MakeNoteThumbnailPath(MovieIndex movie, int frame)
{
    return JoinPath(GetTempDirectory(), FormatText("notethumb_m%d_f%d.png", movie.ToNumber(), frame));
}

bool WriteNoteThumbnails(SessionFrame& frame, WhichThumbnails which)
{
    if (!frame.IsPaused() || Preferences::GetInstance()->UseClassicNotes)
        return false;
    bool written = false;
    int eye = 0;
    // The eye counts on even where a frame has no note, so that the second frame is still taken
    // from eye 1. The |= calls the function for each frame, whatever the earlier ones returned.
    for (const auto& [movie, number] : GetShownFrames(*frame.GetSessionController()))
        written |= WriteNoteThumbnail(frame, eye++, movie, number, which);
    return written;
}

void UpdateMovieThumbnail(SessionFrame& frame)
{
    if (!frame.HasCurrentMovie() || !frame.IsMediaOpen())
        return;
    SessionState& state = *frame.GetSessionState();
    const MovieIndex movie = state.currentMovieIndex;
    const std::string oldPath = state.playList.GetLockedEntry(movie)->thumbnailPath;
    // Named by the number alone: the item's name and hash come from other people.
    const std::string path = JoinPath(GetTempDirectory(), FormatText("moviethumb_m%d.png", movie.ToNumber()));
    // The item under the frame decides about encryption, while the current item receives the path;
    // the two may differ in a sequence.
    const MovieIndex seen = frame.GetSessionController()->GetMedia().GetMovieUnderFrame();
    if (!ReplaceThumbnail(frame, 0, seen, oldPath, path))
        return;
    state.playList.ChangeEntry(
        movie, [&path](MovieListEntry& entry) { entry.thumbnailPath = path; }, EntryChange::Incidental);
    frame.OnSessionChange(SessionChange::Playlist);
}
