#include "common/documents/ExportNames.h"

#include "common/annotations/DrawingCamera.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <cmath>
#include <ctime>

namespace
{

/// The paths name + ending, name + gap + "(2)" + ending, and so on.
struct NumberedPaths {
    std::string newest; ///< the last one that exists; may be empty
    std::string next;   ///< the first one that does not
};

NumberedPaths FindPaths(const std::string& folder, const std::string& name, const char* gap,
                        const std::string& ending)
{
    NumberedPaths paths{"", JoinPath(folder, name + ending)};
    for (int number = 2; FileExists(paths.next); ++number) {
        paths.newest = paths.next;
        paths.next = JoinPath(folder, name + gap + "(" + std::to_string(number) + ")" + ending);
    }
    return paths;
}

/// Without separators, and short enough that numbers and an ending still fit into a file's name.
std::string WithoutSeparators(std::string name)
{
    constexpr size_t longest = 200;
    std::erase(name, '\\');
    std::replace_if(
        name.begin(), name.end(), [](unsigned char c) { return c == '/' || c < ' '; }, '_');
    std::u32string characters = ToCharacters(name.substr(0, longest + 4));
    while (FromCharacters(characters).size() > longest)
        characters.pop_back();
    return FromCharacters(characters);
}

int ToWholeDegrees(float radians)
{
    return static_cast<int>(std::fmin(std::abs(radians * 57.29), 1e9));
}

NumberedPaths FindFramePaths(const std::string& folder, const MovieListEntry& entry, int frame,
                             const DrawingCamera& camera)
{
    std::string name = SanitizeFileName(WithoutSeparators(entry.GetDisplayName())) + ".";
    if (!camera.IsFlat())
        name += FormatText("%d_%d_%d_", ToWholeDegrees(camera.pitch), ToWholeDegrees(camera.yaw), camera.fov);
    name += FormatText("%05lld", frame + 1LL);
    return FindPaths(folder, name, "", Preferences::GetInstance()->SaveFormat == 0 ? ".png" : ".jpg");
}

} // namespace

std::string GetExportFolder(SessionState& state, bool create)
{
    if (!create || IsReadableDirectory(state.exportFolder))
        return state.exportFolder;
    const std::time_t now = std::time(nullptr);
    std::tm date{};
    localtime_r(&now, &date);
    const std::string name =
        FormatText("%4d-%02d-%02d-", date.tm_year + 1900, date.tm_mon + 1, date.tm_mday) +
        SanitizeFileName(WithoutSeparators(StringToUpper(state.sessionKey)));
    const std::string root = Preferences::GetInstance()->SaveDrawingsFolder;
    const std::string folder = FindPaths(root, name, " ", "").next;
    state.exportFolder = !folder.empty() && MakeDirectories(folder) ? folder : "";
    return state.exportFolder;
}

std::string MakeSavedFrameFileName(SessionState& state, const MovieListEntry& entry, int frame,
                                   const DrawingCamera& camera)
{
    return FindFramePaths(GetExportFolder(state, true), entry, frame, camera).next;
}

std::string FindSavedFrameFile(SessionState& state, const MovieListEntry& entry, int frame,
                               const DrawingCamera& camera)
{
    return FindFramePaths(GetExportFolder(state, false), entry, frame, camera).newest;
}

std::string MakeMovieExportFileName(const std::string& folder, const MovieListEntry& entry)
{
    const std::string name = WithoutSeparators(entry.GetNameWithoutMediaExtension());
    return FindPaths(folder, name, " ", ".mov").next;
}

std::string MakeNotesPdfPath(SessionState& state)
{
    return FindPaths(GetExportFolder(state, true), "Notes", " ", ".pdf").next;
}
