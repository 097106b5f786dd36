// grading-tables [FIELD=VALUE...]
// Prints the tables that the display shaders get for a grading, one entry a line: its place, then red, green,
// blue and alpha. The fields are those of the grading, such as gamma=0.5 contrast=-0.3 activeChannels=4
// lutPath=film.cube.
#include "colourGlue/QuorvaneLUTTest/LutBuffer.h"
#include "common/colour/CGHandler.h"
#include "common/foundations/Text.h"

#include <cstdio>
#include <map>

namespace
{

// Looks the name up among the numbers, then the switches, then tries activeChannels; an unknown
// name gives false and changes nothing. The maps hold pointers into colours, so a hit writes
// straight into the caller's grading, and they are built anew for each call because another
// grading has other addresses.
bool SetNumber(ColourSettings& colours, const std::string& field, float value)
{
    const std::map<std::string, float*> numbers = {
        {"offsetAll", &colours.offsetAll},
        {"offsetRed", &colours.offsetRed},
        {"offsetGreen", &colours.offsetGreen},
        {"offsetBlue", &colours.offsetBlue},
        {"multiplierRed", &colours.multiplierRed},
        {"multiplierGreen", &colours.multiplierGreen},
        {"multiplierBlue", &colours.multiplierBlue},
        {"saturation", &colours.saturation},
        {"tint", &colours.tint},
        {"brightness", &colours.brightness},
        {"gamma", &colours.gamma},
        {"contrast", &colours.contrast},
    };
    const std::map<std::string, bool*> switches = {
        {"linearToLog", &colours.linearToLog}, {"invert", &colours.invert}, {"enabled", &colours.enabled}};
    // A switch is on for any value but 0, so invert=0.5 turns it on. activeChannels drops the
    // fraction: 4.9 counts as 4.
    if (const auto found = numbers.find(field); found != numbers.end())
        *found->second = value;
    else if (const auto flag = switches.find(field); flag != switches.end())
        *flag->second = value != 0;
    else if (field == "activeChannels")
        colours.activeChannels = static_cast<ColourChannels>(value);
    else
        return false;
    return true;
}

bool SetField(ColourSettings& colours, const std::string& argument)
{
    // The first equals sign parts name and value, so a path may hold more of them:
    // lutPath=a=b.cube gives the path a=b.cube.
    const size_t equals = argument.find('=');
    if (equals == std::string::npos)
        return false;
    const std::string field = argument.substr(0, equals), text = argument.substr(equals + 1);
    if (field == "lutPath") {
        colours.lutPath = text;
        return true;
    }
    double value = 0;
    // SetNumber is reached only if the whole parse succeeded, so text that is no number leaves the
    // grading as it was.
    return ParseNumber(text, value) && SetNumber(colours, field, static_cast<float>(value));
}

// An entry is four floats in a row, so entry 2 starts at data[8]. The index is not checked here;
// the loops in PrintTables keep it below the number of entries.
void PrintEntry(const LutBuffer& table, size_t index)
{
    const float* const entry = &table.data[index * 4];
    std::printf("  %.6f %.6f %.6f  %.6f\n", entry[0], entry[1], entry[2], entry[3]);
}

void PrintTables(const LutBuffer& lut1D, const LutBuffer& lut3D)
{
    std::printf("1-D, %u entries\n", lut1D.size);
    for (uint32_t i = 0; i < lut1D.size; ++i) {
        std::printf("%4u", i);
        PrintEntry(lut1D, i);
    }
    // For the 3-D table size is the length of one side, not the number of entries as for the 1-D
    // one, so the loop runs to its cube.
    const uint32_t side = lut3D.size;
    std::printf("3-D, %u points on each side: red, green, blue\n", side);
    for (uint32_t i = 0; i < side * side * side; ++i) {
        // Red runs fastest and blue slowest. With a side of 2, entry 6 is red 0, green 1, blue 1.
        std::printf("%2u %2u %2u", i % side, i / side % side, i / side / side);
        PrintEntry(lut3D, i);
    }
}

} // namespace

// Exit codes: 2 for an argument that is no field, 1 if the tables could not be made, 0 after
// printing. Errors go to stderr, and the tables are printed last, so stdout stays empty on
// failure.
int main(int argumentCount, char** arguments)
{
    ColourSettings colours;
    for (int i = 1; i < argumentCount; ++i) {
        if (!SetField(colours, arguments[i])) {
            std::fprintf(stderr, "not a field of a grading with its value: %s\n", arguments[i]);
            return 2;
        }
    }
    CGHandler handler;
    handler.Init();
    handler.SetColourSettings(colours);
    handler.Update1DLut();
    handler.Update3DLut();
    // The path that the handler reports afterwards is compared too, so a file that it did not take
    // over counts as a failure even if the call returned true.
    if (!handler.SetLut3DFile(colours.lutPath) || handler.GetLut3DFile() != colours.lutPath) {
        std::fprintf(stderr, "no table could be made\n");
        return 1;
    }
    PrintTables(*handler.Get1DLut(), *handler.Get3DLut());
    return 0;
}
