#pragma once

#include <cstdio>
#include <string>

/// All that the shell command prints: for letting another program judge a file that ours has written.
inline std::string GetCommandOutput(const std::string& command)
{
    std::string output;
    if (FILE* const pipe = popen(command.c_str(), "r")) {
        char buffer[65536];
        while (const size_t count = std::fread(buffer, 1, sizeof buffer, pipe))
            output.append(buffer, count);
        pclose(pipe);
    }
    return output;
}
