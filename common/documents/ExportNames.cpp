/*
 * Chooses folders and file names for what is exported from a session and remembers which picture
 * was saved under which path. GetExportFolder makes the folder on demand and stores it in the
 * session state; the functions for pictures and PDFs build on it. MakeSavedFrameFileName records
 * each path it gives out, and FindSavedFrameFile searches those records, since names alone can be
 * ambiguous. The records live in memory, so pictures from an earlier run of the program are not
 * found.
 */
#include "common/documents/ExportNames.h"

#include "common/annotations/DrawingCamera.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/session/ItemName.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <ctime>
#include <sys/stat.h>
#include <vector>

namespace
{

/// The first that does not exist of name + ending, name + gap + "(2)" + ending, and so on.
std::string FindFreePath(const std::string& folder, const std::string& name, const char* gap,
                         const std::string& ending)
{
    std::string path = JoinPath(folder, name + ending);
    // This only looks and reserves nothing: until the caller writes the file, a second call gives
    // the same path.
    for (int number = 2; FileExists(path); ++number)
        path = JoinPath(folder, name + gap + "(" + std::to_string(number) + ")" + ending);
    return path;
}

/// The same for a folder, which nobody else has then: a colleague may export to the same place at this
/// moment. Empty when it cannot be made.
std::string MakeNewFolder(const std::string& root, const std::string& name)
{
    MakeDirectories(root);
    std::string path = JoinPath(root, name);
    // mkdir tests and creates in one step, so of two programs that try the same name only one
    // succeeds and the other moves on to the next number. Any error but EEXIST would recur with
    // each number, so it ends the loop.
    for (int number = 2; mkdir(path.c_str(), 0777) != 0; ++number) {
        if (errno != EEXIST)
            return "";
        path = JoinPath(root, name + " (" + std::to_string(number) + ")");
    }
    return path;
}

struct FramePicture {
    std::string path;
    MovieIndex movie;
    int frame;
    DrawingCamera camera;
};

/// What each name was given out for, the newest last. A name alone does not tell: two items may have one
/// name, and so may two views.
std::vector<FramePicture> framePictures;

/// Without separators, and short enough that numbers and an ending still fit into a file's name.
std::string WithoutSeparators(std::string name)
{
    constexpr size_t longest = 200;
    std::erase(name, '\\');
    std::replace_if(
        name.begin(), name.end(), [](unsigned char c) { return c == '/' || c < ' '; }, '_');
    // The cut at 204 bytes may split a character, but a UTF-8 character has at most four bytes, so
    // the split one begins beyond byte 200. The loop then removes whole characters until 200 bytes
    // are left.
    std::u32string characters = ToCharacters(name.substr(0, longest + 4));
    while (FromCharacters(characters).size() > longest)
        characters.pop_back();
    return FromCharacters(characters);
}

int ToWholeDegrees(float radians)
{
    // The sign is lost and the fraction cut: 0.5 gives 28.645 and so 28, and so does -0.5. Such
    // views share a name and are told apart by the number in brackets and by framePictures. The
    // upper bound keeps the conversion to int defined, for NaN too, as fmin then returns the
    // bound.
    return static_cast<int>(std::fmin(std::abs(radians * 57.29), 1e9));
}

std::string MakeFrameName(const OrderedMovieList& playList, const MovieListEntry& entry, int frame,
                          const DrawingCamera& camera)
{
    const std::string shownName = entry.GetDisplayName() + GetFolderToTellApart(playList, entry);
    // The name is shortened before angles and frame number are added, so these are never cut off.
    std::string name = SanitizeFileName(WithoutSeparators(shownName)) + ".";
    if (!camera.IsFlat())
        name += FormatText("%d_%d_%d_", ToWholeDegrees(camera.pitch), ToWholeDegrees(camera.yaw), camera.fov);
    // Frames count from 0 and names from 1, so frame 11 becomes "00012". The sum is made in long
    // long, as the largest int would overflow.
    return name + FormatText("%05lld", frame + 1LL);
}

} // namespace

std::string GetExportFolder(SessionState& state, bool create)
{
    // A folder that was removed in the meantime fails this test, and a new one takes its place.
    // One that is still there stays in use, even when the date has changed since.
    if (!create || IsReadableDirectory(state.exportFolder))
        return state.exportFolder;
    const std::time_t now = std::time(nullptr);
    std::tm date{};
    localtime_r(&now, &date);
    const std::string name =
        FormatText("%4d-%02d-%02d-", date.tm_year + 1900, date.tm_mon + 1, date.tm_mday) +
        SanitizeFileName(WithoutSeparators(StringToUpper(state.sessionKey)));
    const std::string above = Preferences::GetInstance()->SaveDrawingsFolder;
    // After a failure this is empty, so the next call with `create` tries again.
    state.exportFolder = MakeNewFolder(above, name);
    return state.exportFolder;
}

std::string MakeSavedFrameFileName(SessionState& state, const MovieListEntry& entry, int frame,
                                   const DrawingCamera& camera)
{
    const std::string ending = Preferences::GetInstance()->SaveFormat == FrameFormat_Png ? ".png" : ".jpg";
    const std::string path = FindFreePath(GetExportFolder(state, true),
                                          MakeFrameName(state.playList, entry, frame, camera), "", ending);
    // A path can be free again because its file was deleted. The old record has to go, or it would
    // claim the new picture for another frame or view.
    std::erase_if(framePictures, [&path](const FramePicture& picture) { return picture.path == path; });
    framePictures.push_back({path, entry.movieIndex, frame, camera});
    return path;
}

std::string FindSavedFrameFile(SessionState& state, const MovieListEntry& entry, int frame,
                               const DrawingCamera& camera)
{
    // Searched from the newest back. The disk is asked last, only for records that match in
    // everything else, and when a file is gone the search goes on to an older one.
    const auto newest =
        std::find_if(framePictures.rbegin(), framePictures.rend(), [&](const FramePicture& picture) {
            return picture.movie == entry.movieIndex && picture.frame == frame &&
                   picture.camera.IsSameView(camera) &&
                   picture.path == JoinPath(state.exportFolder, GetFileNameFromPath(picture.path)) &&
                   WaitForDisk([&] { return FileExists(picture.path); }, "Saving frames...");
        });
    return newest == framePictures.rend() ? "" : newest->path;
}

std::string GetMovieExportName(const SessionState& state, const MovieListEntry& entry)
{
    return entry.GetNameWithoutMediaExtension() + GetFolderToTellApart(state.playList, entry);
}

std::string MakeMovieExportFileName(const std::string& folder, const std::string& name)
{
    // Works on its arguments alone and does not touch the session state, unlike the functions that
    // call GetExportFolder.
    return FindFreePath(folder, WithoutSeparators(name), " ", ".mov");
}

std::string MakeNotesPdfPath(SessionState& state)
{
    return FindFreePath(GetExportFolder(state, true), "Notes", " ", ".pdf");
}

std::string GetScriptPdfPath(SessionState& state)
{
    // No free name is looked for, so a later run gets the path of the existing file.
    return JoinPath(GetExportFolder(state, true), "Notes for scripts.pdf");
}
