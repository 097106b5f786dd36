#pragma once

#include "common/foundations/JobQueue.h"
#include "common/foundations/Timing.h"

#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct DisplayLut;
struct MovieListEntry;
struct OcioChoice;

/// The OpenColorIO configuration, and what the user has chosen of it.
///
/// Display and view hold for all items. Colour space and look belong to each item, and whoever paints one
/// asks GetDisplayLut with its look and GetColourSpaceOf. After a change the picture only has to be painted
/// again.
///
/// Configurations are loaded on the GUI thread. Everything else: any thread.
class OcioInterface
{
public:
    using Names = std::vector<std::string>;

    /// A transform that could not be made is tried again after `retryPause` seconds: a disk may have been
    /// away.
    explicit OcioInterface(double retryPause = 20);
    ~OcioInterface();

    // -- The configuration. One that cannot be read is logged, and everything stays as it was.

    /// Loads a configuration that the user has chosen, with its default display and view. When it is the same
    /// file again, they stay as chosen. Empty, or the reason why it cannot be read.
    std::string LoadConfig(const std::string& path);
    void LoadDefaultConfig(const std::string& path); ///< works like any other, but counts as none chosen
    void SetDefaultConfigPath(const std::string& path);
    void ClearConfig(); ///< back to the default one
    bool IsConfigChosen() const;

    // -- Its names and the choices. Without `force` they are empty while no configuration is chosen.

    Names GetDisplays(bool force = false) const;
    Names GetViews(bool force = false) const; ///< of the chosen display
    Names GetColourSpaces(bool force = false) const;
    Names GetLooks(bool force = false) const;
    std::string GetDisplay(bool force = false) const;
    std::string GetView(bool force = false) const;

    void SetDisplay(const std::string& name); ///< with its default view
    void SetView(const std::string& name);
    void ResetSelection(); ///< no display or view

    // -- For painting

    /// The item's own. But a session may come from somebody with a configuration that this user lacks: while
    /// none is chosen, a name from there counts as the one that the item's file began with. And an EXR begins
    /// as "linear", for which a chosen configuration may have another name: that of its role "scene_linear".
    /// It may also have given a colour space a new name since the session was saved, and know the old one as
    /// an alias.
    std::string GetColourSpaceOf(const MovieListEntry& item) const;

    /// What a frame of an item with that colour space is painted from. With the installed configuration, an
    /// HDR frame of an "sRGB" item becomes an ordinary picture: what it says of itself is no choice of the
    /// user, and never goes into the item, which may get another file, or share its colours with others.
    std::string GetColourSpaceOfFrame(const std::string& ofItem, std::string_view ofHdrFrame) const;

    /// Why the item is shown without its transform or look: the transform could not be made, or the chosen
    /// configuration lacks a name that was chosen with another one. Empty when all is well.
    std::string GetFailureOf(const MovieListEntry& item) const;

    /// The transform of an item to the chosen display and view: the same object until one of these or the
    /// configuration changes. Null when the picture is to be shown as it is: nothing is chosen, the colour
    /// space is not in the list, or the transform changes nothing or cannot be made. It may read files: the
    /// first time, and when one is tried again.
    using Lut = std::shared_ptr<const DisplayLut>;
    Lut GetDisplayLut(const std::string& itemColourSpace, const std::string& itemLook);
    /// The same for the screen, which must not stand still when the disk is slow: nothing as long as the
    /// files are being read. Ask again later.
    std::optional<Lut> TryGetDisplayLut(const std::string& itemColourSpace, const std::string& itemLook);

private:
    struct Configuration;
    using Key = std::pair<std::string, std::string>; ///< colour space and look
    struct Failure {
        std::string reason;
        Stopwatch since;
    };
    struct KeptLut {
        Lut lut;
        std::optional<Failure> failure; ///< it could not be made
    };

    template <class Value> Value Read(const Value& value, bool force) const;
    void ChooseDisplay(const std::string& name);
    void ChooseView(const std::string& name);
    OcioChoice MakeChoice(const std::string& itemColourSpace, const std::string& itemLook) const;
    std::optional<KeptLut> FindLut(const OcioChoice& choice) const; ///< nothing before the first try
    bool IsToBeMade(const std::optional<KeptLut>& known) const;

    const double retryPause;
    mutable std::mutex lock; ///< of everything below
    std::shared_ptr<const Configuration> configuration;
    std::string chosenPath, defaultPath;
    Names displays, views, colourSpaces, looks;
    std::string display, view;
    std::map<Key, KeptLut> luts;
    int changes = 0; ///< how often they were thrown away
    std::set<Key> beingRead;
    std::condition_variable isRead;
    JobQueue reader{8}; ///< some may wait for a disk; ends first
};

/// The program's one.
OcioInterface& GetOcioConfiguration();

std::string GetInstalledConfigPath(); ///< of the configuration that comes with the program

/// Loads the configuration of the user's preference. Without one, or when it cannot be read, the one that is
/// installed with the program: with none at all, linear pictures would be far too dark. Empty, or the reason
/// why the user's own could not be read.
std::string LoadStartConfig(OcioInterface& ocio);
