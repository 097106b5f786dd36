#pragma once

#include "common/documents/SessionFileContent.h"

#include <map>
#include <string>

/// The files of a saved session by the fingerprints that they had then.
using SavedMedia = std::map<std::string, std::string>;

/// A film may have been rendered again since its session was saved, and is known by its new fingerprint. What
/// names it by the old one, a link or a sequence, is made to follow. Any thread; reads the named files.
void FollowRenderedMedia(SessionFileContent::Item& item, const SavedMedia& media);
