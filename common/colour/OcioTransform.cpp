#include "common/colour/OcioTransform.h"

#include <OpenColorIO/OpenColorAppHelpers.h>

#include <exception>
#include <string_view>

namespace OCIO = OCIO_NAMESPACE;

namespace
{

/// An item's look comes between its colour space and the view, in the place of the view's own looks.
OCIO::ConstProcessorRcPtr MakeProcessor(const OCIO::ConstConfigRcPtr& config, const OcioChoice& choice)
{
    const auto toDisplay = OCIO::DisplayViewTransform::Create();
    toDisplay->setSrc(choice.colourSpace.c_str());
    toDisplay->setDisplay(choice.display.c_str());
    toDisplay->setView(choice.view.c_str());
    const auto pipeline = OCIO::LegacyViewingPipeline::Create();
    pipeline->setDisplayViewTransform(toDisplay);
    pipeline->setLooksOverrideEnabled(!choice.look.empty());
    pipeline->setLooksOverride(choice.look.c_str());
    return pipeline->getProcessor(config);
}

void Fill(DisplayLut::Table& table, const char* sampler, OCIO::Interpolation filter, const float* values)
{
    table.sampler = sampler;
    table.filtered = filter != OCIO::INTERP_NEAREST;
    table.values.assign(values, values + size_t(table.width) * table.height * table.depth * table.channels);
}

/// Curves for each channel. Long ones are folded into rows.
DisplayLut::Table CopyCurves(const OCIO::GpuShaderDesc& shader, unsigned index)
{
    const char *name = nullptr, *sampler = nullptr;
    unsigned width = 0, height = 0;
    OCIO::GpuShaderDesc::TextureType channels{};
    OCIO::Interpolation filter{};
    const float* values = nullptr;
    shader.getTexture(index, name, sampler, width, height, channels, filter);
    shader.getTextureValues(index, values);
    DisplayLut::Table table;
    const std::string_view text = shader.getShaderText();
    table.dimensions = text.find(std::string("sampler2D ") + sampler) != text.npos ? 2 : 1;
    table.width = static_cast<int>(width);
    table.height = static_cast<int>(height);
    table.channels = channels == OCIO::GpuShaderDesc::TEXTURE_RED_CHANNEL ? 1 : 3;
    Fill(table, sampler, filter, values);
    return table;
}

DisplayLut::Table CopyCube(const OCIO::GpuShaderDesc& shader, unsigned index)
{
    const char *name = nullptr, *sampler = nullptr;
    unsigned side = 0;
    OCIO::Interpolation filter{};
    const float* values = nullptr;
    shader.get3DTexture(index, name, sampler, side, filter);
    shader.get3DTextureValues(index, values);
    DisplayLut::Table table;
    table.dimensions = 3;
    table.width = table.height = table.depth = static_cast<int>(side);
    Fill(table, sampler, filter, values);
    return table;
}

} // namespace

std::unique_lock<std::mutex> LockOptimising()
{
    static std::mutex optimising;
    return std::unique_lock(optimising);
}

// The library could also bake all steps into one cube. That is off by many levels in the shadows and cuts
// values above 1 off, so each step keeps its own formula or table.
std::shared_ptr<const DisplayLut> MakeDisplayLut(const OCIO::ConstConfigRcPtr& config,
                                                 const OcioChoice& choice)
try {
    const auto withoutUniforms =
        OCIO::OptimizationFlags(OCIO::OPTIMIZATION_DEFAULT | OCIO::OPTIMIZATION_NO_DYNAMIC_PROPERTIES);
    const OCIO::ConstProcessorRcPtr whole = MakeProcessor(config, choice); // reads files
    std::unique_lock alone = LockOptimising();
    const OCIO::ConstGPUProcessorRcPtr processor = whole->getOptimizedGPUProcessor(withoutUniforms);
    alone.unlock();
    if (processor->isNoOp())
        return nullptr;
    OCIO::GpuShaderDescRcPtr shader = OCIO::GpuShaderDesc::CreateShaderDesc();
    shader->setLanguage(OCIO::GPU_LANGUAGE_GLSL_1_3);
    shader->setFunctionName("OCIODisplay");
    processor->extractGpuShaderInfo(shader);

    const auto lut = std::make_shared<DisplayLut>();
    lut->shaderText = shader->getShaderText();
    for (unsigned index = 0; index < shader->getNumTextures(); ++index)
        lut->tables.push_back(CopyCurves(*shader, index));
    for (unsigned index = 0; index < shader->getNum3DTextures(); ++index)
        lut->tables.push_back(CopyCube(*shader, index));
    return lut;
} catch (const std::exception&) {
    OCIO::ClearAllCaches(); // else a table whose disk was away would be missing until the program ends
    throw;
}
