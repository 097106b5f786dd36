#include "benchmarks/Figure.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/JSONValue.h"
#include "common/foundations/MediaCipher.h"

#include <atomic>
#include <thread>

namespace
{

constexpr int runs = 5;

/// Media of an encrypted session are deciphered whole before the first frame shows.
void MeasureCipher()
{
    constexpr double megabytes = 64;
    std::string data(size_t(megabytes) << 20, 'x');
    const double time = BestMilliseconds(runs, [&] {
        MediaCipher({"vector", "key"}).DecryptBuffer(data.data(), data.size(), data.data());
    });
    PrintAtLeast("foundations.decipher", megabytes / time * 1000, "MB/s", 300);
}

/// A tracker's answer with many versions.
void MeasureJSON()
{
    JSONValue::Array entries;
    for (int i = 0; i < 20000; ++i)
        entries.push_back(
            JSONValue::Object{{"id", i}, {"name", "shot_" + std::to_string(i)}, {"rate", 23.976}});
    const std::string text = JSONValue(std::move(entries)).Serialize();
    const double time = BestMilliseconds(runs, [&] { JSONValue::Parse(text); });
    PrintAtLeast("foundations.parse_json", static_cast<double>(text.size()) / 1e6 / time * 1000, "MB/s", 20);
}

/// Threads that ask the GUI thread wait this long when it has nothing else to do.
void MeasureQueue()
{
    constexpr int questions = 2000;
    GuiQueue::Start({});
    const double time = BestMilliseconds(runs, [] {
        std::atomic<bool> done = false;
        std::thread asking([&] {
            for (int i = 0; i < questions; ++i)
                RunAndWait([] {});
            done = true;
        });
        GuiQueue::RunUntil([&] { return done.load(); }, std::chrono::minutes(1));
        asking.join();
    });
    PrintAtMost("foundations.ask_gui_thread", time / questions * 1000, "us", 200);
}

} // namespace

int main()
{
    MeasureCipher();
    MeasureJSON();
    MeasureQueue();
}
