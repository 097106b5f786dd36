#pragma once

#include <memory>

class DisplayStore;
class IDisplayEntry;

/// What the store lacks of a drawing that was saved: mostly all of it or nothing, and then null is given.
///
/// When the connection breaks in the middle of a stroke, the others have its beginning. The rest comes as a
/// stroke of its own, from where they have lost it: what they have drawn or erased since then stays as it is.
/// A text box of which they have the beginning of the text comes whole. It is there already: only its text is
/// to be taken.
std::unique_ptr<IDisplayEntry> TakeMissingPart(const DisplayStore& store,
                                               std::unique_ptr<IDisplayEntry> saved);
