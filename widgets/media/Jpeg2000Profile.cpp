#include "widgets/media/Jpeg2000Profile.h"

#include <cstdint>

// The file is a row of boxes: the length of the whole box, its name, the content. The box "jp2h" holds boxes
// itself, one of which describes the colours.

static uint64_t ReadNumber(std::string_view bytes)
{
    uint64_t number = 0;
    for (const char byte : bytes)
        number = number << 8 | static_cast<unsigned char>(byte);
    return number;
}

/// The content of the first box with that name.
static std::string_view FindBox(std::string_view boxes, std::string_view name)
{
    constexpr size_t shortHead = 8;
    constexpr size_t longHead = 16;
    while (boxes.size() >= shortHead) {
        uint64_t length = ReadNumber(boxes.substr(0, 4));
        const size_t head = length == 1 ? longHead : shortHead; // too long for the usual place
        if (length == 1)
            length = ReadNumber(boxes.substr(shortHead, 8));
        if (length == 0)
            length = boxes.size(); // the last one
        if (length < head || length > boxes.size())
            return {};
        if (boxes.substr(4, 4) == name)
            return boxes.substr(head, length - head);
        boxes.remove_prefix(length);
    }
    return {};
}

std::string_view ReadJpeg2000Profile(std::string_view file)
{
    constexpr size_t head = 3; // the kind of the description, and two bytes without use
    const std::string_view colours = FindBox(FindBox(file, "jp2h"), "colr");
    const bool isProfile = colours.size() > head && (colours[0] == 2 || colours[0] == 3);
    return isProfile ? colours.substr(head) : std::string_view();
}
