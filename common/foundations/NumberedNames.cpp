/*
 * Puts a number in brackets before the extension, which begins at the last dot, and takes it off
 * again to match a file with its item.
 */
#include "common/foundations/NumberedNames.h"

#include "common/foundations/ComposeText.h"
#include "common/foundations/Text.h"

#include <algorithm>
#include <climits>

static size_t FindExtension(const std::string& name)
{
    return std::min(name.rfind('.'), name.size());
}

std::string AddNumber(const std::string& name, int number)
{
    constexpr size_t longestName = NAME_MAX;
    const size_t dot = FindExtension(name);
    const std::string ending = " (" + std::to_string(number) + ")" + name.substr(dot);
    // The stem is cut, not the number or the extension: with a limit of 255, " (2).mov" takes 8
    // and leaves 247. The inner min keeps the subtraction from wrapping below zero.
    return CutToLength(name, std::min(dot, longestName - std::min(longestName, ending.size()))) + ending;
}

std::string NumberName(const std::string& name, int number)
{
    return number == 1 ? name : AddNumber(name, number);
}

std::string WithoutNumber(const std::string& name)
{
    const size_t dot = FindExtension(name), number = name.rfind(" (", dot);
    // In "clip (2).mov" dot is 8 and number is 4; from 6 on, the first character that is no digit
    // is the bracket at 7, which is dot - 1.
    const bool isNumbered = number != std::string::npos && name[dot - 1] == ')' &&
                            name.find_first_not_of("0123456789", number + 2) == dot - 1;
    return isNumbered ? name.substr(0, number) + name.substr(dot) : name;
}

bool IsNamedFor(const std::string& itemName, const std::string& fileName)
{
    return IsSameName(itemName, fileName) || IsSameName(itemName, WithoutNumber(fileName));
}
