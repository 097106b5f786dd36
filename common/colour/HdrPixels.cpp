#include "common/colour/HdrPixels.h"

#include "common/colour/OcioInterface.h"
#include "common/colour/OcioTransform.h"
#include "common/foundations/Log.h"

#include <exception>
#include <map>
#include <string>

namespace OCIO = OCIO_NAMESPACE;

/// Making one takes several times as long as using it.
static OCIO::ConstCPUProcessorRcPtr GetProcessor(const std::string& colourSpace)
{
    static auto& made = *new std::map<std::string, OCIO::ConstCPUProcessorRcPtr>;
    const std::unique_lock alone = LockOptimising();
    OCIO::ConstCPUProcessorRcPtr& processor = made[colourSpace];
    if (!processor) {
        const OCIO::ConstConfigRcPtr config = OCIO::Config::CreateFromFile(GetInstalledConfigPath().c_str());
        processor = config->getProcessor(colourSpace.c_str(), "sRGB")
                        ->getOptimizedCPUProcessor(OCIO::BIT_DEPTH_UINT8, OCIO::BIT_DEPTH_UINT8,
                                                   OCIO::OPTIMIZATION_DEFAULT);
    }
    return processor;
}

void ConvertHdrPixels(std::string_view colourSpace, const BgrPixels& pixels)
try {
    OCIO::PackedImageDesc image(pixels.data, pixels.width, pixels.height, OCIO::CHANNEL_ORDERING_BGR,
                                OCIO::BIT_DEPTH_UINT8, 1, 3, pixels.pitch);
    GetProcessor(std::string(colourSpace))->apply(image);
} catch (const std::exception& error) {
    LogLine(error.what());
}
