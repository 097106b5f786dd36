#pragma once

#include <string>
#include <vector>

/// Arguments or an environment as the functions that start programs take them, with a null pointer at the
/// end.
inline std::vector<char*> ToPointers(std::vector<std::string>& texts)
{
    std::vector<char*> pointers;
    for (std::string& text : texts)
        pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}
