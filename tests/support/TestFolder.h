#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

/// A folder of its own for one test, gone afterwards.
class TestFolder
{
public:
    TestFolder()
    {
        path = (std::filesystem::temp_directory_path() / "quorvane-test-XXXXXX").string();
        if (!mkdtemp(path.data()))
            std::abort();
    }
    ~TestFolder()
    {
        std::error_code error;
        std::filesystem::remove_all(path, error);
    }
    TestFolder(const TestFolder&) = delete;
    TestFolder& operator=(const TestFolder&) = delete;

    std::string operator/(const std::string& name) const { return path + "/" + name; }
    const std::string& GetPath() const { return path; }

    /// Writes a file, and the folders on its way, without the functions under test. Gives its path.
    std::string Put(const std::string& name, const std::string& content) const
    {
        std::filesystem::create_directories(std::filesystem::path(*this / name).parent_path());
        std::ofstream(*this / name, std::ios::binary) << content;
        return *this / name;
    }

    static std::string Slurp(const std::string& path)
    {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

private:
    std::string path;
};
