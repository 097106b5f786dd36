// The stored settings, one row each: how they are written as texts and read back, and what follows from a
// change.
#pragma once

#include "common/preferences/ApplicationPreferences.h"
#include "common/preferences/IPreferencesStore.h"

#include <string>
#include <variant>
#include <vector>

class PasswordCipher;

/// What the session window has to do at once when a setting has changed.
enum class Affects {
    Nothing,         ///< it is looked at when it is needed
    Views,           ///< what the picture, the lists or the menus show
    TimersAndLayout, ///< autosave, screen saver, vertical sync, classic interface
    Colours,         ///< of the picture, and so of saved frames
    SavedFrames,     ///< those with drawings have to be saved again
    ExportFolder,    ///< the session takes another one
};

template <class... Value> using FieldOf = std::variant<Value ApplicationPreferences::*...>;
using PreferenceField =
    FieldOf<bool, int, uint32_t, float, std::string, AutoSaveCopies, FrameFormat, PdfQuality, PlaylistView,
            TimeDisplay, StereoLayout, StereoAspect, StereoEyes, FloatRenderType>;

Affects WhatFollows(const PreferenceField& field);

/// What is absent, damaged or out of range keeps its value, so hand in a fresh record.
void ReadPreferences(const PreferenceTexts& texts, PasswordCipher& cipher, ApplicationPreferences& record);

/// Replaces what `texts` holds of the record and leaves everything else.
void WritePreferences(const ApplicationPreferences& record, PasswordCipher& cipher, PreferenceTexts& texts);

/// A list is stored as its count and one numbered text for each element; a missing one reads as an
/// empty text.
std::vector<std::string> ReadTextList(const PreferenceTexts& texts, const std::string& countKey,
                                      const std::string& elementKey);
void WriteTextList(const std::vector<std::string>& list, const std::string& countKey,
                   const std::string& elementKey, PreferenceTexts& texts);

/// All keys that begin so: the elements of a list, or a group.
void ErasePreferences(PreferenceTexts& texts, const std::string& begin);
