/*
 * Pairs one GLX context with a pbuffer that is made on demand. The constructor chooses a
 * framebuffer configuration once, and the context and each later pbuffer are made from it, so that
 * they fit together. Enter binds both to the calling thread; a context can be current on one
 * thread at a time, so Leave has to come before another thread enters.
 */
#include "widgets/movie/OffscreenBuffer.h"

#include "common/foundations/Log.h"

#include <GL/glx.h>

/// Open until the program ends: some drivers do not survive the closing of a display that they have used.
static Display* GetDisplay()
{
    // Opened once, even when several threads get here together; null when no X server answers,
    // which the constructor checks before it asks for configurations.
    static Display* const display = XOpenDisplay(nullptr);
    return display;
}

static int GetAttribute(void* configuration, int attribute)
{
    int value = 0;
    glXGetFBConfigAttrib(GetDisplay(), static_cast<GLXFBConfig>(configuration), attribute, &value);
    return value;
}

static GLXFBConfig ChooseConfiguration()
{
    const int wanted[] = {GLX_DRAWABLE_TYPE,
                          GLX_PBUFFER_BIT,
                          GLX_RED_SIZE,
                          8,
                          GLX_GREEN_SIZE,
                          8,
                          GLX_BLUE_SIZE,
                          8,
                          GLX_STENCIL_SIZE,
                          8,
                          None};
    int count = 0;
    GLXFBConfig* const all = glXChooseFBConfig(GetDisplay(), DefaultScreen(GetDisplay()), wanted, &count);
    // The sizes asked for are minimums. With red sizes of 10, 10 and 8 the loop takes the third;
    // without an exact 8 the result stays null and no context is made.
    GLXFBConfig chosen = nullptr;
    for (int index = 0; index < count && !chosen; ++index) { // deeper colours come first
        if (GetAttribute(all[index], GLX_RED_SIZE) == 8)
            chosen = all[index];
    }
    // Frees only the array: the chosen handle belongs to the display connection and stays valid.
    XFree(all);
    return chosen;
}

OffscreenBuffer::OffscreenBuffer()
{
    const GLXFBConfig chosen = GetDisplay() ? ChooseConfiguration() : nullptr;
    configuration = chosen;
    if (chosen)
        context = glXCreateNewContext(GetDisplay(), chosen, GLX_RGBA_TYPE, nullptr, True);
    if (!context)
        LogLine("There is no GL context for saving frames.");
}

OffscreenBuffer::~OffscreenBuffer()
{
    if (buffer != 0)
        glXDestroyPbuffer(GetDisplay(), buffer);
    if (context)
        glXDestroyContext(GetDisplay(), static_cast<GLXContext>(context));
}

bool OffscreenBuffer::Enter(PixelSize size)
{
    constexpr int largestSide = 16384;
    if (!context || size.width > largestSide || size.height > largestSide)
        return false;
    // The same size again keeps the pbuffer and costs only the binding; another size discards it
    // with its contents.
    if (size != bufferSize) {
        if (buffer != 0)
            glXDestroyPbuffer(GetDisplay(), buffer);
        const int attributes[] = {GLX_PBUFFER_WIDTH, size.width, GLX_PBUFFER_HEIGHT, size.height, None};
        buffer = glXCreatePbuffer(GetDisplay(), static_cast<GLXFBConfig>(configuration), attributes);
        bufferSize = size;
    }
    return buffer != 0 &&
           glXMakeContextCurrent(GetDisplay(), buffer, buffer, static_cast<GLXContext>(context));
}

void OffscreenBuffer::Leave()
{
    // May follow an Enter that failed. Without a context there may be no display to pass on
    // either.
    if (context)
        glXMakeContextCurrent(GetDisplay(), None, None, nullptr);
}
