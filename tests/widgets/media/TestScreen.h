#pragma once

#include "tests/widgets/media/TestFilm.h"
#include "widgets/media/IMovieScreen.h"
#include "widgets/media/MediaBase.h"

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <vector>

/// Takes the frames as the movie window does, and remembers what each picture showed.
class TestScreen : public IMovieScreen
{
public:
    bool ShowFrame(MediaBase& media) override
    {
        const std::lock_guard guard(lock);
        if (isBusy)
            return false;
        Paint(media);
        return true;
    }
    void RequestRedraw() override
    {
        const std::lock_guard guard(lock);
        ++redraws;
        changed.notify_all();
    }
    void OnRangeEnd() override
    {
        const std::lock_guard guard(lock);
        ++ends;
        changed.notify_all();
    }

    void SetBusy(bool busy)
    {
        const std::lock_guard guard(lock);
        isBusy = busy;
    }
    void PaintNow(MediaBase& media) ///< as after a RequestRedraw
    {
        const std::lock_guard guard(lock);
        Paint(media);
    }
    std::vector<int> GetShown()
    {
        const std::lock_guard guard(lock);
        return shown;
    }
    int GetLast()
    {
        const std::lock_guard guard(lock);
        return shown.empty() ? -1 : shown.back();
    }
    int CountEnds()
    {
        const std::lock_guard guard(lock);
        return ends;
    }
    int CountRedraws()
    {
        const std::lock_guard guard(lock);
        return redraws;
    }
    /// Waits until it is so, with a limit for the slowest machine.
    bool WaitFor(const std::function<bool()>& isSo)
    {
        const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        while (!isSo()) {
            if (std::chrono::steady_clock::now() > limit)
                return false;
            std::unique_lock guard(lock);
            changed.wait_for(guard, std::chrono::milliseconds(5));
        }
        return true;
    }
    bool WaitForFrame(int frame)
    {
        return WaitFor([&] { return GetLast() == frame; });
    }

private:
    void Paint(MediaBase& media)
    {
        if (!media.ShowDueFrame())
            return;
        const MediaFrameBuffer buffer = media.GetFrameBuffer();
        const int number = ReadNumber(buffer);
        if (number != buffer.frame && media.GetType() == MediaBase::Type::Sequence)
            return; // a picture that stands in for one that has not been read yet
        EXPECT_EQ(number, buffer.frame);
        shown.push_back(buffer.frame);
        changed.notify_all();
    }

    std::mutex lock;
    std::condition_variable changed;
    std::vector<int> shown;
    bool isBusy = false;
    int redraws = 0;
    int ends = 0;
};
