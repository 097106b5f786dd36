#pragma once

#include "common/foundations/JobQueue.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <string>

struct MovieFrame;

/// Writes the thumbnails of large films one after another, while their items are in use already: decoding up
/// to the thumbnail's frame takes longer than everything else before the first picture. Any thread.
class LateThumbnails
{
public:
    /// `onWritten` is called on the GUI thread after each thumbnail, also when this object is gone by then.
    explicit LateThumbnails(std::function<void()> onWritten);

    void Add(const std::string& filmPath, const std::string& thumbnailPath);
    /// What is on its way to this path does not get there.
    void Cancel(const std::string& thumbnailPath);

    /// A large film needs the processors and the memory for so long: it plays, or was opened and will mostly
    /// be played at once. A thumbnail that is being decoded is dropped, and begun again afterwards.
    static void GiveWay(std::chrono::milliseconds time = std::chrono::milliseconds(500));
    /// A frame that was decoded for the screen. When a thumbnail waits for it, it is not decoded once more.
    static void Offer(const std::string& filmPath, const MovieFrame& frame);

private:
    struct Order {
        std::string filmPath;
        std::string thumbnailPath;
        uint64_t number;
    };
    void Write(const Order& order);
    bool IsWanted(const Order& order) const; ///< with the lock held

    const std::function<void()> onWritten;
    std::mutex lock;                        ///< guards the orders, and is held while a file is written
    std::map<std::string, uint64_t> wanted; ///< the number of the newest order for each thumbnail
    uint64_t lastNumber = 0;
    JobQueue jobs{1}; ///< last, so that a running job ends before the other members
};
