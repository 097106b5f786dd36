#pragma once

#include "tests/support/TestFolder.h"

#include <cstdlib>
#include <filesystem>
#include <string>
#include <utility>

/// An empty home folder for one test, with all folders that the program keeps its files in. Gone afterwards.
class TestHome : public TestFolder
{
public:
    TestHome()
    {
        setenv("HOME", GetPath().c_str(), 1);
        for (const auto& [variable, folder] :
             {std::pair("XDG_CONFIG_HOME", "config"), std::pair("XDG_DATA_HOME", "data"),
              std::pair("XDG_RUNTIME_DIR", "runtime"), std::pair("XDG_CONFIG_DIRS", "system")}) {
            std::filesystem::create_directory(*this / folder);
            std::filesystem::permissions(*this / folder, std::filesystem::perms::owner_all);
            setenv(variable, (*this / folder).c_str(), 1);
        }
    }

    std::string GetSettingsFile() const { return *this / "config/quorvane/settings"; }
};
