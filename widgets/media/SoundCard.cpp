#include "widgets/media/SoundCard.h"

#include "common/foundations/JobQueue.h"

#include <SDL.h>

#include <algorithm>
#include <mutex>
#include <optional>
#include <utility>

struct SoundCard::Device {
    SDL_AudioSpec wanted{};
    SDL_AudioDeviceID id = 0;
    std::shared_ptr<Device> whileOpen; ///< itself: the card may still ask when the program ends

    std::mutex lock; ///< guards the listener, also while it is called
    std::optional<Listener> listener;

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
    const std::lock_guard guard(device.lock);
    if (device.listener)
        device.listener->fill(samples, length);
    else
        std::fill_n(samples, length, uint8_t{0});
}

void SoundCard::Device::Open(const std::shared_ptr<Device>& self)
{
    const auto isWanted = [this] {
        const std::lock_guard guard(lock);
        return listener.has_value();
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
    if (id != 0) {
        whileOpen = self;
        SDL_PauseAudioDevice(id, 0);
        return;
    }
    const std::lock_guard guard(lock);
    if (listener)
        listener->onMissing();
}

void SoundCard::Device::Close()
{
    if (id == 0)
        return;
    SDL_CloseAudioDevice(id); // waits for the card's thread
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    whileOpen.reset();
}

SoundCard::SoundCard(int rate, int channels, int samplesAtOnce, Listener listener)
    : device(std::make_shared<Device>())
{
    device->wanted.freq = rate;
    device->wanted.format = AUDIO_S16SYS;
    device->wanted.channels = static_cast<uint8_t>(channels);
    device->wanted.samples = static_cast<uint16_t>(samplesAtOnce);
    device->wanted.callback = &Device::OnCardAsks;
    device->wanted.userdata = device.get();
    device->listener = std::move(listener);
    DoInTurn([opened = device] { opened->Open(opened); });
}

SoundCard::~SoundCard()
{
    {
        const std::lock_guard guard(device->lock);
        device->listener.reset();
    }
    DoInTurn([closed = std::move(device)] { closed->Close(); });
}
