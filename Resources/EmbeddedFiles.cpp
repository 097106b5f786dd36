/*
 * Looks a path up in the table of built-in files, entry by entry, ignoring the case of ASCII
 * letters.
 */
#include "Resources/EmbeddedFiles.h"

#include "Resources/EmbeddedTable.h"

#include <algorithm>
#include <span>

static bool EqualIgnoringCase(std::string_view a, std::string_view b)
{
    auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 'a' - 'A') : c; };
    return std::ranges::equal(a, b, {}, lower, lower);
}

std::string_view FindData(std::string_view path)
{
    // Only one "../" is taken off: "../../a.png" is looked up as "../a.png".
    if (path.starts_with("../"))
        path.remove_prefix(3);
    for (const EmbeddedFile& file : std::span(embeddedFiles, embeddedFileCount))
        if (EqualIgnoringCase(file.name, path))
            return {file.begin, file.end};
    return {};
}
