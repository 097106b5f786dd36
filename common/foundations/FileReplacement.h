#pragma once

#include <string>
#include <string_view>

/// The new content of a file. It is written to a sibling, which takes the file's place when all of it has
/// reached the disk; until then, and after any failure, the old file stands there.
class FileReplacement
{
public:
    /// A new file gets `mode` as far as the user's mask allows. An existing one keeps its own, except for
    /// 0600: such a file is for this user only afterwards.
    explicit FileReplacement(const std::string& path, unsigned mode = 0666);
    ~FileReplacement(); ///< takes back what was not finished
    FileReplacement(const FileReplacement&) = delete;
    FileReplacement& operator=(const FileReplacement&) = delete;

    bool Write(std::string_view data);
    bool Finish(); ///< false when any step has failed

private:
    std::string target;
    std::string sibling;
    int file = -1;
    bool failed = false;
};
