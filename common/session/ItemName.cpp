#include "common/session/ItemName.h"

#include "common/foundations/Text.h"

std::string ToItemName(std::string_view text)
{
    const std::string name = LocalFileName(text);
    const std::string_view shot = text.substr(0, text.find_last_of("/\\"));
    const bool isOfShot = shot.size() < text.size() && text[shot.size()] == '\\' && !name.empty() &&
                          !shot.empty() && !shot.ends_with(':') && LocalFileName(shot) == shot;
    return isOfShot ? std::string(shot) + "\\" + name : name;
}
