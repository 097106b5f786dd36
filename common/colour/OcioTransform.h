#pragma once

#include "common/colour/DisplayLut.h"

#include <OpenColorIO/OpenColorIO.h>

#include <memory>
#include <mutex>
#include <string>

/// The way from an item's colours to the eye, by the names of a configuration.
struct OcioChoice {
    std::string colourSpace, display, view;
    std::string look; ///< takes the place of the view's own looks; empty leaves them
};

/// For getOptimized… of a processor: OpenColorIO reads the environment into one text for all threads.
std::unique_lock<std::mutex> LockOptimising();

/// Null when the transform changes nothing. Throws with the reason when the configuration cannot make it. May
/// read the configuration's files.
std::shared_ptr<const DisplayLut> MakeDisplayLut(const OCIO_NAMESPACE::ConstConfigRcPtr& config,
                                                 const OcioChoice& choice);
