#pragma once

#include <map>
#include <string>
#include <vector>

struct MovieListEntry;

/// Items with one file name, and the smaller copies of them on this computer. Only their folders tell these
/// apart: films often have one name in a folder for each shot or version, "sh110/comp.mov" and
/// "sh120/comp.mov". Nobody would notice that somebody looks at another one than everybody else, so a copy
/// that fits several films equally well belongs to none. Nothing but names is looked at. Any thread.
class Namesakes
{
public:
    struct Copy {
        std::string path;
        int likeness; ///< how well its folders fit, see CountSharedNames
    };

    Namesakes() = default;
    Namesakes(const std::vector<MovieListEntry>& items, const std::vector<std::string>& paths);

    std::vector<Copy> GetCopiesOf(const MovieListEntry& item) const;

private:
    std::map<int, std::vector<Copy>> copies; ///< by the items' serials
};

/// How many names in its path, or parts of them, a copy has in common with the film's, on whatever level. -1
/// when they are those of another shot or version.
int CountSharedNames(const std::string& film, const std::string& copy);
int CountSharedNames(const MovieListEntry& item, const std::string& copy);
