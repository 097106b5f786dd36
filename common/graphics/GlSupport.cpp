#include "common/graphics/GlSupport.h"

#include <GL/gl.h>

#include <cstdlib>

bool HasGLExtension(const std::string& name)
{
    const auto* extensions = reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS));
    return extensions && std::string_view(extensions).find(name) != std::string_view::npos;
}

bool IsGLNewEnough()
{
    const auto* version = reinterpret_cast<const char*>(glGetString(GL_VERSION));
    return version && std::strtof(version, nullptr) >= 1.2f;
}

int GetGLVersion()
{
    const auto* version = reinterpret_cast<const char*>(glGetString(GL_VERSION));
    return version ? std::atoi(version) : 0;
}

static int ProbeMaxTextureSize()
{
    int size = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &size);
    for (int accepted = 0; size > 1; size /= 2) {
        glTexImage2D(GL_PROXY_TEXTURE_2D, 0, GL_RGB8, size, size, 0, GL_RGB, GL_UNSIGNED_BYTE, nullptr);
        glGetTexLevelParameteriv(GL_PROXY_TEXTURE_2D, 0, GL_TEXTURE_WIDTH, &accepted);
        if (accepted != 0)
            break;
    }
    return size;
}

int GetMaxTextureSize()
{
    static const int size = ProbeMaxTextureSize();
    return size;
}

bool TakeOutOfMemory()
{
    bool isOut = false;
    for (GLenum error = glGetError(); error != GL_NO_ERROR; error = glGetError())
        isOut = isOut || error == GL_OUT_OF_MEMORY;
    return isOut;
}

bool IsPowerOfTwoRequired()
{
    static const bool required = GetGLVersion() < 2 && !HasGLExtension("GL_ARB_texture_non_power_of_two");
    return required;
}

int NextPowerOfTwo(int size)
{
    int power = 1;
    while (power < size)
        power *= 2;
    return power;
}

int PowerOfTwoIfRequired(int size)
{
    return IsPowerOfTwoRequired() ? NextPowerOfTwo(size) : size;
}
