#pragma once

#include <functional>
#include <memory>

/// A way to the sound card, open as long as this lives. Opening and closing it may take long, and for ever
/// when the sound service does not answer. That is done on a thread of its own, so nobody waits: until the
/// card is open, it asks for nothing.
class SoundCard
{
public:
    /// Called on threads of the card, and no more once this has ended.
    struct Listener {
        std::function<void(unsigned char* samples, int length)> fill; ///< with the next ones, in bytes
        std::function<void()> onMissing;                              ///< there is no card
    };
    /// 16 bits a sample. The card asks for `samplesAtOnce` for each channel.
    SoundCard(int rate, int channels, int samplesAtOnce, Listener listener);
    ~SoundCard();
    SoundCard(const SoundCard&) = delete;
    SoundCard& operator=(const SoundCard&) = delete;

private:
    struct Device;
    std::shared_ptr<Device> device;
};
