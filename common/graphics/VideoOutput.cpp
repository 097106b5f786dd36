#include "common/graphics/VideoOutput.h"

#include "common/graphics/GlFunctions.h"

#include <algorithm>
#include <array>

std::unique_ptr<IVideoOutputCard> OpenVideoOutputCard()
{
    return nullptr;
}

VideoOutput::VideoOutput(std::unique_ptr<IVideoOutputCard> videoCard) : card(std::move(videoCard))
{
    if (!card)
        return;
    modes = card->Modes();
    std::erase_if(modes, [](const IVideoOutputCard::Mode& found) {
        return found.name.empty() || found.width <= 0 || found.height <= 0;
    });
}

VideoOutput::~VideoOutput()
{
    StopOutput();
}

std::vector<std::string> VideoOutput::GetModeNames()
{
    const std::lock_guard guard(lock);
    std::vector<std::string> names;
    for (const IVideoOutputCard::Mode& found : modes)
        names.push_back(found.name + "  " + std::to_string(found.width) + "x" + std::to_string(found.height));
    return names;
}

bool VideoOutput::StartOutput()
{
    const std::lock_guard guard(lock);
    if (running || mode >= modes.size() || !card->Start(modes[mode]))
        return running;
    running = true;
    frameCount = 0;
    ShowTestPattern();
    return true;
}

void VideoOutput::StopOutput()
{
    const std::lock_guard guard(lock);
    if (running)
        card->Stop();
    running = false;
}

void VideoOutput::SetMode(int index)
{
    const std::lock_guard guard(lock);
    if (index < 0 || index >= static_cast<int>(modes.size()))
        return;
    StopOutput();
    mode = index;
    StartOutput();
}

int VideoOutput::GetMode()
{
    const std::lock_guard guard(lock);
    return static_cast<int>(mode);
}

bool VideoOutput::IsRunning()
{
    const std::lock_guard guard(lock);
    return running;
}

std::pair<int, int> VideoOutput::GetFrameSize()
{
    const std::lock_guard guard(lock);
    return running ? std::pair(modes[mode].width, modes[mode].height) : std::pair(0, 0);
}

bool VideoOutput::Send(const std::vector<unsigned char>& pixels)
{
    const bool taken = card->Schedule(pixels, frameCount * modes[mode].frameDuration);
    frameCount += taken;
    return taken;
}

void VideoOutput::OutputFrame()
{
    const std::lock_guard guard(lock);
    if (!running)
        return;
    const auto [width, height] = GetFrameSize();
    std::vector<unsigned char> pixels(size_t{4} * width * height);
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glReadPixels(0, 0, width, height, GL_BGRA, GL_UNSIGNED_BYTE, pixels.data());
    const size_t row = size_t{4} * width; // GL gives the lowest row first, a monitor wants the highest
    for (int y = 0; y < height / 2; ++y)
        std::swap_ranges(&pixels[y * row], &pixels[y * row] + row, &pixels[(height - 1 - y) * row]);
    Send(pixels);
}

void VideoOutput::ShowTestPattern()
{
    const std::lock_guard guard(lock);
    if (!running)
        return;
    static constexpr std::array<unsigned char, 4> bars[] = {
        {191, 191, 191, 255}, {0, 191, 191, 255}, {191, 191, 0, 255}, {0, 191, 0, 255},
        {191, 0, 191, 255},   {0, 0, 191, 255},   {191, 0, 0, 255},   {0, 0, 0, 255}};
    const auto [width, height] = GetFrameSize();
    std::vector<unsigned char> pixels(size_t{4} * width * height);
    for (size_t pixel = 0; pixel < pixels.size() / 4; ++pixel) {
        const auto& bar = bars[pixel % width * std::size(bars) / width];
        std::copy(bar.begin(), bar.end(), &pixels[4 * pixel]);
    }
    Send(pixels);
}
