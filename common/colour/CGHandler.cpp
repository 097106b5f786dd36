#include "common/colour/CGHandler.h"

#include "colourGlue/QuorvaneLUTTest/QVCGFacade.h"
#include "common/colour/GradingGraph.h"
#include "common/foundations/Files.h"
#include "common/preferences/Preferences.h"

#include <cmath>

namespace
{

using Guard = std::lock_guard<std::mutex>;

struct Channels {
    float red, green, blue;
};

/// The view of one channel shows its values in all three. For grey the shader mixes the graded colours.
Channels ApplyChannelView(const Channels& values, int activeChannels)
{
    const auto [red, green, blue] = values;
    switch (activeChannels) {
    case 1:
        return {red, red, red};
    case 2:
        return {green, green, green};
    case 3:
        return {blue, blue, blue};
    default:
        return values;
    }
}

void Push1DValues(QVCGFacade& graph, const ColourSettings& colours, float displayGamma)
{
    const Channels offsets =
        ApplyChannelView({colours.offsetAll + colours.offsetRed, colours.offsetAll + colours.offsetGreen,
                          colours.offsetAll + colours.offsetBlue},
                         colours.activeChannels);
    graph.setTripleRGBValue("add", offsets.red, offsets.green, offsets.blue);
    const Channels sliders = ApplyChannelView(
        {colours.multiplierRed, colours.multiplierGreen, colours.multiplierBlue}, colours.activeChannels);
    graph.setTripleRGBValue("mult", SliderValueToFactor(sliders.red), SliderValueToFactor(sliders.green),
                            SliderValueToFactor(sliders.blue));
    graph.setDoubleValue("changeBrightnessValue", SliderValueToFactor(colours.brightness));
    graph.setDoubleValue("changeGammaValue", SliderValueToFactor(displayGamma + colours.gamma));
    graph.setDoubleValue("changeContrastValue", SliderValueToFactor(colours.contrast));
}

void Push3DValues(QVCGFacade& graph, const ColourSettings& colours)
{
    graph.setIntValue("activeChannels", colours.activeChannels);
    graph.setDoubleValue("changeSaturationValue", SliderValueToFactor(colours.saturation));
    graph.setDoubleValue("changeTintValue", colours.tint);
    graph.setIntValue("invertColourValue", colours.invert ? 1 : 0);
}

} // namespace

float SliderValueToFactor(float value)
{
    return value < 0 ? value + 1 : std::exp(value);
}

CGHandler::CGHandler() : graph(std::make_unique<QVCGFacade>()) {}

CGHandler::~CGHandler() = default;

void CGHandler::Init()
{
    const Guard guard(lock);
    if (!initialised)
        initialised = BuildGradingGraph(*graph) && Build1DLut() && Build3DLut();
}

// -- The grading

void CGHandler::SetColourSettings(const ColourSettings& colours)
{
    const Guard guard(lock);
    const std::string lutPath = std::move(current.lutPath);
    current = colours;
    current.lutPath = lutPath;
}

const ColourSettings& CGHandler::GetActive() const
{
    static const ColourSettings neutral;
    return current.enabled ? current : neutral;
}

std::string CGHandler::GetLut3DFile() const
{
    const Guard guard(lock);
    return current.lutPath;
}

bool CGHandler::SetLut3DFile(const std::string& path)
{
    const Guard guard(lock);
    if (!initialised) {
        current.lutPath = path;
        return false;
    }
    if (path == current.lutPath)
        return true;
    if (IsReadable(path) && ConnectLutFile(path) && Build3DLut()) {
        current.lutPath = path;
        return true;
    }
    current.lutPath.clear();
    return ConnectLutFile("") && Build3DLut();
}

bool CGHandler::ConnectLin2Log(bool wanted)
{
    if (wanted == hasLin2Log)
        return true;
    hasLin2Log = wanted;
    return graph->disconnect("seqNode", "prelutPlug") &&
           graph->connect("seqNode", "prelutPlug", wanted ? "lin2logNode" : "identityNode", "outRGBFnPlug");
}

bool CGHandler::ConnectLutFile(const std::string& path)
{
    // The name stays with the reader when the file is switched off, so that it need not read it again.
    if (!path.empty())
        graph->setStringValue("lut3DFilename", path);
    return graph->disconnect("seqNode3D", "lutPlug") &&
           graph->connect("seqNode3D", "lutPlug", path.empty() ? "identityNode3D" : "lut3DNode",
                          "outRGBFnPlug");
}

// -- The tables

void CGHandler::Update1DLut()
{
    const Guard guard(lock);
    if (initialised)
        Build1DLut();
}

bool CGHandler::Update3DLut()
{
    const Guard guard(lock);
    return initialised && Build3DLut();
}

bool CGHandler::Build1DLut()
{
    Push1DValues(*graph, GetActive(), Preferences::GetInstance()->BaseGamma);
    ConnectLin2Log(GetActive().linearToLog);
    if (lut1D && !graph->has1DLutChanged())
        return true;
    const auto table = std::make_shared<LutBuffer>(LutBuffer{1024, {}});
    if (!graph->compute1DLut(*table))
        return false;
    lut1D = table;
    return true;
}

bool CGHandler::Build3DLut()
{
    Push3DValues(*graph, GetActive());
    if (lut3D && !graph->has3DLutChanged())
        return true;
    const auto table = std::make_shared<LutBuffer>();
    if (!graph->compute3DLut(*table))
        return false;
    lut3D = table;
    return true;
}

std::shared_ptr<const LutBuffer> CGHandler::Get1DLut() const
{
    const Guard guard(lock);
    return lut1D;
}

std::shared_ptr<const LutBuffer> CGHandler::Get3DLut() const
{
    const Guard guard(lock);
    return lut3D;
}
