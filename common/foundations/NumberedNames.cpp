#include "common/foundations/NumberedNames.h"

#include "common/foundations/ComposeText.h"
#include "common/foundations/Text.h"

#include <algorithm>
#include <climits>

static size_t FindExtension(const std::string& name)
{
    return std::min(name.rfind('.'), name.size());
}

std::string NumberName(const std::string& name, int number)
{
    if (number == 1)
        return name;
    constexpr size_t longestName = NAME_MAX;
    const size_t dot = FindExtension(name);
    const std::string ending = " (" + std::to_string(number) + ")" + name.substr(dot);
    return CutToLength(name, std::min(dot, longestName - std::min(longestName, ending.size()))) + ending;
}

bool IsNamedFor(const std::string& itemName, const std::string& fileName)
{
    if (IsSameName(itemName, fileName))
        return true;
    const size_t dot = FindExtension(fileName), number = fileName.rfind(" (", dot);
    return number != std::string::npos && fileName.find_first_not_of("0123456789", number + 2) == dot - 1 &&
           fileName[dot - 1] == ')' &&
           IsSameName(itemName, fileName.substr(0, number) + fileName.substr(dot));
}
