#include "widgets/movie/PictureShader.h"

#include "common/colour/OcioInterface.h"
#include "common/graphics/GlFunctions.h"
#include "widgets/movie/FrameTexture.h"
#include "widgets/movie/RenderHooks.h"
#include "widgets/movie/RenderScene.h"

#include <cmath>
#include <iterator>
#include <memory>
#include <numbers>
#include <optional>

namespace
{

/// The item's grading, without what has no effect in the shader.
ColourSettings GetShownColours(const ShownItem& item)
{
    ColourSettings colours = item.colours.enabled ? item.colours : ColourSettings();
    colours.lutPath.clear();
    colours.colourRange = ColourRange_AsInFile;
    colours.applyColourGradingLUTToAllMovies = colours.applyColourGradingChangesToAllMovies = false;
    return colours;
}

/// From the samples of the planes, 0 to 1, and a 1: one row each for red, green and blue.
std::array<float, 12> GetYuvToRgb(const MediaFrameBuffer::YuvCoding& coding)
{
    const float red = coding.redWeight;
    const float blue = coding.blueWeight;
    const float green = 1 - red - blue;
    const float luma = coding.fullRange ? 1 : 255.0f / 219;
    const float chroma = 2 * (coding.fullRange ? 1 : 255.0f / 224);
    const float black = coding.fullRange ? 0 : 16.0f / 255;
    const float colourless = 128.0f / 255;
    const float shares[3][2] = {
        {0, 1 - red}, {-(1 - blue) * blue / green, -(1 - red) * red / green}, {1 - blue, 0}};
    std::array<float, 12> matrix{};
    float* row = matrix.data();
    for (const auto& [u, v] : shares) {
        row[0] = luma;
        row[1] = u * chroma;
        row[2] = v * chroma;
        row[3] = -luma * black - (u + v) * chroma * colourless;
        row += 4;
    }
    return matrix;
}

void SetPlanes(unsigned program, const RenderPass& pass, const FrameTexture& frame)
{
    const GLint filter = pass.pixelExact && !frame.IsReduced() ? GL_NEAREST : GL_LINEAR;
    for (const int plane : {1, 2}) {
        glActiveTexture(GL_TEXTURE0 + plane);
        glBindTexture(GL_TEXTURE_2D, frame.GetTexture(plane));
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    }
    glActiveTexture(GL_TEXTURE0);
    const QVPoint<float> scale = frame.GetChromaScale();
    glUniform2f(glGetUniformLocation(program, "chromaScale"), scale.x, scale.y);
    glUniformMatrix4x3fv(glGetUniformLocation(program, "yuvToRgb"), 1, GL_TRUE,
                         GetYuvToRgb(frame.GetYuvCoding()).data());
}

/// Nothing when the screen has to be without it for now.
std::optional<OcioInterface::Lut> GetTransform(const RenderPass& pass, const FrameTexture& frame)
{
    if (!pass.scene.coloursShown)
        return OcioInterface::Lut();
    OcioInterface& ocio = GetOcioConfiguration();
    const std::string colourSpace =
        ocio.GetColourSpaceOfFrame(pass.item.ocioColourSpace, frame.GetHdrColourSpace());
    if (pass.scene.waitsForColours)
        return ocio.GetDisplayLut(colourSpace, pass.item.ocioLook);
    return ocio.TryGetDisplayLut(colourSpace, pass.item.ocioLook);
}

} // namespace

void PictureShader::Draw(const RenderPass& pass, const FrameTexture& frame,
                         const std::function<void()>& drawShape)
{
    const bool planar = frame.GetFormat() == MediaFrameBuffer::Format::Yuv;
    const std::optional<OcioInterface::Lut> transform =
        failed ? OcioInterface::Lut() : GetTransform(pass, frame);
    if (!transform) {
        awaited = true;
        return;
    }
    const unsigned program = failed ? 0 : UseProgram(pass, planar, *transform);
    if (program == 0) {
        if (!planar)
            drawShape();
        return;
    }
    if (planar)
        SetPlanes(program, pass, frame);
    drawShape();
    glUseProgram(0);
}

/// 0 when none is needed or there is none.
unsigned PictureShader::UseProgram(const RenderPass& pass, bool planar, const OcioInterface::Lut& transform)
{
    // Colours may be switched off while a film is open, whose frames go on coming in planes.
    ShaderSteps steps{.planar = planar};
    if (pass.scene.coloursShown)
        steps.graded = pass.scene.displayGamma != 0 || GetShownColours(pass.item) != ColourSettings();
    for (auto each = programs.begin(); each != programs.end();) {
        const bool isOutdated = each->second.IsOutdated();
        if (isOutdated)
            each->second.Release();
        each = isOutdated ? programs.erase(each) : std::next(each);
    }
    if (!transform && steps == ShaderSteps())
        return 0;

    const unsigned program = programs.try_emplace(transform.get(), transform).first->second.Use(steps);
    failed = program == 0;
    if (program != 0 && steps.graded)
        SetGrading(program, pass);
    return program;
}

void PictureShader::SetGrading(unsigned program, const RenderPass& pass)
{
    const ColourSettings colours = GetShownColours(pass.item);
    Grading& grading = gradings[pass.scene.layout.compare ? pass.pass : 0];
    grading.handler.Init();
    grading.handler.SetColourSettings(colours);
    grading.handler.Update1DLut();
    glActiveTexture(GL_TEXTURE0 + DisplayPrograms::gradingUnit);
    glBindTexture(GL_TEXTURE_1D, grading.textures.Get1D(grading.handler));
    glActiveTexture(GL_TEXTURE0);

    const float angle = colours.tint * std::numbers::pi_v<float>;
    glUniform2f(glGetUniformLocation(program, "tint"), std::cos(angle), std::sin(angle));
    glUniform1f(glGetUniformLocation(program, "saturation"), SliderValueToFactor(colours.saturation));
    glUniform1i(glGetUniformLocation(program, "channels"), colours.activeChannels);
    glUniform1i(glGetUniformLocation(program, "invert"), colours.invert ? 1 : 0);
}

void PictureShader::Release()
{
    for (auto& [transform, each] : programs)
        each.Release();
    programs.clear();
    for (Grading& grading : gradings)
        grading.textures.Release();
}
