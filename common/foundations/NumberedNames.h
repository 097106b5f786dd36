// Names of downloads. Items may have the same name, but not the same file: the second one's becomes
// "clip (2).mov" beside "clip.mov", then "clip (3).mov" and so on.
#pragma once

#include <string>

/// The item's name itself for number 1.
std::string NumberName(const std::string& name, int number);
/// With any number: browsers and mail programs call the second file "clip (1).mov".
std::string AddNumber(const std::string& name, int number);
std::string WithoutNumber(const std::string& name);
/// Whether a file of that name may be the download of an item with this one.
bool IsNamedFor(const std::string& itemName, const std::string& fileName);
