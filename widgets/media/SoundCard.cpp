#include "widgets/media/SoundCard.h"

#include "common/foundations/JobQueue.h"

#include <SDL.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <utility>

struct SoundCard::Device {
    SDL_AudioSpec wanted{};
    SDL_AudioDeviceID id = 0;
    std::shared_ptr<Device> whileOpen; ///< itself: the card may still ask when the program ends

    std::atomic<bool> isMissing = false;

    std::mutex lock; ///< guards the function, also while it is called
    Fill fill;

    static void OnCardAsks(void* self, unsigned char* samples, int length);
    void Open(const std::shared_ptr<Device>& self);
    void Close();
};

/// The library counts who uses it, but not safely on several threads: one does it all.
static void DoInTurn(const std::function<void()>& work)
{
    static JobQueue& queue = *new JobQueue(1);
    queue.Add([work] {
        work();
        SDL_TLSCleanup(); // or it would keep something for the thread
    });
}

void SoundCard::Device::OnCardAsks(void* self, unsigned char* samples, int length)
{
    Device& device = *static_cast<Device*>(self);
    if (SDL_GetAudioDeviceStatus(device.id) == SDL_AUDIO_STOPPED) // it goes on asking
        device.isMissing = true;
    const std::lock_guard guard(device.lock);
    if (device.fill)
        device.fill(samples, length);
    else
        std::fill_n(samples, length, uint8_t{0});
}

void SoundCard::Device::Open(const std::shared_ptr<Device>& self)
{
    const auto isWanted = [this] {
        const std::lock_guard guard(lock);
        return fill != nullptr;
    };
    if (!isWanted()) // it has waited for another one
        return;
    // With the handlers of SDL, SIGTERM and Ctrl+C would no longer end the program.
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
        id = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
        if (id == 0)
            SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
    isMissing = id == 0;
    if (id == 0)
        return;
    whileOpen = self;
    SDL_PauseAudioDevice(id, 0);
}

void SoundCard::Device::Close()
{
    if (id == 0)
        return;
    SDL_CloseAudioDevice(id); // waits for the card's thread
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    whileOpen.reset();
}

SoundCard::SoundCard(int rate, int channels, int samplesAtOnce, Fill fill)
    : device(std::make_shared<Device>())
{
    device->wanted.freq = rate;
    device->wanted.format = AUDIO_S16SYS;
    device->wanted.channels = static_cast<uint8_t>(channels);
    device->wanted.samples = static_cast<uint16_t>(samplesAtOnce);
    device->wanted.callback = &Device::OnCardAsks;
    device->wanted.userdata = device.get();
    device->fill = std::move(fill);
    DoInTurn([opened = device] { opened->Open(opened); });
}

SoundCard::~SoundCard()
{
    {
        const std::lock_guard guard(device->lock);
        device->fill = nullptr;
    }
    DoInTurn([closed = std::move(device)] { closed->Close(); });
}

bool SoundCard::IsMissing() const
{
    return device->isMissing;
}
