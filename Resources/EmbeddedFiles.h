// The files that are built into the program: pictures, fonts and legal texts. Which ones is said in
// Images/Generated.cmake and Resources/Generated.cmake.
#pragma once

#include <string_view>

/// The bytes of "Images/start.png" or "Resources/Arial.ttf"; "../" in front and the case of letters don't
/// matter. They stay valid until the program ends. A file that doesn't exist has a null `data()`; telling
/// about it is up to the caller. Any thread.
std::string_view FindData(std::string_view path);
