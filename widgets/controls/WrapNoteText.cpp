#include "widgets/controls/WrapNoteText.h"

#include <algorithm>
#include <utility>

std::vector<std::string> WrapNoteText(std::string_view text, int width,
                                      const std::function<int(const std::string&)>& measure, size_t mostLines)
{
    std::vector<std::string> lines;
    std::string line;
    int lineWidth = 0;
    const auto closeLine = [&] {
        lines.push_back(std::exchange(line, {}));
        lineWidth = 0;
    };
    for (size_t start = 0; !text.empty() && start <= text.size() && lines.size() < mostLines;) {
        const size_t end = std::min(text.find_first_of(" \n\t\r", start), text.size());
        const std::string word = std::string(text.substr(start, end - start)) + ' ';
        const int wordWidth = measure(word);
        if (!line.empty() && lineWidth + wordWidth > width)
            closeLine();
        line += word;
        lineWidth += wordWidth;
        if (end == text.size() || text[end] == '\n')
            closeLine();
        start = end + 1;
    }
    lines.resize(std::min(lines.size(), mostLines));
    return lines;
}
