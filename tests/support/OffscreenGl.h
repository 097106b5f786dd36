// A GL context without a display, for tests and benchmarks of what is painted.
#pragma once

#include <dlfcn.h>

#include <stdexcept>

/// Software GL, current on this thread as long as the object lives. There is no window: paint into a
/// FramebufferTargets.
class OffscreenGl
{
public:
    OffscreenGl()
    {
        if (!egl)
            throw std::runtime_error("libEGL.so.1 is missing");
        constexpr int surfacelessPlatform = 0x31DD;
        constexpr int openGl = 0x30A2;
        constexpr int none = 0x3038;
        display = Get<void*(unsigned, void*, const void*)>("eglGetPlatformDisplay")(surfacelessPlatform,
                                                                                    nullptr, nullptr);
        int major = 0;
        int minor = 0;
        Get<unsigned(void*, int*, int*)>("eglInitialize")(display, &major, &minor);
        Get<unsigned(unsigned)>("eglBindAPI")(openGl);
        const int attributes[] = {none};
        context = Get<void*(void*, void*, void*, const int*)>("eglCreateContext")(display, nullptr, nullptr,
                                                                                  attributes);
        if (!context || !MakeCurrent(context))
            throw std::runtime_error("there is no GL without a display");
    }
    ~OffscreenGl()
    {
        MakeCurrent(nullptr);
        Get<unsigned(void*, void*)>("eglDestroyContext")(display, context);
    }
    OffscreenGl(const OffscreenGl&) = delete;
    OffscreenGl& operator=(const OffscreenGl&) = delete;

private:
    template <class Function> Function* Get(const char* name) const
    {
        return reinterpret_cast<Function*>(dlsym(egl, name));
    }
    bool MakeCurrent(void* which) const
    {
        return Get<unsigned(void*, void*, void*, void*)>("eglMakeCurrent")(display, nullptr, nullptr, which);
    }

    void* const egl = dlopen("libEGL.so.1", RTLD_NOW | RTLD_GLOBAL);
    void* display = nullptr;
    void* context = nullptr;
};
