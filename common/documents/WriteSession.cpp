#include "common/documents/SessionFile.h"
#include "common/documents/SessionXml.h"
#include "common/documents/XmlWriter.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Text.h"
#include "common/session/SessionSnapshot.h"
#include "common/transfer/AccountArchive.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace
{
template <size_t size> std::string_view TextOf(const std::array<std::string_view, size>& texts, int value)
{
    return value >= 0 && static_cast<size_t>(value) < size ? texts[static_cast<size_t>(value)] : "";
}

const char* TrueOrFalse(bool value)
{
    return value ? "true" : "false";
}

void WriteFlag(XmlWriter& xml, const char* name, bool value)
{
    if (value)
        xml.ValueElement(name, "true");
}

void WriteGroups(XmlWriter& xml, const SessionSnapshot& snapshot)
{
    for (const PlaylistGroup& group : snapshot.groups) {
        std::string members;
        for (const MovieIndex movie : group.movieIndexes)
            members += (members.empty() ? "" : ";") + std::to_string(movie.ToNumber());
        xml.Open("orderedGroup");
        xml.Attribute("name", group.name);
        xml.Text(members);
        xml.Close();
    }
}

void WriteRemovedVersions(XmlWriter& xml, const std::set<int>& ids)
{
    std::string text;
    for (const int id : ids)
        text += (text.empty() ? "" : ";") + std::to_string(id);
    if (!text.empty())
        xml.TextElement("removedShotgunVersions", text);
}

void WriteStereo(XmlWriter& xml, const SessionSnapshot::Stereo& stereo)
{
    xml.Open("stereo");
    xml.Attribute("enabled", TrueOrFalse(stereo.enabled));
    xml.Attribute("outtype", TextOf(StereoLayoutTexts, stereo.outputLayout));
    xml.Attribute("intype", TextOf(StereoLayoutTexts, stereo.inputLayout));
    xml.Attribute("eyes", TextOf(StereoEyesTexts, stereo.settings.eyes));
    xml.Attribute("aspectRatio", TextOf(StereoAspectTexts, stereo.aspectRatio));
    if (stereo.settings != StereoDisplaySettings()) {
        xml.Open("separation");
        xml.Attribute("annotation", stereo.settings.overlayConvergence);
        xml.Attribute("image", stereo.settings.imageConvergence);
        xml.Close();
    }
    xml.Close();
}

/// A tracker's item is fetched through the tracker again, so none of its credentials are stored. An account
/// to which the film has not got yet would make others fetch a piece of it, or nothing.
std::string GetAccountText(const MovieListEntry& movie)
{
    if (movie.transferAccount->url.IsEmpty())
        return "";
    if (movie.trackerIds.HasSignedLinks())
        return WriteAccount(CreateAccountForURL(URL("http://")));
    const bool isThere = movie.uploaded || movie.accountHostsMedia || movie.transferAccount->hostsMedia;
    return isThere ? WriteAccount(movie.transferAccount) : "";
}

void WriteContent(XmlWriter& xml, const char* element, const MediaContent& content)
{
    xml.Open(element);
    if (!content.fullHash.empty())
        xml.Attribute("fullHash", content.fullHash);
    xml.Text(content.hash);
    xml.Close();
}

void WriteLocators(XmlWriter& xml, const MovieListEntry& movie)
{
    const FileAge& age = movie.HasSharedMedia() ? movie.copy.age : movie.age;
    const auto getTime = [](double seconds) { return seconds > 0 ? FormatShortest(seconds) : ""; };
    const std::pair<const char*, std::string> locators[] = {{"path", movie.GetLastPath()},
                                                            {"shortHash", movie.hash},
                                                            {"fullHash", movie.fullHash},
                                                            {"placed", getTime(age.placed)},
                                                            {"written", getTime(age.written)},
                                                            {"linkedHash", movie.linkedHash},
                                                            {"transferAccount", GetAccountText(movie)}};
    xml.Open("locators");
    bool some = false;
    for (const auto& [name, value] : locators)
        if (!value.empty()) {
            xml.TextElement(name, value);
            some = true;
        }
    if (!some)
        xml.TextElement("path", movie.fileName);
    for (const MediaContent& former : movie.formerContents)
        WriteContent(xml, "formerHash", former);
    const bool isStandIn = !movie.copy.hash.empty() && !movie.hash.empty() && !movie.HasSharedMedia();
    if (isStandIn)
        WriteContent(xml, "standInHash", movie.copy);
    if (isStandIn && !movie.HasAcceptedCopy())
        xml.TextElement("differingHash", movie.copy.hash);
    // A film that this user has not looked at yet may lie where somebody else has it.
    if (const std::string& announced = movie.remoteInfo.fullPathFileName;
        (movie.fullPathFileName.empty() || isStandIn) && !announced.empty())
        xml.TextElement("announcedPath", announced);
    xml.Close();
}

void WritePlayRange(XmlWriter& xml, const MovieListEntry& movie)
{
    // The film may be longer when the session is opened. This user may have no copy yet, or a shorter one.
    const int last = movie.outFrame;
    const bool endsLast =
        last == -1 || last == movie.totalFrames - 1 || last == movie.GetWholeFrameCount() - 1;
    const bool isWhole = movie.inFrame <= 0 && endsLast && movie.playOnlyRange;
    if (isWhole)
        return;
    xml.Open("playRange");
    xml.ValueElement("inFrame", movie.inFrame + 1);
    xml.ValueElement("outFrame", movie.outFrame + 1);
    xml.ValueElement("playOnlyRange", TrueOrFalse(movie.playOnlyRange));
    xml.Close();
}

void WritePair(XmlWriter& xml, const char* element, const char* first, double one, const char* second,
               double two)
{
    xml.Open(element);
    xml.Attribute(first, one);
    xml.Attribute(second, two);
    xml.Close();
}

void WriteView(XmlWriter& xml, const MovieListEntry& movie)
{
    const ZoomState zoom = movie.zoomState.Copy();
    if (zoom != ZoomState()) {
        xml.Open("zoomState");
        xml.ValueElement("scaleFactor", 1.0 / zoom.scale);
        WritePair(xml, "center", "x", zoom.centreX, "y", zoom.centreY);
        xml.Close();
    }
    AspectRatioModifiers aspect = movie.aspectRatioModifiers.Copy();
    if (!aspect.enabled) // the file has no place for the switch: it says what is seen
        aspect = {.applyToAllMovies = aspect.applyToAllMovies};
    if (aspect != AspectRatioModifiers()) {
        xml.Open("pixelRatio");
        if (aspect.applyToAllMovies)
            xml.Attribute("applyToAllMovies", "true");
        WritePair(xml, "source", "width", aspect.sourceWidth, "height", aspect.sourceHeight);
        WritePair(xml, "target", "width", aspect.targetWidth, "height", aspect.targetHeight);
        xml.Close();
    }
    const MovieMask mask = movie.movieMask.Copy();
    if (mask.IsEnabled() || (!mask.awaitingSavedMask && !mask.IsDefault())) {
        xml.Open(mask.IsEnabled() ? "mask" : "hiddenMask"); // older programs switch every "mask" on
        xml.Attribute("alpha", mask.GetAlpha());
        if (mask.GetApplyToAllMovies())
            xml.Attribute("applyToAllMovies", "true");
        WritePair(xml, "center", "x", mask.GetCenterX(), "y", mask.GetCenterY());
        WritePair(xml, "ratio", "width", mask.GetWidth(), "height", mask.GetHeight());
        xml.ValueElement("scaleFactor", mask.GetScaleFactor());
        xml.Close();
    }
}

void WriteTrackers(XmlWriter& xml, const TrackerIds& ids)
{
    if (!ids.ftrackAssetVersionId.empty() || !ids.ftrackResourceId.empty()) {
        xml.Open("ftrack");
        xml.Attribute("ftrackAssetVersionId", ids.ftrackAssetVersionId);
        xml.Attribute("ftrackResourceId", ids.ftrackResourceId);
        xml.Close();
    }
    if (ids.nimDailiesId != -1 || ids.nimTaskId != -1) {
        xml.Open("nim");
        xml.Attribute("nimDailiesId", ids.nimDailiesId);
        xml.Attribute("nimTaskId", ids.nimTaskId);
        xml.Close();
    }
    if (ids.shotgunProjectId != -1 || ids.shotgunVersionId != -1) {
        xml.Open("shotgun");
        xml.Attribute("shotgunProjectId", ids.shotgunProjectId);
        xml.Attribute("shotgunVersionId", ids.shotgunVersionId);
        xml.Attribute("shotgunPlayListId", ids.shotgunPlayListId);
        xml.Attribute("shotgunSource", ids.shotgunSource);
        xml.Close();
    }
    for (const std::string& hash : ids.sentNotes)
        xml.TextElement("sentNote", hash);
}

/// Factors are kept as logarithms and written as themselves.
void WriteFactor(XmlWriter& xml, const char* name, float logarithm)
{
    if (logarithm != 0)
        xml.ValueElement(name, std::exp(static_cast<double>(logarithm)));
}

void WriteColours(XmlWriter& xml, const MovieListEntry& movie)
{
    const ColourSettings& colours = movie.colourSettings;
    xml.Open("colorGrading");
    xml.Attribute("enabled", TrueOrFalse(colours.enabled));
    if (colours.offsetAll != 0 || colours.offsetRed != 0 || colours.offsetGreen != 0 ||
        colours.offsetBlue != 0) {
        xml.Open("offset");
        xml.Attribute("allchannels", colours.offsetAll);
        xml.Attribute("red", colours.offsetRed);
        xml.Attribute("green", colours.offsetGreen);
        xml.Attribute("blue", colours.offsetBlue);
        xml.Close();
    }
    if (colours.brightness != 0 || colours.multiplierRed != 0 || colours.multiplierGreen != 0 ||
        colours.multiplierBlue != 0) {
        xml.Open("brightness");
        xml.Attribute("rgb", std::exp(static_cast<double>(colours.brightness)));
        xml.Attribute("red", std::exp(static_cast<double>(colours.multiplierRed)));
        xml.Attribute("green", std::exp(static_cast<double>(colours.multiplierGreen)));
        xml.Attribute("blue", std::exp(static_cast<double>(colours.multiplierBlue)));
        xml.Close();
    }
    WriteFactor(xml, "saturation", colours.saturation);
    if (colours.tint != 0)
        xml.ValueElement("tint", colours.tint);
    if (colours.invert)
        xml.ValueElement("invert", 1);
    WriteFactor(xml, "gamma", colours.gamma);
    WriteFactor(xml, "contrast", colours.contrast);
    WriteFlag(xml, "applyColourGradingLUTToAllMovies", colours.applyColourGradingLUTToAllMovies);
    WriteFlag(xml, "applyColourGradingChangesToAllMovies", colours.applyColourGradingChangesToAllMovies);
    WriteFlag(xml, "linearToLog", colours.linearToLog);
    if (colours.colourRange != ColourRange_AsInFile)
        xml.ValueElement("colourRange", colours.colourRange);
    if (colours.activeChannels != Channels_All)
        xml.ValueElement("activeChannels", colours.activeChannels);
    const std::pair<const char*, const std::string&> texts[] = {{"lutPath", colours.lutPath},
                                                                {"ocioLook", movie.ocioLook}};
    for (const auto& [name, text] : texts)
        if (!text.empty())
            xml.ValueElement(name, std::string_view(text));
    // Also none: without the element the media's own would come back.
    xml.ValueElement("ocioColourSpace", std::string_view(movie.ocioColourSpace));
    xml.Close();
}

void WriteMediaAttributes(XmlWriter& xml, const MovieListEntry& movie)
{
    if (!movie.userData.empty() && CheckUserDataLength(movie.userData))
        xml.Attribute("userData", movie.userData);
    xml.Attribute("movieIndex", std::string_view(std::to_string(movie.movieIndex.ToNumber())));
    if (movie.lastDisplayedFrame != 0)
        xml.Attribute("currentFrame", movie.lastDisplayedFrame + 1);
    if (movie.playbackRate != 1)
        xml.Attribute("playbackRate", movie.playbackRate);
    // Of media that were always missing here only image sequences have a length: that of their session file.
    const bool wasMissing = movie.fullPathFileName.empty() && movie.framesPerSecond == 0;
    const float rate = wasMissing ? movie.remoteInfo.framesPerSecond : movie.framesPerSecond;
    if (rate != 0)
        xml.Attribute("framesPerSecond", rate);
    if ((wasMissing || movie.mediaKind == MediaKind_ImageSequence) && movie.totalFrames != 0) {
        xml.Attribute("totalFrames", movie.totalFrames);
        if (movie.fileSize > 0)
            xml.Attribute("fileSize", std::string_view(std::to_string(movie.fileSize)));
    }
    if (const int width = movie.HasSharedMedia() ? movie.width : movie.remoteInfo.width; width > 0)
        xml.Attribute("width", width);
    if (movie.enableFlip)
        xml.Attribute("enableFlip", 1);
    if (movie.enableFlop)
        xml.Attribute("enableFlop", 1);
    if (movie.inHandle != -1)
        xml.Attribute("inHandle", movie.inHandle);
    if (movie.outHandle != -1)
        xml.Attribute("outHandle", movie.outHandle);
}

/// Readers take a chat for escaped only if its beginning is, which a name may not need.
std::string EscapeChat(std::string_view chat)
{
    return FormatText("%%%02X", static_cast<unsigned char>(chat.front())) + UrlEncode(chat.substr(1), true);
}

/// The position in the playlist is given for an item that is written out of its turn.
void WriteMedia(XmlWriter& xml, const MovieListEntry& movie, const SessionSnapshot& snapshot, bool drawings,
                std::optional<int> position)
{
    const bool isSequence = movie.IsRefFile();
    xml.Open("media");
    WriteMediaAttributes(xml, movie);
    if (position)
        xml.Attribute("position", *position);
    xml.TextElement("name", movie.fileName);
    if (!isSequence) {
        WriteLocators(xml, movie);
        const std::string notes = snapshot.annotations.GetMovieMarkerText(movie.movieIndex);
        if (!notes.empty())
            xml.TextElement("notes", notes);
    }
    for (const PlaylistGroup& group : snapshot.groups)
        if (!group.name.empty() && std::find(group.movieIndexes.begin(), group.movieIndexes.end(),
                                             movie.movieIndex) != group.movieIndexes.end())
            xml.TextElement("group", group.name);
    WritePlayRange(xml, movie);
    if (!isSequence) {
        WriteView(xml, movie);
        WriteTrackers(xml, movie.trackerIds);
        WriteColours(xml, movie);
        WriteAnnotations(xml, snapshot, movie, drawings);
    }
    xml.Close();
}
} // namespace

std::string WriteSessionXml(const SessionSnapshot& snapshot, bool indented,
                            const std::set<MovieIndex>& withoutDrawings)
{
    XmlWriter xml(indented);
    xml.Open("session");
    xml.Attribute("xmlns", SessionNamespace);
    xml.Attribute("version", 3);
    xml.Attribute("QuorvaneVersion", QUORVANE_VERSION);
    xml.Attribute("noteUser", snapshot.noteUser.empty() ? std::string_view("Quorvane") : snapshot.noteUser);
    if (!snapshot.userData.empty() && CheckUserDataLength(snapshot.userData))
        xml.Attribute("userData", snapshot.userData);
    WriteGroups(xml, snapshot);
    WriteRemovedVersions(xml, snapshot.removedShotgunVersions);
    if (const std::string& notes = snapshot.annotations.GetSessionMarker().text; !notes.empty())
        xml.TextElement("notes", notes);
    if (!snapshot.chatText.empty())
        xml.TextElement("chat", EscapeChat(snapshot.chatText));
    WriteStereo(xml, snapshot.stereo);

    // Whoever refers to another item comes after it, so that older programs find that one.
    const auto refers = [](const MovieListEntry& movie) {
        return !movie.linkedHash.empty() || movie.IsRefFile();
    };
    int written = 0;
    for (const bool referring : {false, true}) {
        for (int position = 0; position < std::ssize(snapshot.movies); ++position) {
            const MovieListEntry& movie = snapshot.movies[static_cast<size_t>(position)];
            if (refers(movie) != referring)
                continue;
            const bool isLate = position < written++;
            WriteMedia(xml, movie, snapshot, !withoutDrawings.contains(movie.movieIndex),
                       isLate ? std::optional(position) : std::nullopt);
        }
    }
    xml.Close();
    return xml.Take() + "\n";
}
