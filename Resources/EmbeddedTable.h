// What the build makes of the embedded files. For FindData alone.
#pragma once

#include <cstddef>

struct EmbeddedFile {
    const char* name;
    const char* begin;
    const char* end;
};

extern const EmbeddedFile embeddedFiles[];
extern const std::size_t embeddedFileCount;
