#pragma once

#include <atomic>
#include <memory>
#include <mutex>

class wxGLCanvas;
class wxGLContext;

/// The one GL context of a window, with the window's lock. Whoever paints, on whatever thread, holds a
/// GlPass: the context is current on that thread as long as the lock is held, and on no thread otherwise.
///
/// GTK belongs to the GUI thread alone, so painting never asks the toolkit: the window's X handles are kept
/// here.
class GlContext
{
public:
    GlContext();
    ~GlContext(); ///< GL objects that are left go with the context
    GlContext(const GlContext&) = delete;
    GlContext& operator=(const GlContext&) = delete;

    /// GUI thread, before each paint of a window that is on the screen: makes the context the first time, and
    /// learns when the toolkit has given the window another X window. False when there is no GL.
    bool Attach(wxGLCanvas& canvas);
    /// The X window is about to go: waits for a paint that is under way, and nobody paints until the next
    /// Attach.
    void Detach();

    /// The swap waits for the screen's refresh. Takes effect with the next pass.
    void SetSwapInterval(bool wait) { swapInterval = wait; }

private:
    friend class GlPass;
    bool Enter();
    void Leave();
    void Swap();
    void ApplySwapInterval();

    std::recursive_mutex lock;
    int depth = 0;
    void* display = nullptr;
    unsigned long drawable = 0;
    std::unique_ptr<wxGLContext> context;
    void* handle = nullptr; ///< of that context
    std::atomic<bool> swapInterval{true};
    int appliedInterval = -1;
};

/// The right to use a window's GL. Playback threads try (`wait` false) and leave their frame out when it is
/// in use; the GUI thread may wait, but not while it holds the lock of the playlist or the state. Passes
/// nest.
class GlPass
{
public:
    GlPass(GlContext& context, bool wait);
    ~GlPass();
    GlPass(const GlPass&) = delete;
    GlPass& operator=(const GlPass&) = delete;

    explicit operator bool() const { return entered; }
    void Swap(); ///< what was painted comes to the screen

private:
    GlContext& context;
    std::unique_lock<std::recursive_mutex> guard;
    bool entered = false;
};
