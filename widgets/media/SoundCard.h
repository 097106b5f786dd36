#pragma once

#include <functional>
#include <memory>

/// A way to the sound card, open as long as this lives. Opening and closing it may take long, and for ever
/// when the sound service does not answer. That is done on a thread of its own, so nobody waits: until the
/// card is open, it asks for nothing.
class SoundCard
{
public:
    /// Asked on a thread of the card for the next samples, in bytes; no more once this has ended.
    using Fill = std::function<void(unsigned char* samples, int length)>;
    /// 16 bits a sample. The card asks for `samplesAtOnce` for each channel.
    SoundCard(int rate, int channels, int samplesAtOnce, Fill fill);
    ~SoundCard();
    SoundCard(const SoundCard&) = delete;
    SoundCard& operator=(const SoundCard&) = delete;
    bool IsMissing() const; ///< there was none, or it has gone. It does not come back by itself

private:
    struct Device;
    std::shared_ptr<Device> device;
};
