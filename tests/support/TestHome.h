#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

/// An empty home folder for one test, with all folders that the program keeps its files in. Gone afterwards.
class TestHome
{
public:
    TestHome()
    {
        path = (std::filesystem::temp_directory_path() / "quorvane-home-XXXXXX").string();
        if (!mkdtemp(path.data()))
            std::abort();
        setenv("HOME", path.c_str(), 1);
        for (const auto& [variable, folder] :
             {std::pair("XDG_CONFIG_HOME", "config"), std::pair("XDG_DATA_HOME", "data"),
              std::pair("XDG_RUNTIME_DIR", "runtime"), std::pair("XDG_CONFIG_DIRS", "system")}) {
            std::filesystem::create_directory(*this / folder);
            std::filesystem::permissions(*this / folder, std::filesystem::perms::owner_all);
            setenv(variable, (*this / folder).c_str(), 1);
        }
    }
    ~TestHome()
    {
        std::error_code error;
        std::filesystem::remove_all(path, error);
    }
    TestHome(const TestHome&) = delete;
    TestHome& operator=(const TestHome&) = delete;

    std::string operator/(const std::string& name) const { return path + "/" + name; }

    std::string GetSettingsFile() const { return *this / "config/quorvane/settings"; }

    void Put(const std::string& name, const std::string& content) const
    {
        std::filesystem::create_directories(std::filesystem::path(*this / name).parent_path());
        std::ofstream(*this / name, std::ios::binary) << content;
    }
    static std::string Slurp(const std::string& path)
    {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

private:
    std::string path;
};
