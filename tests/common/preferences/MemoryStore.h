#pragma once

#include "common/preferences/IPreferencesStore.h"

#include <condition_variable>
#include <mutex>

/// A settings file without a file. Writing can be held up.
class MemoryStore : public IPreferencesStore
{
public:
    MemoryStore() = default;
    explicit MemoryStore(PreferenceTexts texts) : texts(std::move(texts)) {}

    PreferenceTexts Read() override { return texts; }

    bool Write(const PreferenceTexts& written) override
    {
        std::unique_lock lock(mutex);
        ++writes;
        changed.notify_all();
        changed.wait(lock, [this] { return !held; });
        texts = written;
        return true;
    }

    void Hold()
    {
        const std::lock_guard lock(mutex);
        held = true;
    }
    void Release()
    {
        const std::lock_guard lock(mutex);
        held = false;
        changed.notify_all();
    }
    void WaitForWrites(int count)
    {
        std::unique_lock lock(mutex);
        changed.wait(lock, [&] { return writes >= count; });
    }

    PreferenceTexts texts;
    int writes = 0;

private:
    std::mutex mutex;
    std::condition_variable changed;
    bool held = false;
};
