// Session files of the current version.
#include "common/documents/SessionFile.h"
#include "common/documents/SessionXml.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/foundations/XmlElement.h"
#include "common/session/ItemName.h"
#include "common/session/MovieAnnotations.h"
#include "common/transfer/AccountArchive.h"
#include "common/transfer/FileTransferAccount.h"
#include "common/transfer/HTTPAccount.h"

#include <algorithm>
#include <cmath>

namespace
{
template <class Mode, size_t size>
std::optional<Mode> ModeOf(const std::array<std::string_view, size>& texts, const std::string& text)
{
    if (text.empty())
        return std::nullopt;
    const auto found = std::find(texts.begin(), texts.end(), text);
    return static_cast<Mode>(found == texts.end() ? 0 : found - texts.begin());
}

/// Nothing else may stand there than 1 or 0.
bool ReadBit(const XmlElement& element, const char* attribute)
{
    const std::string* const text = element.FindAttribute(attribute);
    if (!text)
        return false;
    if (*text != "1" && *text != "0")
        throw XmlFault("\"" + *text + "\" is neither 1 nor 0 (" + attribute + ").");
    return *text == "1";
}

/// What a factor in a file is kept as. Nothing that is 0 or below is one.
float Logarithm(float factor)
{
    return factor > 0 ? std::log(factor) : 0;
}

std::shared_ptr<FileTransferAccount> ReadAccountText(const std::string& text,
                                                     std::shared_ptr<FileTransferAccount> before)
{
    try {
        return ReadAccount(text);
    } catch (const std::exception& fault) {
        LogLine(std::string("Session XML: a transfer account was ignored: ") + fault.what());
        return before;
    }
}

/// What was in the item's file. Former programs don't say that of what they had fetched from a server, which
/// may be enciphered: whatever lies there was accepted.
MediaCopy ReadCopy(const XmlElement& locators, const SessionFileContent::Item& item)
{
    const MediaContent shared = item.options.GetContent();
    if (const XmlElement* const other = locators.FindChild("standInHash")) {
        const bool isAccepted = !locators.FindChild("differingHash");
        return {{ReadHash(other->GetText()), ReadHash(other->GetTextAttribute("fullHash"))},
                isAccepted ? shared : MediaContent()};
    }
    const FileTransferAccount* const account = item.options.transferAccount.get();
    if (account && account->MayDifferFromItem() && shared.age.placed == 0 && !item.path.empty())
        return {{}, shared};
    return {shared};
}

void ReadLocators(const XmlElement& media, SessionFileContent::Item& item)
{
    AddMovieOptions& options = item.options;
    for (const XmlElement& locator : media.GetChild("locators").children) {
        if (locator.name == "path")
            item.path = locator.GetText();
        else if (locator.name == "announcedPath")
            options.announcedPath = locator.GetText();
        else if (locator.name == "shortHash")
            options.hash = ReadHash(locator.GetText());
        else if (locator.name == "fullHash")
            options.fullHash = ReadHash(locator.GetText());
        else if (locator.name == "formerHash")
            options.formerContents.push_back(
                {ReadHash(locator.GetText()), ReadHash(locator.GetTextAttribute("fullHash"))});
        else if (locator.name == "placed")
            ParseNumber(locator.GetText(), options.age.placed);
        else if (locator.name == "written")
            ParseNumber(locator.GetText(), options.age.written);
        else if (locator.name == "linkedHash")
            options.linkedHash = ReadHash(locator.GetText());
        else if (locator.name == "url")
            options.transferAccount = CreateAccountForURL(URL(locator.GetText()));
        else if (locator.name == "transferAccount")
            options.transferAccount = ReadAccountText(locator.GetText(), options.transferAccount);
    }
    options.copy = ReadCopy(media.GetChild("locators"), item);
}

void ReadPlayRange(const XmlElement& media, AddMovieOptions& options)
{
    const XmlElement* const range = media.FindChild("playRange");
    if (!range)
        return;
    options.inFrame = range->GetChild("inFrame").GetInt("value") - 1;
    options.outFrame = range->GetChild("outFrame").GetInt("value") - 1;
    options.playOnlyRange = range->GetChild("playOnlyRange").IsAttribute("value", "true");
}

void ReadZoom(const XmlElement& media, ZoomState& zoom)
{
    const XmlElement* const element = media.FindChild("zoomState");
    if (!element)
        return;
    const float factor = element->GetChildFloat("scaleFactor");
    const XmlElement& centre = element->GetChild("center");
    if (factor > 0)
        zoom.scale = 1 / factor;
    zoom.centreX = centre.GetFloat("x");
    zoom.centreY = centre.GetFloat("y");
    zoom.Clamp();
}

void ReadPixelRatio(const XmlElement& media, AspectRatioModifiers& aspect)
{
    const XmlElement* const element = media.FindChild("pixelRatio");
    if (!element)
        return;
    const XmlElement& source = element->GetChild("source");
    const XmlElement& target = element->GetChild("target");
    aspect.Set(source.GetFloat("width"), source.GetFloat("height"), target.GetFloat("width"),
               target.GetFloat("height"));
    aspect.applyToAllMovies = element->IsAttribute("applyToAllMovies", "true");
}

MovieMask ReadMask(const XmlElement& media)
{
    MovieMask mask;
    const XmlElement* const shown = media.FindChild("mask");
    const XmlElement* const element = shown ? shown : media.FindChild("hiddenMask");
    mask.awaitingSavedMask = !element;
    if (!element)
        return mask;
    const XmlElement& centre = element->GetChild("center");
    const XmlElement& ratio = element->GetChild("ratio");
    mask.SetEnabled(shown != nullptr);
    mask.SetAlpha(std::clamp(element->GetFloat("alpha"), 0.0f, 1.0f));
    mask.SetApplyToAllMovies(element->IsAttribute("applyToAllMovies", "true"));
    const float scale = element->GetChildFloat("scaleFactor");
    const float width = ratio.GetFloat("width"), height = ratio.GetFloat("height");
    mask.SetCenter(centre.GetFloat("x"), centre.GetFloat("y"));
    mask.SetRatio(width, height);
    if (scale > 0)
        mask.SetScaleFactor(scale);
    return mask;
}

/// NIM is asked over HTTP. From another server the guests fetch when they choose to: at once, each of them
/// would be asked for its password.
bool IsUploadedElsewhere(const std::shared_ptr<FileTransferAccount>& account)
{
    return account && !account->url.IsEmpty() && !std::dynamic_pointer_cast<HTTPAccount>(account);
}

void ReadTrackers(const XmlElement& media, AddMovieOptions& options)
{
    TrackerIds& ids = options.trackerIds;
    if (const XmlElement* const nim = media.FindChild("nim")) {
        ids.nimDailiesId = nim->GetInt("nimDailiesId");
        ids.nimTaskId = nim->GetInt("nimTaskId");
        options.ownerShouldAutomaticallyDownload = true;
        options.guestShouldAutomaticallyDownload = !IsUploadedElsewhere(options.transferAccount);
        options.hash.clear();
        options.copy = {};
    }
    if (const XmlElement* const ftrack = media.FindChild("ftrack")) {
        ids.ftrackAssetVersionId = ftrack->GetAttribute("ftrackAssetVersionId");
        ids.ftrackResourceId = ftrack->GetAttribute("ftrackResourceId");
        options.ownerShouldAutomaticallyDownload = options.guestShouldAutomaticallyDownload = true;
    }
    // Films of old clients were once saved as version 0.
    if (const XmlElement* const shotgun = media.FindChild("shotgun");
        shotgun && shotgun->GetInt("shotgunVersionId") > 0) {
        ids.shotgunVersionId = shotgun->GetInt("shotgunVersionId");
        ids.shotgunProjectId = shotgun->GetInt("shotgunProjectId");
        ids.shotgunPlayListId = shotgun->GetInt("shotgunPlayListId", -1);
        ids.shotgunSource = shotgun->GetTextAttribute("shotgunSource");
        options.ownerShouldAutomaticallyDownload = options.guestShouldAutomaticallyDownload = true;
    }
    for (const XmlElement& sent : media.children)
        if (sent.name == "sentNote")
            ids.sentNotes.insert(ReadHash(sent.text));
}

void ReadColours(const XmlElement& media, AddMovieOptions& options)
{
    const XmlElement* const grading = media.FindChild("colorGrading");
    if (!grading)
        return;
    ColourSettings& colours = *options.colourSettings;
    colours.enabled = !grading->FindAttribute("enabled") || grading->IsAttribute("enabled", "true");
    if (const XmlElement* const offset = grading->FindChild("offset")) {
        colours.offsetAll = offset->GetFloat("allchannels", 0);
        colours.offsetRed = offset->GetFloat("red");
        colours.offsetGreen = offset->GetFloat("green");
        colours.offsetBlue = offset->GetFloat("blue");
    }
    if (const XmlElement* const brightness = grading->FindChild("brightness")) {
        colours.brightness = Logarithm(brightness->GetFloat("rgb"));
        colours.multiplierRed = Logarithm(brightness->GetFloat("red"));
        colours.multiplierGreen = Logarithm(brightness->GetFloat("green"));
        colours.multiplierBlue = Logarithm(brightness->GetFloat("blue"));
    }
    const std::pair<const char*, float&> factors[] = {
        {"saturation", colours.saturation}, {"gamma", colours.gamma}, {"contrast", colours.contrast}};
    for (const auto& [name, field] : factors)
        if (const XmlElement* const element = grading->FindChild(name))
            field = Logarithm(element->GetFloat("value"));
    if (const XmlElement* const tint = grading->FindChild("tint"))
        colours.tint = tint->GetFloat("value");
    if (const XmlElement* const invert = grading->FindChild("invert"))
        colours.invert = ReadBit(*invert, "value");
    const std::pair<const char*, bool&> flags[] = {
        {"applyColourGradingLUTToAllMovies", colours.applyColourGradingLUTToAllMovies},
        {"applyColourGradingChangesToAllMovies", colours.applyColourGradingChangesToAllMovies},
        {"linearToLog", colours.linearToLog}};
    for (const auto& [name, field] : flags)
        if (const XmlElement* const element = grading->FindChild(name))
            field = element->IsAttribute("value", "true");
    if (const XmlElement* const element = grading->FindChild("colourRange"))
        colours.colourRange = static_cast<ColourRange>(element->GetInt("value"));
    if (const XmlElement* const element = grading->FindChild("activeChannels"))
        colours.activeChannels = static_cast<ColourChannels>(element->GetInt("value"));
    const std::pair<const char*, std::string&> texts[] = {{"lutPath", colours.lutPath},
                                                          {"ocioLook", options.ocioLook},
                                                          {"ocioColourSpace", options.ocioColourSpace}};
    for (const auto& [name, field] : texts)
        if (const XmlElement* const element = grading->FindChild(name))
            field = element->GetAttribute("value");
}

void ReadMediaAttributes(const XmlElement& media, AddMovieOptions& options)
{
    options.currentFrame = std::max(media.GetInt("currentFrame", 1) - 1, 0);
    options.totalFrames = std::max(media.GetInt("totalFrames", 0), 0);
    if (options.totalFrames > 0) // an image sequence; films know their own
        options.framesPerSecond = std::clamp(media.GetFloat("framesPerSecond", 0), 0.0f, 1000.0f);
    options.width = media.GetInt("width", 0);
    constexpr double largest = 1e15;
    if (double size = 0; ParseNumber(media.GetTextAttribute("fileSize"), size))
        options.fileSize = static_cast<int64_t>(std::clamp(size, 0.0, largest));
    options.savedMovieIndex = media.GetInt("movieIndex", -1);
    const float rate = std::clamp(media.GetFloat("playbackRate", 1), -100.0f, 100.0f);
    options.playbackRate = rate == 0 ? 1 : rate; // an item that stands still could not be played
    options.enableFlip = ReadBit(media, "enableFlip");
    options.enableFlop = ReadBit(media, "enableFlop");
    options.inHandle = media.GetInt("inHandle", -1);
    options.outHandle = media.GetInt("outHandle", -1);
    if (const std::string* const userData = media.FindAttribute("userData")) {
        if (!CheckUserDataLength(*userData))
            throw XmlFault("An item's user data is too long.");
        options.userData = *userData;
    }
}

SessionFileContent::Item ReadMedia(const XmlElement& media, const SessionFileReader& reader,
                                   const AddMovieOptions& common)
{
    SessionFileContent::Item item;
    AddMovieOptions& options = item.options = common;
    options.annotations = std::make_shared<MovieAnnotations>();
    options.aspectRatio.emplace();
    options.colourSettings.emplace();
    options.zoomState.emplace();

    // The name becomes part of paths here and at every other participant.
    const std::string& name = media.GetChild("name").text; // without one it gets a name as it is added
    options.fileName = ToItemName(name);
    if (options.fileName.empty() && !name.empty())
        throw XmlFault("An item has no usable name.");
    ReadMediaAttributes(media, options);
    const bool isSequence = options.fileName.size() >= 5 && options.fileName.ends_with(".ref");
    if (isSequence) {
        item.path = JoinPath(GetTempDirectory(), LocalFileName(options.fileName));
    } else {
        ReadLocators(media, item);
        if (const XmlElement* const notes = media.FindChild("notes"))
            options.annotations->notes = notes->text;
    }
    for (const XmlElement& group : media.children)
        if (group.name == "group" &&
            std::find(item.groups.begin(), item.groups.end(), group.GetText()) == item.groups.end())
            item.groups.push_back(group.GetText());
    ReadPlayRange(media, options);
    ReadZoom(media, *options.zoomState);
    ReadPixelRatio(media, *options.aspectRatio);
    options.mask = ReadMask(media);
    ReadTrackers(media, options);
    ReadColours(media, options);
    if (!isSequence)
        ReadAnnotations(media, reader, options);
    return item;
}

SessionFileContent::Stereo ReadStereo(const XmlElement& element)
{
    SessionFileContent::Stereo stereo;
    stereo.enabled = element.IsAttribute("enabled", "true");
    stereo.outputLayout = ModeOf<StereoLayout>(StereoLayoutTexts, element.GetTextAttribute("outtype"));
    stereo.inputLayout = ModeOf<StereoLayout>(StereoLayoutTexts, element.GetTextAttribute("intype"));
    stereo.aspectRatio = ModeOf<StereoAspect>(StereoAspectTexts, element.GetTextAttribute("aspectRatio"));
    stereo.eyes = ModeOf<StereoEyes>(StereoEyesTexts, element.GetTextAttribute("eyes"));
    if (const XmlElement* const separation = element.FindChild("separation"))
        stereo.separation = {separation->GetFloat("annotation"), separation->GetFloat("image")};
    return stereo;
}

SessionFileContent::OrderedGroup ReadOrderedGroup(const XmlElement& element)
{
    SessionFileContent::OrderedGroup group{element.GetTextAttribute("name"), {}};
    // Scripts may indent the list, and name an item twice. Paging would never get past the second one.
    std::set<int> known;
    for (const std::string& number : SplitStringOnAny(element.text, "; \t\r\n"))
        if (const int movie = ParseInt(number); known.insert(movie).second)
            group.fileMovieIndexes.push_back(movie);
    return group;
}

void LeaveOutPrefix(XmlElement& element, const std::string& prefix)
{
    if (element.name.starts_with(prefix))
        element.name.erase(0, prefix.size());
    for (XmlElement& child : element.children)
        LeaveOutPrefix(child, prefix);
}

/// Python writes "<ns0:session xmlns:ns0=..." when a script saves what it has read.
void LeaveOutPrefix(XmlElement& session)
{
    const size_t colon = session.name.find(':');
    if (colon == std::string::npos)
        return;
    const std::string prefix = session.name.substr(0, colon + 1);
    for (auto& [name, value] : session.attributes)
        if (name == "xmlns:" + session.name.substr(0, colon))
            name = "xmlns";
    LeaveOutPrefix(session, prefix);
}

/// Older programs wrote control characters as references, over which a reader of XML refuses the whole.
std::string LeaveOutControlCharacters(std::string_view document)
{
    std::string result;
    result.reserve(document.size());
    for (size_t i = 0; i < document.size(); ++i) {
        const std::string_view reference = document.substr(i, 6); // as in "&#x0B;"
        const bool isControl = reference.size() == 6 && reference.starts_with("&#x") && reference[5] == ';' &&
                               (reference[3] == '0' || reference[3] == '1') && reference != "&#x09;" &&
                               reference != "&#x0A;" && reference != "&#x0D;";
        if (isControl)
            i += 5;
        else
            result += document[i];
    }
    return result;
}

/// Only a chat that looks escaped is: older programs wrote it as it stood.
std::string ReadChat(const std::string& text)
{
    const bool isEscaped = text.size() >= 10 && text.substr(0, 10).find('%') != std::string::npos;
    return ToValidUtf8(isEscaped ? UrlDecode(text) : text);
}
} // namespace

std::string ReadHash(const std::string& text)
{
    const bool isHash = !text.empty() && text.size() <= 40 &&
                        text.find_first_not_of("0123456789abcdefABCDEF") == std::string::npos;
    return isHash ? std::string(40 - text.size(), '0') + text : "";
}

bool CheckUserDataLength(std::string_view text)
{
    if (ToCharacters(text).size() <= UserDataLimit)
        return true;
    LogLine("Session XML: userData attribute has maximum length of " + std::to_string(UserDataLimit) +
            " characters.");
    return false;
}

void ReadSessionV3(const XmlElement& session, const SessionFileReader& reader, SessionFileContent& content)
{
    const bool isNewer = session.GetInt("version") > 3;
    AddMovieOptions common;
    common.keepWhenMissing = true;
    common.fromScript = session.IsAttribute("fromScript", "True");
    common.ownerShouldAutomaticallyDownload = session.IsAttribute("ownerShouldAutomaticallyDownload", "True");
    common.guestShouldAutomaticallyDownload = session.IsAttribute("guestShouldAutomaticallyDownload", "True");
    if (const std::string* const userData = session.FindAttribute("userData")) {
        if (!CheckUserDataLength(*userData))
            throw XmlFault("The session's user data is too long.");
        content.userData = *userData;
    }
    for (const XmlElement& child : session.children)
        if (child.name == "group")
            content.groups.push_back(child.GetText());
    for (const XmlElement& child : session.children)
        if (child.name == "orderedGroup")
            content.orderedGroups.push_back(ReadOrderedGroup(child));
    if (const XmlElement* const removed = session.FindChild("removedShotgunVersions"))
        for (const std::string& id : SplitStringOnAny(removed->text, ";"))
            content.removedShotgunVersions.insert(ParseInt(id));
    if (const XmlElement* const notes = session.FindChild("notes"))
        content.notes = notes->text;
    if (const XmlElement* const chat = session.FindChild("chat"))
        content.chat = ReadChat(chat->text);
    if (const XmlElement* const stereo = session.FindChild("stereo"))
        content.stereo = ReadStereo(*stereo);
    for (const XmlElement& child : session.children) {
        if (child.name != "media")
            continue;
        // Compared items and sequences are written last, and tell where they stood.
        const int count = static_cast<int>(content.items.size());
        const std::string* const position = child.FindAttribute("position");
        content.items.insert(content.items.begin() +
                                 (position ? std::clamp(ParseInt(*position), 0, count) : count),
                             ReadMedia(child, reader, common));
    }
    // What scripts write may name the members of a group only there.
    for (const SessionFileContent::OrderedGroup& group : content.orderedGroups) {
        const std::set<int> members(group.fileMovieIndexes.begin(), group.fileMovieIndexes.end());
        for (SessionFileContent::Item& item : content.items)
            if (members.contains(item.options.savedMovieIndex) &&
                std::ranges::count(item.groups, group.name) == 0)
                item.groups.push_back(group.name);
    }
    content.result = isNewer ? SessionFileContent::Newer : SessionFileContent::Read;
}

SessionFileContent SessionFileReader::Read(std::string_view document) const
{
    SessionFileContent content;
    XmlElement session;
    try {
        // Older files hold the bytes of a code page, whatever they declare.
        session = XmlElement::Parse(LeaveOutControlCharacters(ToValidUtf8(document)));
        LeaveOutPrefix(session);
        if (session.name != "session" ||
            (!session.FindAttribute("xmlns") && !ReadLeadingNumber(session.GetAttribute("version"))))
            throw XmlFault("Its root is <" + session.name + ">. ");
    } catch (const XmlFault& fault) {
        LogLine(std::string(fault.what()) +
                "Session XML: Unable to handle file. Expected to find root <session> element.");
        return content;
    }
    const std::string* const space = session.FindAttribute("xmlns");
    if (space && *space != SessionNamespace) {
        LogLine("Session XML: Unable to handle file. Expected attribute xmlns=\"" +
                std::string(SessionNamespace) + "\" on <session> element.");
        return content;
    }
    if (!space && *ReadLeadingNumber(session.GetAttribute("version")) != 2)
        return content;
    content.result = SessionFileContent::Damaged;
    try {
        space ? ReadSessionV3(session, *this, content) : ReadSessionV2(session, *this, content);
    } catch (const XmlFault& fault) {
        LogLine(std::string("Session XML: Error restoring session v3 file. ") + fault.what());
    }
    return content;
}
