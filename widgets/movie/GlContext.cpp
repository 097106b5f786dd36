#include "widgets/movie/GlContext.h"

#include "common/foundations/Log.h"

#include <wx/glcanvas.h>

#include <GL/glx.h>

#include <string_view>

static Display* AsDisplay(void* display)
{
    return static_cast<Display*>(display);
}

GlContext::GlContext() = default;
GlContext::~GlContext() = default;

bool GlContext::Attach(wxGLCanvas& canvas)
{
    const std::unique_lock guard(lock, std::try_to_lock);
    if (!guard)
        return true; // somebody paints in the window that is there
    const unsigned long window = canvas.GetXWindow();
    if (!context) {
        context = std::make_unique<wxGLContext>(&canvas);
        if (context->IsOK() && context->SetCurrent(canvas)) {
            display = glXGetCurrentDisplay();
            handle = glXGetCurrentContext();
            glXMakeContextCurrent(AsDisplay(display), None, None, nullptr);
        } else {
            LogLine("There is no GL context for the movie window.");
        }
    }
    if (window != drawable)
        appliedInterval = -1;
    drawable = window;
    return handle;
}

void GlContext::Detach()
{
    const std::lock_guard guard(lock);
    drawable = 0;
}

bool GlContext::Enter()
{
    if (!handle || drawable == 0)
        return false;
    if (depth == 0) {
        if (!glXMakeContextCurrent(AsDisplay(display), drawable, drawable, static_cast<GLXContext>(handle)))
            return false;
        ApplySwapInterval();
    }
    ++depth;
    return true;
}

void GlContext::Leave()
{
    if (--depth == 0)
        glXMakeContextCurrent(AsDisplay(display), None, None, nullptr);
}

void GlContext::Swap()
{
    glXSwapBuffers(AsDisplay(display), drawable);
}

void GlContext::ApplySwapInterval()
{
    const int interval = swapInterval ? 1 : 0;
    if (interval == appliedInterval)
        return;
    appliedInterval = interval;
    // The look-up gives a function for any name, so only the list tells whether there is one.
    const char* extensions = glXQueryExtensionsString(AsDisplay(display), DefaultScreen(AsDisplay(display)));
    if (!extensions || std::string_view(extensions).find("GLX_EXT_swap_control") == std::string_view::npos)
        return;
    using SwapIntervalFunction = void (*)(Display*, GLXDrawable, int);
    const auto setInterval = reinterpret_cast<SwapIntervalFunction>(
        glXGetProcAddress(reinterpret_cast<const GLubyte*>("glXSwapIntervalEXT")));
    setInterval(AsDisplay(display), drawable, interval);
}

GlPass::GlPass(GlContext& context, bool wait) : context(context), guard(context.lock, std::defer_lock)
{
    if (wait)
        guard.lock();
    else if (!guard.try_lock())
        return;
    entered = context.Enter();
}

GlPass::~GlPass()
{
    if (entered)
        context.Leave();
}

void GlPass::Swap()
{
    if (entered)
        context.Swap();
}
