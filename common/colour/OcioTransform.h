#pragma once

#include "common/colour/DisplayLut.h"

#include <OpenColorIO/OpenColorIO.h>

#include <memory>
#include <string>

/// The way from an item's colours to the eye, by the names of a configuration.
struct OcioChoice {
    std::string colourSpace, display, view;
    std::string look; ///< takes the place of the view's own looks; empty leaves them
};

/// Null when the transform changes nothing. Throws with the reason when the configuration cannot make it. May
/// read the configuration's files.
std::shared_ptr<const DisplayLut> MakeDisplayLut(const OCIO_NAMESPACE::ConstConfigRcPtr& config,
                                                 const OcioChoice& choice);
