// How the record of all settings is written as texts, and read back.
#pragma once

#include "common/preferences/IPreferencesStore.h"

#include <string>
#include <vector>

struct ApplicationPreferences;
class PasswordCipher;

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
