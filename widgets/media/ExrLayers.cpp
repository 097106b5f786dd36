#include "widgets/media/ExrLayers.h"

#include "common/foundations/Text.h"

#include <algorithm>

static const std::string defaultName = "Default";
static const std::vector<std::string> luminanceAndChroma = {"Y", "RY", "BY"};

static bool Has(const std::vector<std::string>& channels, const std::string& name)
{
    return std::find(channels.begin(), channels.end(), name) != channels.end();
}

static std::string GetLayerName(const std::string& channel, bool hasChroma)
{
    const bool isColour = channel.size() == 1 && std::string("RGBrgb").find(channel) != std::string::npos;
    if (isColour || (hasChroma && Has(luminanceAndChroma, channel)))
        return defaultName;
    return channel.substr(0, channel.find('.'));
}

/// At most four of a layer's channels, which come in the order of the header.
static std::vector<std::string> ChooseChannels(std::vector<std::string> channels)
{
    // All passes may have one name in front, and be one layer.
    std::stable_partition(channels.begin(), channels.end(), IsOfFinishedPicture);
    for (const std::string letters : {"RGBA", "rgba", "XYZW", "xyzw"}) {
        for (const std::string& channel : channels) {
            const std::string stem = channel.substr(0, channel.size() - 1);
            if (channel.back() != letters[0] || !Has(channels, stem + letters[1]) ||
                !Has(channels, stem + letters[2]))
                continue;
            std::vector<std::string> colours = {channel, stem + letters[1], stem + letters[2]};
            if (Has(channels, stem + letters[3]))
                colours.push_back(stem + letters[3]);
            return colours;
        }
    }
    // The header is in alphabetical order, which turned round is red, green, blue and alpha.
    if (!HasAxes(channels))
        std::reverse(channels.begin(), channels.end());
    if (channels.size() > 4)
        channels.resize(3);
    return channels;
}

void AddExrLayers(std::vector<ExrLayer>& layers, int part, const std::string& partName,
                  const std::vector<std::string>& channels)
{
    const bool hasChroma =
        part == 0 && std::all_of(luminanceAndChroma.begin(), luminanceAndChroma.end(),
                                 [&](const std::string& name) { return Has(channels, name); });
    std::vector<ExrLayer> found;
    for (const std::string& channel : channels) {
        const std::string name = GetLayerName(channel, hasChroma);
        auto layer =
            std::find_if(found.begin(), found.end(), [&](const ExrLayer& each) { return each.name == name; });
        if (layer == found.end())
            layer = found.insert(name == defaultName ? found.begin() : found.end(), {name, {}, part});
        layer->channels.push_back(channel);
    }
    for (ExrLayer& layer : found) {
        layer.channels = ChooseChannels(std::move(layer.channels));
        const bool isTaken = std::any_of(layers.begin(), layers.end(),
                                         [&](const ExrLayer& each) { return each.name == layer.name; });
        if (part > 0 && layer.name == defaultName)
            layer.name = partName;
        else if (isTaken)
            layer.name = partName + "." + layer.name;
        layers.push_back(std::move(layer));
    }
}

bool HasAxes(const std::vector<std::string>& channels)
{
    return std::all_of(channels.begin(), channels.end(), [](const std::string& channel) {
        const std::string letter = channel.substr(channel.rfind('.') + 1);
        return letter.size() == 1 && std::string("XYZUVWxyzuvw").find(letter) != std::string::npos;
    });
}

bool IsOfFinishedPicture(const std::string& channel)
{
    const std::string name = "." + StringToLower(channel);
    const auto isIn = [&](const char* part) { return name.find(part) != std::string::npos; };
    return isIn(".combined.") || isIn(".image.") || isIn(".beauty.") || isIn(".rgba.");
}

bool IsLuminanceAndChroma(const ExrLayer& layer)
{
    return layer.channels == luminanceAndChroma;
}
