#include "common/protocol/Keywords.h"

#include "common/protocol/ReceivedLine.h"
#include "common/protocol/SignalCentre.h"
#include "common/protocol/SpecialLines.h"
#include "common/session/AspectRatioModifiers.h"
#include "common/session/ColourSettings.h"
#include "common/session/RemoteMovieInfo.h"
#include "common/session/StereoDisplaySettings.h"

#include <algorithm>
#include <tuple>
#include <unordered_map>

namespace
{

using enum OwnLine;

template <class... Values>
void RaiseSignal(const Signal<void(const std::string&, Values...)>& signal, ReceivedLine& line)
{
    const std::tuple<std::decay_t<Values>...> values{line.Read<std::decay_t<Values>>()...};
    if (line.IsUsable())
        std::apply([&](const auto&... value) { signal(line.room, value...); }, values);
}

template <class... Values>
void RaiseSignal(const Signal<void(const std::string&, const std::string&, Values...)>& signal,
                 ReceivedLine& line, const std::string& who)
{
    const std::tuple<std::decay_t<Values>...> values{line.Read<std::decay_t<Values>>()...};
    if (line.IsUsable())
        std::apply([&](const auto&... value) { signal(line.room, who, value...); }, values);
}

/// The signal's arguments are the room and the fields as they come.
template <auto signal> void Raise(ReceivedLine& line)
{
    RaiseSignal(SignalCentre::GetInstance().*signal, line);
}

/// The same with the author of the line after the room.
template <auto signal> void RaiseFrom(ReceivedLine& line)
{
    RaiseSignal(SignalCentre::GetInstance().*signal, line, line.author);
}

using S = SignalCentre;

// clang-format off
const Keyword table[] = {
    // Playing and looking
    {"STATE",                        "fi",                  Echo,     Raise<&S::PlayState>, "=="},
    {"CHANGE_MOVIE",                 "mi",                  Applied,  ApplyChangeMovie},
    {"LAST_FRAMES",                  "nx+",                 Applied,  ApplyLastFrames},
    {"PLAYBACK_RATE_MOVIE",          "mf",                  Ignored,  Raise<&S::PlaybackRateMovie>},
    {"LOOP_MODE",                    "b",                   Echo,     Raise<&S::LoopMode>, "="},
    {"COMPARE_MODE",                 "ic",                  Echo,     Raise<&S::CompareMode>, "=="},
    {"FLIPFLOP_MOVIE",               "mbb",                 Ignored,  Raise<&S::FlipflopMovie>},
    {"360_CAMERA_MOVIE",             "mff",                 Ignored,  Raise<&S::CameraMovie>},
    {"360_CAMERA_SETTINGS",          "biii",                Echo,     Raise<&S::CameraSettings>, "=..="},
    {"GHOSTING_MODE",                "bii",                 Echo,     RaiseFrom<&S::GhostingMode>, "==="},
    {"STEREO_DISPLAY_SETTINGS_V16",  "ffi",                 Echo,     Raise<&S::StereoDisplaySettingsReceived>,
                                     "~~."},
    {"COLOUR_SETTINGS_V27",          "mbfffffffffffbbifbi", Echo,     Raise<&S::ColourSettingsReceived>,
                                     "k=~~~~~~~~~~~===~=="},
    {"COLOUR_SETTINGS_V23",          "mbfffffffffffbbifb-"},
    {"COLOUR_SETTINGS_V22",          "mbfffffffffffbbif--"},
    {"COLOUR_SETTINGS_V19",          "mbfffffffffffbbi---"},
    {"COLOUR_SETTINGS_V18",          "mb-ffffffffffb-i---"},
    {"MOVIE_ASPECT",                 "mbffff",              Echo,     Raise<&S::MovieAspect>, "k=~~~~"},
    {"MOVIE_MASK_V21",               "mbbffffff",           Applied,  ApplyMovieMask, "k..~~~~~~"},
    {"MOVIE_MASK",                   "m-bffffff"},
    {"MOVIE_ZOOM",                   "mfff",                Echo,     ApplyMovieZoom, "k~~~"},
    {"CURSOR",                       "ff",                  Ignored,  RaiseFrom<&S::Cursor>},

    // The session
    {"REPLAY_START_V13",             "",                    Applied,  ApplyReplayStart},
    {"REPLAY_START",                 ""},
    {"REPLAY_STOP_V13",              "",                    Applied,  ApplyReplayStop},
    {"REPLAY_STOP",                  ""},
    {"USER_INFO",                    "tu",                  Ignored,  RaiseFrom<&S::UserInfo>},
    {"CHAT",                         "t",                   Applied,  RaiseFrom<&S::Chat>},
    {"SESSION_USERDATA",             "t*",                  Replayed, RaiseFrom<&S::SessionUserdata>},
    {"LOCK_GUESTS",                  "b",                   Applied,  Raise<&S::LockGuests>},
    {"LOCK_DRAWING",                 "b",                   Applied,  Raise<&S::LockDrawing>},
    {"LOCK_EXPORTING_ENCRYPTED_MEDIA", "b",                 Applied,  Raise<&S::LockExportingEncryptedMedia>},
    {"ENCRYPTION_KEYS",              "dd",                  Ignored,  Raise<&S::EncryptionKeysReceived>},

    // The playlist
    {"REGISTER_MOVIES_V13",          "nx+",                 NotRead},
    {"REGISTER_OFFLINE_MOVIES",      "nx+",                 NotRead},
    {"NEW_MOVIES_V13",               "nx+",                 Applied,  ApplyNewMovies},
    {"NEW_MOVIES",                   "nx+"},
    {"REMOVE_MOVIE",                 "m",                   NotRead},
    {"SET_PLAYLIST",                 "nm+",                 NotRead},
    {"PLAYLIST",                     "nm+",                 Applied,  ApplyPlaylist},
    {"RESET_PLAYLIST",               "e",                   Ignored,  Raise<&S::ResetPlaylist>},
    {"ADD_PLAYLIST_GROUP",           "t",                   Ignored,  Raise<&S::AddPlaylistGroup>},
    {"SET_PLAYLIST_GROUP",           "ntm+",                Ignored,  ApplySetPlaylistGroup},
    {"REMOVE_PLAYLIST_GROUP",        "t",                   Ignored,  Raise<&S::RemovePlaylistGroup>},

    // Items
    {"MOVIE_LOCATED",                "M",                   Applied,  RaiseFrom<&S::MovieLocated>},
    {"MOVIE_UNLOCATED",              "M",                   Ignored,  RaiseFrom<&S::MovieUnlocated>},
    {"MOVIE_RELOCATE",               "Md",                  Ignored,  ApplyMovieRelocate},
    {"MOVIE_UPLOADED",               "M",                   Applied,  RaiseFrom<&S::MovieUploaded>},
    {"MOVIE_UNUPLOADED",             "M",                   Applied,  RaiseFrom<&S::MovieUnuploaded>},
    {"MOVIE_INFO_V21",               "miiiiifliittt",       Ignored,  Raise<&S::MovieInfo>},
    {"MOVIE_INFO_V20",               "miiiiiflii-tt"},
    {"MOVIE_INFO",                   "miiiiifl---tt"},
    {"MOVIE_HASH",                   "MhH",                 Ignored,  Raise<&S::MovieHash>},
    {"MOVIE_SEQCRC",                 "mt",                  NotRead},
    {"MOVIE_USERDATA",               "mt*",                 Replayed, RaiseFrom<&S::MovieUserdata>},
    {"LINK_MOVIE",                   "Mh",                  Ignored,  Raise<&S::LinkMovie>},
    {"UNLINK_MOVIE",                 "M",                   Ignored,  Raise<&S::UnlinkMovie>},
    {"MOVIE_HANDLE",                 "Mii",                 Echo,     RaiseFrom<&S::MovieHandle>, "==="},
    {"SET_MOVIE_PLAY_RANGE",         "miib",                Replayed, ApplySetMoviePlayRange},
    {"SET_URL",                      "Mt0",                 Ignored,  Raise<&S::SetUrl>},
    {"SET_ACCOUNT",                  "Mt",                  Ignored,  Raise<&S::SetAccount>},
    {"SET_ENCRYPTED_ACCOUNT",        "Mt"},

    // Drawings
    {"ARROW_V26",                    "dMiuffffudcci",       Replayed, RaiseFrom<&S::Arrow>},
    {"ARROW_V17",                    "dMiuffffud---"},
    {"ARROW_V10",                    "dMiuffffu----"},
    {"CIRCLE_V26",                   "dMiuffffcci",         Replayed, ApplyCircle},
    {"CIRCLE_V10",                   "dMiuffff---"},
    {"LINE_START_V26",               "dMiccuccci",          Replayed, RaiseFrom<&S::LineStart>},
    {"LINE_START_V10",               "dMiccuc---"},
    {"LINE_MOVE_V10",                "dccp",                Replayed, RaiseFrom<&S::LineMove>},
    {"ERASER_START_V26",             "dMiccccci",           Replayed, RaiseFrom<&S::EraserStart>},
    {"ERASER_START",                 "dMiccc---"},
    {"ERASER_MOVE",                  "dcc",                 Replayed, RaiseFrom<&S::EraserMove>},
    {"TEXT_V26",                     "dMiuuffffccit0",      Replayed, ApplyText},
    {"TEXT",                         "dMiuuffff---t0"},
    {"TEXT_UPDATE_TEXT",             "dt0",                 Echo,     RaiseFrom<&S::TextUpdateText>, "k=."},
    {"TEXT_UPDATE_POSITION",         "dffff",               Echo,     RaiseFrom<&S::TextUpdatePosition>,
                                     "k~~~~"},
    {"ARROW_UPDATE_POSITION",        "dffff",               Echo,     RaiseFrom<&S::ArrowUpdatePosition>,
                                     "k~~~~"},
    {"REMOVE_ANNOTATION",            "d",                   Ignored,  RaiseFrom<&S::RemoveAnnotation>},
    {"MOVE_TO_TOP",                  "d",                   Ignored,  RaiseFrom<&S::MoveToTop>},
    {"ERASE_ALL_DRAWINGS_ON_FRAME",  "Mi",                  Ignored,  Raise<&S::EraseAllDrawingsOnFrame>},
    {"ERASE_MARKER",                 "mi",                  NotRead},
    {"MARKER",                       "*",                   NotRead},
    {"MOVIE_MARKER",                 "*",                   NotRead},
    {"SESSION_MARKER",               "*",                   NotRead},
};
// clang-format on

bool IsCounted(char kind)
{
    return std::string_view("-e+*").find(kind) == std::string_view::npos;
}

std::vector<Keyword> FillIn()
{
    std::vector<Keyword> keywords(std::begin(table), std::end(table));
    const Keyword* above = nullptr;
    for (Keyword& keyword : keywords) {
        if (keyword.ownLine != AsAbove)
            above = &keyword;
        const auto fieldCount = static_cast<size_t>(std::count_if(
            keyword.fields.begin(), keyword.fields.end(), [](char kind) { return IsCounted(kind); }));
        keyword = {keyword.name, keyword.fields, above->ownLine, above->apply,
                   above->echo,  above->name,    fieldCount};
    }
    return keywords;
}

} // namespace

const std::vector<Keyword>& GetKeywords()
{
    static const std::vector<Keyword> keywords = FillIn();
    return keywords;
}

const Keyword* FindKeyword(std::string_view name)
{
    static const auto byName = [] {
        std::unordered_map<std::string_view, const Keyword*> map;
        for (const Keyword& keyword : GetKeywords())
            map.emplace(keyword.name, &keyword);
        return map;
    }();
    const auto found = byName.find(name);
    return found == byName.end() ? nullptr : found->second;
}
