#include "common/colour/OcioInterface.h"

#include "common/colour/OcioTransform.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/scripts/ScriptProcess.h"
#include "common/session/MovieListEntry.h"

#include <algorithm>
#include <cstdlib>
#include <exception>

namespace OCIO = OCIO_NAMESPACE;
using Guard = std::lock_guard<std::mutex>;
using Names = OcioInterface::Names;

struct OcioInterface::Configuration {
    OCIO::ConstConfigRcPtr config;
};

template <class GetName> static Names ListNames(int count, GetName getName)
{
    Names names;
    for (int index = 0; index < count; ++index)
        names.push_back(getName(index));
    return names;
}

static std::string KeepIfListed(const std::string& name, const Names& names)
{
    return std::ranges::find(names, name) != names.end() ? name : "";
}

/// With its cache, whoever needs a transform would wait for the one that still reads a slow disk. The
/// library's other caches keep tables by their names, also when these have been renewed.
static OCIO::ConstConfigRcPtr ReadConfig(const std::string& path, std::string& refusal)
try {
    OCIO::ClearAllCaches();
    const OCIO::ConstConfigRcPtr read = OCIO::Config::CreateFromFile(path.c_str());
    const OCIO::ConfigRcPtr config = read->createEditableCopy();
    config->setDefaultViewTransformName(read->getDefaultViewTransformName()); // OpenColorIO 2.1 forgets it
    config->setProcessorCacheFlags(OCIO::PROCESSOR_CACHE_OFF);
    return config;
} catch (const std::exception& error) {
    refusal = ToValidUtf8(error.what());
    LogLine(refusal);
    return nullptr;
}

OcioInterface::OcioInterface(double retryPause) : retryPause(retryPause) {}
OcioInterface::~OcioInterface() = default;

OcioInterface& GetOcioConfiguration()
{
    static OcioInterface& ocio = *new OcioInterface; // threads may still paint while the program ends
    return ocio;
}

std::string GetInstalledConfigPath()
{
    return GetResourceFolder() + "ocioProfiles/config.ocio";
}

std::string LoadStartConfig(OcioInterface& ocio)
{
    const std::string installed = GetInstalledConfigPath();
    const std::string chosen = Preferences::GetInstance()->OcioConfigPath;
    const std::string refusal = chosen.empty() ? "" : ocio.LoadConfig(chosen);
    if (chosen.empty() || !refusal.empty())
        ocio.LoadDefaultConfig(installed);
    else
        ocio.SetDefaultConfigPath(installed);
    return refusal;
}

// -- The configuration

std::string OcioInterface::LoadConfig(const std::string& path)
{
    std::string refusal;
    const OCIO::ConstConfigRcPtr config =
        WaitForDisk([&] { return ReadConfig(path, refusal); }, "Reading the colour configuration...");
    if (!config)
        return refusal;
    SetScriptVariable("OCIO", path); // so that they show frames with the same colours
    const Guard guard(lock);
    configuration = std::make_shared<Configuration>(Configuration{config});
    const bool isRenewed = path == chosenPath; // it goes on for the same screen
    const std::string formerDisplay = isRenewed ? display : "", formerView = view;
    chosenPath = path;
    displays = ListNames(config->getNumDisplays(), [&](int index) { return config->getDisplay(index); });
    looks = ListNames(config->getNumLooks(), [&](int index) { return config->getLookNameByIndex(index); });
    colourSpaces = ListNames(config->getNumColorSpaces(),
                             [&](int index) { return config->getColorSpaceNameByIndex(index); });
    const bool isKept = !KeepIfListed(formerDisplay, displays).empty();
    ChooseDisplay(isKept ? formerDisplay : config->getDefaultDisplay());
    if (isKept && !KeepIfListed(formerView, views).empty())
        ChooseView(formerView);
    return "";
}

/// Scripts are told the installed configuration only where the studio has none.
static void LeaveScriptsTheStudios()
{
    if (const char* const studios = std::getenv("OCIO"); studios && *studios)
        SetScriptVariable("OCIO", "");
}

void OcioInterface::LoadDefaultConfig(const std::string& path)
{
    LoadConfig(path);
    LeaveScriptsTheStudios();
    const Guard guard(lock);
    defaultPath = path;
    chosenPath.clear();
    ChooseView("sRGB");
}

void OcioInterface::SetDefaultConfigPath(const std::string& path)
{
    const Guard guard(lock);
    defaultPath = path;
}

void OcioInterface::ClearConfig()
{
    ResetSelection();
    LoadConfig(Read(defaultPath, true));
    LeaveScriptsTheStudios();
    const Guard guard(lock);
    chosenPath.clear();
}

bool OcioInterface::IsConfigChosen() const
{
    return !Read(chosenPath, true).empty();
}

// -- Its names and the choices

template <class Value> Value OcioInterface::Read(const Value& value, bool force) const
{
    const Guard guard(lock);
    return force || !chosenPath.empty() ? value : Value();
}

Names OcioInterface::GetDisplays(bool force) const
{
    return Read(displays, force);
}

Names OcioInterface::GetViews(bool force) const
{
    return Read(views, force);
}

Names OcioInterface::GetColourSpaces(bool force) const
{
    return Read(colourSpaces, force);
}

Names OcioInterface::GetLooks(bool force) const
{
    return Read(looks, force);
}

std::string OcioInterface::GetDisplay(bool force) const
{
    return Read(display, force);
}

std::string OcioInterface::GetView(bool force) const
{
    return Read(view, force);
}

void OcioInterface::ChooseDisplay(const std::string& name)
{
    const OCIO::Config& config = *configuration->config;
    display = name;
    views = ListNames(config.getNumViews(name.c_str()),
                      [&](int index) { return config.getView(name.c_str(), index); });
    ChooseView(config.getDefaultView(name.c_str()));
}

void OcioInterface::ChooseView(const std::string& name)
{
    view = name;
    luts.clear();
    beingRead.clear(); // they may have long to wait for a disk
    ++changes;
}

void OcioInterface::SetDisplay(const std::string& name)
{
    const Guard guard(lock);
    if (configuration)
        ChooseDisplay(name);
}

void OcioInterface::SetView(const std::string& name)
{
    const Guard guard(lock);
    ChooseView(name);
}

void OcioInterface::ResetSelection()
{
    const Guard guard(lock);
    display.clear();
    ChooseView("");
}

// -- For painting

std::string OcioInterface::GetColourSpaceOf(const MovieListEntry& item) const
{
    const Guard guard(lock);
    const std::string& own = item.ocioColourSpace;
    if (own.empty() || !KeepIfListed(own, colourSpaces).empty())
        return own;
    const std::string ofFile = item.GetColourSpaceOfFile();
    if (chosenPath.empty())
        return ofFile;
    const OCIO::Config& config = *configuration->config;
    std::string name = own;
    if (own == "linear" && own == ofFile && config.hasRole(OCIO::ROLE_SCENE_LINEAR))
        name = OCIO::ROLE_SCENE_LINEAR;
    else if (config.hasRole(own.c_str())) // an item that is missing has "default"
        return own;
    const OCIO::ConstColorSpaceRcPtr known = config.getColorSpace(name.c_str());
    return known ? known->getName() : own;
}

std::string OcioInterface::GetColourSpaceOfFrame(const std::string& ofItem, std::string_view ofHdrFrame) const
{
    const bool isConverted = !ofHdrFrame.empty() && ofItem == "sRGB" && !IsConfigChosen();
    return isConverted ? std::string(ofHdrFrame) : ofItem;
}

std::string OcioInterface::GetFailureOf(const MovieListEntry& item) const
{
    const std::string colourSpace = GetColourSpaceOf(item);
    const Guard guard(lock);
    const OcioChoice choice = MakeChoice(colourSpace, item.ocioLook);
    if (!chosenPath.empty()) {
        // Films keep "sRGB" until somebody chooses another one, and are shown well without a transform.
        const bool isOfFile = colourSpace == "default" || colourSpace == item.GetColourSpaceOfFile();
        if (choice.colourSpace != colourSpace && (!isOfFile || !item.ocioLook.empty()))
            return "The configuration has no colour space \"" + colourSpace + '"';
        if (choice.look != item.ocioLook)
            return "The configuration has no look \"" + item.ocioLook + '"';
    }
    const std::optional<KeptLut> known = FindLut(choice);
    return known && known->failure ? known->failure->reason : "";
}

OcioChoice OcioInterface::MakeChoice(const std::string& itemColourSpace, const std::string& itemLook) const
{
    return {KeepIfListed(itemColourSpace, colourSpaces), display, view, KeepIfListed(itemLook, looks)};
}

std::optional<OcioInterface::KeptLut> OcioInterface::FindLut(const OcioChoice& choice) const
{
    if (choice.colourSpace.empty() || display.empty() || view.empty())
        return KeptLut();
    const auto found = luts.find({choice.colourSpace, choice.look});
    return found == luts.end() ? std::nullopt : std::optional(found->second);
}

bool OcioInterface::IsToBeMade(const std::optional<KeptLut>& known) const
{
    return !known || (known->failure && known->failure->since.ElapsedSeconds() >= retryPause);
}

OcioInterface::Lut OcioInterface::GetDisplayLut(const std::string& itemColourSpace,
                                                const std::string& itemLook)
{
    std::unique_lock guard(lock);
    const OcioChoice choice = MakeChoice(itemColourSpace, itemLook);
    if (const std::optional<KeptLut> known = FindLut(choice); !IsToBeMade(known))
        return known->lut;

    // Reading the files takes its time, in which menus must be able to ask.
    const std::shared_ptr<const Configuration> used = configuration;
    const int changesBefore = changes;
    guard.unlock();
    KeptLut made;
    try {
        made.lut = MakeDisplayLut(used->config, choice);
    } catch (const std::exception& error) {
        const std::string reason = ToValidUtf8(error.what());
        LogLine(reason);
        const size_t end = std::min(reason.find(". "), reason.find('\n')); // where it was looked for follows
        made.failure = {reason.substr(0, end), Stopwatch()};
    }
    guard.lock();
    if (changes != changesBefore)
        return made.lut;
    KeptLut& kept = luts[{choice.colourSpace, choice.look}];
    if (!kept.lut) // else another thread was faster
        kept = made;
    return kept.lut;
}

std::optional<OcioInterface::Lut> OcioInterface::TryGetDisplayLut(const std::string& itemColourSpace,
                                                                  const std::string& itemLook)
{
    constexpr std::chrono::milliseconds patience(500); // mostly they are read by then
    std::unique_lock guard(lock);
    const OcioChoice choice = MakeChoice(itemColourSpace, itemLook);
    const Key key(choice.colourSpace, choice.look);
    const auto getLut = [](const std::optional<KeptLut>& kept) {
        return kept ? std::optional(kept->lut) : std::nullopt;
    };
    const std::optional<KeptLut> known = FindLut(choice);
    if (!IsToBeMade(known) || !beingRead.insert(key).second)
        return getLut(known);
    reader.Add([this, key] {
        GetDisplayLut(key.first, key.second);
        const Guard done(lock);
        beingRead.erase(key);
        isRead.notify_all();
    });
    if (!known) // else the picture stays as it is while the files are tried again
        isRead.wait_for(guard, patience, [&] { return !beingRead.contains(key); });
    return getLut(FindLut(choice));
}
