#include "common/colour/DisplayShaders.h"

#include "common/colour/DisplayLut.h"

namespace
{

constexpr const char* vertexShader = R"(#version 130
out vec2 textureOut;

void main()
{
    gl_Position = ftransform();
    gl_FrontColor = gl_Color;
    textureOut = gl_MultiTexCoord0.st;
}
)";

constexpr const char* readRgb = R"(
uniform sampler2D texels;

vec3 ReadPixel()
{
    return texture(texels, textureOut).rgb;
}
)";

// Cut off like the frames that the processor converts, so that a transform gets the same on both ways.
constexpr const char* readYuv = R"(
uniform sampler2D texels_y, texels_u, texels_v;
uniform vec2 chromaScale;
uniform mat4x3 yuvToRgb;

vec3 ReadPixel()
{
    vec2 place = textureOut * chromaScale;
    vec4 yuv = vec4(texture(texels_y, textureOut).r, texture(texels_u, place).r, texture(texels_v, place).r, 1.0);
    return clamp(yuvToRgb * yuv, 0.0, 1.0);
}
)";

// The tint turns the colour about the grey axis. The saturation is that of HSV: hue and the largest channel
// stay, so the other channels move away from that one.
constexpr const char* grade = R"(
uniform vec2 tint;
uniform float saturation;
uniform sampler1D lut1d;
uniform int channels, invert;

vec3 Grade(vec3 rgb)
{
    const vec3 grey = vec3(0.57735027);
    rgb = clamp(rgb, 0.0, 1.0);
    rgb = max(rgb * tint.x + cross(grey, rgb) * tint.y + grey * dot(grey, rgb) * (1.0 - tint.x), 0.0);
    rgb = mix(vec3(max(rgb.r, max(rgb.g, rgb.b))), rgb, saturation);

    const float entries = 1024.0;
    rgb = 0.5 / entries + rgb * (1.0 - 1.0 / entries);
    rgb = vec3(texture(lut1d, rgb.r).r, texture(lut1d, rgb.g).g, texture(lut1d, rgb.b).b);

    if (channels == 1)
        rgb = rgb.rrr;
    else if (channels == 2)
        rgb = rgb.ggg;
    else if (channels == 3)
        rgb = rgb.bbb;
    else if (channels == 4)
        rgb = vec3(dot(rgb, vec3(0.299, 0.587, 0.114)));
    return invert == 1 ? 1.0 - rgb : rgb;
}
)";

} // namespace

std::string GetVertexShader()
{
    return vertexShader;
}

std::string BuildFragmentShader(ShaderSteps steps, const DisplayLut* transform)
{
    std::string text = "#version 130\nin vec2 textureOut;\n";
    text += steps.planar ? readYuv : readRgb;
    std::string pixel = "ReadPixel()";
    if (transform) {
        text += transform->shaderText;
        pixel = "OCIODisplay(vec4(" + pixel + ", 1.0)).rgb";
    }
    if (steps.graded) {
        text += grade;
        pixel = "Grade(" + pixel + ")";
    }
    return text + "\nvoid main()\n{\n    gl_FragColor = vec4(" + pixel + ", gl_Color.a);\n}\n";
}
