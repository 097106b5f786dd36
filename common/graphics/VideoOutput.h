#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

/// A card that puts frames on a video monitor.
class IVideoOutputCard
{
public:
    struct Mode {
        std::string name;
        int width = 0;
        int height = 0;
        double frameDuration = 0; ///< seconds
    };
    virtual ~IVideoOutputCard() = default;
    virtual std::vector<Mode> Modes() = 0;
    virtual bool Start(const Mode& mode) = 0;
    /// A frame of the mode's size with four bytes a pixel, to be shown at that time of the output. False when
    /// the card did not take it.
    virtual bool Schedule(const std::vector<unsigned char>& bgra, double seconds) = 0;
    virtual void Stop() = 0;
};

/// The card of this computer. The system's packages hold no driver for one, so there is none.
std::unique_ptr<IVideoOutputCard> OpenVideoOutputCard();

/// The picture on a video monitor beside the window. Any thread; without a card nothing happens.
class VideoOutput
{
public:
    explicit VideoOutput(std::unique_ptr<IVideoOutputCard> card = OpenVideoOutputCard());
    ~VideoOutput();

    bool IsPresent() const { return card != nullptr; }
    std::vector<std::string> GetModeNames(); ///< of the modes that can be chosen, "1080p25  1920x1080"
    bool StartOutput();                      ///< in the mode chosen last; true when it runs
    void StopOutput();
    void SetMode(int index); ///< a place in GetModeNames
    int GetMode();
    bool IsRunning();
    std::pair<int, int> GetFrameSize(); ///< 0, 0 unless it runs

    /// What the bound framebuffer holds, from its lower left corner; needs the GL context.
    void OutputFrame();
    void ShowTestPattern();

private:
    bool Send(const std::vector<unsigned char>& pixels);

    std::recursive_mutex lock;
    const std::unique_ptr<IVideoOutputCard> card;
    std::vector<IVideoOutputCard::Mode> modes; ///< those with a name and a size
    size_t mode = 0;
    long frameCount = 0;
    bool running = false;
};
