#include "common/foundations/NumberedNames.h"

#include "common/foundations/ComposeText.h"

#include <algorithm>

static size_t FindExtension(const std::string& name)
{
    return std::min(name.rfind('.'), name.size());
}

std::string NumberName(const std::string& name, int number)
{
    const size_t dot = FindExtension(name);
    return number == 1 ? name : name.substr(0, dot) + " (" + std::to_string(number) + ")" + name.substr(dot);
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
