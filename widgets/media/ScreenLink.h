#pragma once

#include "widgets/media/IMovieScreen.h"

#include <atomic>
#include <thread>

/// Hands on what opened media tell their screen, until it is cut: media that cannot be closed yet, since
/// their disk does not answer, must no longer reach a screen that shows others or is gone.
class ScreenLink : public IMovieScreen
{
public:
    explicit ScreenLink(IMovieScreen& screen) : screen(screen) {}

    /// Nothing reaches the screen afterwards. Calls that have begun are waited for; none takes long.
    void Cut()
    {
        isCut = true;
        while (calls > 0)
            std::this_thread::yield();
    }

    bool ShowFrame(MediaBase& media) override
    {
        const Call call(*this);
        return !isCut && screen.ShowFrame(media);
    }
    void RequestRedraw() override
    {
        const Call call(*this);
        if (!isCut)
            screen.RequestRedraw();
    }
    void OnRangeEnd() override
    {
        const Call call(*this);
        if (!isCut)
            screen.OnRangeEnd();
    }
    void OnFramesReplaced() override
    {
        const Call call(*this);
        if (!isCut)
            screen.OnFramesReplaced();
    }
    void OnDiskFailed() override
    {
        const Call call(*this);
        if (!isCut)
            screen.OnDiskFailed();
    }

private:
    struct Call {
        explicit Call(ScreenLink& link) : link(link) { ++link.calls; }
        ~Call() { --link.calls; }
        ScreenLink& link;
    };

    IMovieScreen& screen;
    std::atomic<int> calls = 0;
    std::atomic<bool> isCut = false;
};
