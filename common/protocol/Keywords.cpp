/*
 * Defines how lines of the session protocol are read and what receiving them does. A row of the
 * table describes the fields by letters and names the function that takes them from a
 * ReceivedLine; many of these functions just raise a signal of SignalCentre with the fields as
 * arguments. FillIn completes the rows once, GetKeywords keeps the result and FindKeyword searches
 * it by name. The order of rows matters, because an older form inherits from the row above it.
 */
#include "common/protocol/Keywords.h"

#include "common/protocol/DrawingLines.h"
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

// Reads one value for each signal argument after the room, with the type that the signal declares.
// The argument types of the signal and the letters in the row therefore have to agree, and a
// change of one calls for a change of the other.
template <class... Values>
void RaiseSignal(const Signal<void(const std::string&, Values...)>& signal, ReceivedLine& line)
{
    // The braces matter: in a braced list the Read calls run from left to right, while the order
    // of function arguments is not fixed, and each call takes what comes next in the line. decay_t
    // turns a type such as const std::string& into std::string, so that the tuple owns its values.
    const std::tuple<std::decay_t<Values>...> values{line.Read<std::decay_t<Values>>()...};
    // Asked after the last Read, because any of them may meet a field that makes the line
    // unusable.
    if (line.IsUsable())
        std::apply([&](const auto&... value) { signal(line.room, value...); }, values);
}

// `who` fills the signal's second argument, so the fields begin with the third. A signal without a
// string in second place does not compile here. The other overload would accept a signal with an
// author, but would read the author from the line's first field, so such rows need RaiseFrom.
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
    // The signal is a template argument and not a captured value, so each use is a plain function
    // that fits the pointer Keyword::apply.
    RaiseSignal(SignalCentre::GetInstance().*signal, line);
}

/// The same with the author of the line after the room.
template <auto signal> void RaiseFrom(ReceivedLine& line)
{
    RaiseSignal(SignalCentre::GetInstance().*signal, line, line.author);
}

/// The line brings a drawing.
template <auto apply> void Adds(ReceivedLine& line)
{
    // When the drawing is refused, `apply` does not run: AdmitNewDrawing has already done what an
    // own or replaced drawing needs. ARROW_V26 names ApplyArrow without Adds, because that uses
    // the fields of a refused arrow as well.
    if (AdmitNewDrawing(line))
        apply(line);
}

/// The line changes a drawing.
template <auto apply> void Changes(ReceivedLine& line)
{
    // For example, a TEXT_UPDATE_TEXT from somebody else is skipped while this client's TEXT_V26
    // with the same identifier is still to come back.
    if (!IsReplacedByOwnDrawing(line))
        apply(line);
}

using S = SignalCentre;

// clang-format off
const Keyword table[] = {
    // Playing and looking
    {"STATE",                        "fi",                  Echo,     Raise<&S::PlayState>, "==", "play"},
    {"CHANGE_MOVIE",                 "mi",                  Applied,  ApplyChangeMovie, "==", "play"},
    {"LAST_FRAMES",                  "nx+",                 Applied,  ApplyLastFrames},
    {"PLAYBACK_RATE_MOVIE",          "mf",                  Echo,     Raise<&S::PlaybackRateMovie>,
                                     "==", "play"},
    {"LOOP_MODE",                    "b",                   Echo,     Raise<&S::LoopMode>, "="},
    {"COMPARE_MODE",                 "ic",                  Echo,     Raise<&S::CompareMode>, "=="},
    {"FLIPFLOP_MOVIE",               "mbb",                 Echo,     Raise<&S::FlipflopMovie>, "k=="},
    {"360_CAMERA_MOVIE",             "mff",                 Echo,     Raise<&S::CameraMovie>, "k~~"},
    {"360_CAMERA_SETTINGS",          "biii",                Applied,  Apply360Settings, "=..="},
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
    {"USER_INFO",                    "tu",                  Echo,     RaiseFrom<&S::UserInfo>, "=="},
    {"CHAT",                         "t",                   Applied,  RaiseFrom<&S::Chat>},
    {"SESSION_USERDATA",             "t*",                  Echo,     RaiseFrom<&S::SessionUserdata>, "="},
    {"LOCK_GUESTS",                  "b",                   Applied,  Raise<&S::LockGuests>},
    {"LOCK_DRAWING",                 "b",                   Applied,  Raise<&S::LockDrawing>},
    {"LOCK_EXPORTING_ENCRYPTED_MEDIA", "b",                 Applied,  Raise<&S::LockExportingEncryptedMedia>},
    {"ENCRYPTION_KEYS",              "dd",                  Replayed, Raise<&S::EncryptionKeysReceived>},

    // The playlist
    {"REGISTER_MOVIES_V13",          "nx+",                 NotRead},
    {"REGISTER_OFFLINE_MOVIES",      "nx+",                 NotRead},
    {"NEW_MOVIES_V13",               "nx+",                 Applied,  ApplyNewMovies},
    {"NEW_MOVIES",                   "nx+"},
    {"REMOVE_MOVIE",                 "m",                   NotRead},
    {"SET_PLAYLIST",                 "nm+",                 NotRead},
    {"PLAYLIST",                     "nm+",                 Applied,  ApplyPlaylist},
    {"RESET_PLAYLIST",               "e",                   Echo,     Raise<&S::ResetPlaylist>, ".", "play"},
    {"ADD_PLAYLIST_GROUP",           "t",                   Echo,     Raise<&S::AddPlaylistGroup>,
                                     "k", "group"},
    {"SET_PLAYLIST_GROUP",           "ntm+",                Applied,  ApplySetPlaylistGroup, ".k", "group"},
    {"REMOVE_PLAYLIST_GROUP",        "t",                   Applied,  ApplyRemovePlaylistGroup, "k", "group"},

    // Items
    {"MOVIE_LOCATED",                "M",                   Applied,  RaiseFrom<&S::MovieLocated>},
    {"MOVIE_UNLOCATED",              "M",                   Applied,  RaiseFrom<&S::MovieUnlocated>},
    {"MOVIE_RELOCATE",               "Md",                  Applied,  ApplyMovieRelocate},
    {"MOVIE_UPLOADED",               "M",                   Applied,  RaiseFrom<&S::MovieUploaded>},
    {"MOVIE_UNUPLOADED",             "M",                   Applied,  RaiseFrom<&S::MovieUnuploaded>},
    {"MOVIE_INFO_V21",               "miiiiifliittt",       Applied,  Raise<&S::MovieInfo>},
    {"MOVIE_INFO_V20",               "miiiiiflii-tt"},
    {"MOVIE_INFO",                   "miiiiifl---tt"},
    {"MOVIE_HASH",                   "MhH",                 Echo,     RaiseFrom<&S::MovieHash>, "k=="},
    {"MOVIE_SEQCRC",                 "mt",                  NotRead},
    {"MOVIE_USERDATA",               "mt*",                 Echo,     RaiseFrom<&S::MovieUserdata>, "k="},
    {"LINK_MOVIE",                   "Mh",                  Echo,     Raise<&S::LinkMovie>, "k=", "link"},
    {"UNLINK_MOVIE",                 "M",                   Echo,     Raise<&S::UnlinkMovie>, "k", "link"},
    {"MOVIE_HANDLE",                 "Mii",                 Echo,     RaiseFrom<&S::MovieHandle>, "k=="},
    {"SET_MOVIE_PLAY_RANGE",         "miib",                Echo,     ApplySetMoviePlayRange, "k==="},
    {"SET_URL",                      "Mt0",                 Replayed, Raise<&S::SetUrl>},
    {"SET_ACCOUNT",                  "Mt",                  Replayed, Raise<&S::SetAccount>},
    {"SET_ENCRYPTED_ACCOUNT",        "Mt"},

    // Drawings
    {"ARROW_V26",                    "dMiuffffudcci",       Applied,  ApplyArrow},
    {"ARROW_V17",                    "dMiuffffud---"},
    {"ARROW_V10",                    "dMiuffffu----"},
    {"CIRCLE_V26",                   "dMiuffffcci",         Applied,  Adds<ApplyCircle>},
    {"CIRCLE_V10",                   "dMiuffff---"},
    {"LINE_START_V26",               "dMiffuccci",          Applied,  Adds<ApplyLineStart>},
    {"LINE_START_V10",               "dMiffuc---"},
    {"LINE_MOVE_V10",                "dffp",                Replayed, RaiseFrom<&S::LineMove>},
    {"ERASER_START_V26",             "dMiffccci",           Applied,  Adds<ApplyEraserStart>},
    {"ERASER_START",                 "dMiffc---"},
    {"ERASER_MOVE",                  "dff",                 Replayed, RaiseFrom<&S::EraserMove>},
    {"TEXT_V26",                     "dMiuuffffccit0",      Applied,  Adds<ApplyText>},
    {"TEXT",                         "dMiuuffff---t0"},
    {"TEXT_UPDATE_TEXT",             "dt0",                 Echo,     Changes<RaiseFrom<&S::TextUpdateText>>,
                                     "k=."},
    {"TEXT_UPDATE_POSITION",         "dffff",               Echo,     Changes<RaiseFrom<&S::TextUpdatePosition>>,
                                     "k~~~~"},
    {"ARROW_UPDATE_POSITION",        "dffff",               Echo,     Changes<RaiseFrom<&S::ArrowUpdatePosition>>,
                                     "k~~~~"},
    {"REMOVE_ANNOTATION",            "d",                   Applied,  RaiseFrom<&S::RemoveAnnotation>},
    {"MOVE_TO_TOP",                  "d",                   Applied,  ApplyMoveToTop},
    {"ERASE_ALL_DRAWINGS_ON_FRAME",  "Mi",                  Applied,  ApplyClearFrame},
    {"ERASE_MARKER",                 "mi",                  NotRead},
    {"MARKER",                       "*",                   NotRead},
    {"MOVIE_MARKER",                 "*",                   NotRead},
    {"SESSION_MARKER",               "*",                   NotRead},
};
// clang-format on

bool IsCounted(char kind)
{
    // These letters stand for no field of their own. "nx+" counts 2, as a list is one field
    // however long; "miiiiiflii-tt" counts 12 of its 13 letters; "e" counts 0. The letter "0" does
    // count.
    return std::string_view("-e+*").find(kind) == std::string_view::npos;
}

std::vector<Keyword> FillIn()
{
    // The copy keeps its size from here on, so `above` can point into it.
    std::vector<Keyword> keywords(std::begin(table), std::end(table));
    // The first row must not be AsAbove: `above` would still be null when it is used below.
    const Keyword* above = nullptr;
    for (Keyword& keyword : keywords) {
        // A run of older forms shares one full row: COLOUR_SETTINGS_V23, V22, V19 and V18 take
        // theirs from COLOUR_SETTINGS_V27. A new form therefore goes on top of the run, and the
        // row that it replaces keeps just its name and fields.
        if (keyword.ownLine != AsAbove)
            above = &keyword;
        // Counted from the row's own fields, not from the row above: ARROW_V10 has 9, ARROW_V26
        // has 13.
        const auto fieldCount = static_cast<size_t>(std::count_if(
            keyword.fields.begin(), keyword.fields.end(), [](char kind) { return IsCounted(kind); }));
        // The values stand in the order of Keyword's members. A full row reads from itself, which
        // works because the right side is complete before it is assigned; its newestName is its
        // own name. An inherited echo goes by position, so an older form must write "-" for a
        // field that it lacks, else later fields would be compared by the wrong signs.
        keyword = {keyword.name, keyword.fields, above->ownLine, above->apply,
                   above->echo,  above->queue,   above->name,    fieldCount};
    }
    return keywords;
}

} // namespace

const std::vector<Keyword>& GetKeywords()
{
    // Built at the first call and just once, even when several threads call. It stays const, so
    // pointers to its entries remain valid.
    static const std::vector<Keyword> keywords = FillIn();
    return keywords;
}

const Keyword* FindKeyword(std::string_view name)
{
    static const auto byName = [] {
        std::unordered_map<std::string_view, const Keyword*> map;
        // The reference matters: with a copy, the map would point to a loop variable that is gone.
        // If a name stood twice in the table, emplace would keep the upper row.
        for (const Keyword& keyword : GetKeywords())
            map.emplace(keyword.name, &keyword);
        return map;
    }();
    // The name must match exactly, with its version suffix: "ARROW" finds nothing.
    const auto found = byName.find(name);
    return found == byName.end() ? nullptr : found->second;
}
