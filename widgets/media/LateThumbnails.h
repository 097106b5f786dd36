#pragma once

#include "common/foundations/JobQueue.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>

struct MovieFrame;

/// Writes the thumbnails of films one after another, while their items are in use already: decoding up to the
/// thumbnail's frame takes longer than everything else that is done for a new item. Any thread.
class LateThumbnails
{
public:
    /// `onWritten` is called on the GUI thread after each thumbnail, also when this object is gone by then.
    explicit LateThumbnails(std::function<void()> onWritten);

    /// Those of large films wait while one plays, and keep no others waiting.
    void Add(const std::string& filmPath, const std::string& thumbnailPath, bool isLarge);
    /// Somebody would see it now: it comes before those that nobody has looked for since.
    void Hurry(const std::string& thumbnailPath);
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
        bool isLarge = false;
        uint64_t number = 0;
        std::chrono::steady_clock::time_point lookedFor;
    };
    std::optional<Order> Choose(bool isLarge);
    void WriteNext(bool isLarge);
    bool IsWanted(const Order& order) const; ///< with the lock held

    const std::function<void()> onWritten;
    std::mutex writing;                  ///< a file: whoever cancels waits for it, and nobody else
    std::mutex lock;                     ///< guards the orders
    std::map<std::string, Order> wanted; ///< the newest order for each thumbnail
    uint64_t lastNumber = 0;
    JobQueue films{1}, largeFilms{1}; ///< last, so that running jobs end before the other members
};
