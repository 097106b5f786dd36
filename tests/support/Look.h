#pragma once

#include "tests/support/Windows.h"
#include "widgets/controls/Texts.h"

#include <cstdlib>
#include <string>

/// With LOOK=FOLDER in the environment the window is kept there as a picture, to look at.
inline void Look(wxWindow& window, const char* name)
{
    if (const char* folder = std::getenv("LOOK")) {
        RunFor(400);
        Grab(window).SaveFile(ToWx(std::string(folder) + "/" + name + ".png"), wxBITMAP_TYPE_PNG);
    }
}
