#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/protocol/Signal.h"

#include <memory>
#include <string>
#include <vector>

class SessionFrame;

/// When somebody else removes an item, the user's notes on it leave the session too, and nobody has a copy.
/// This tells the user and offers to save them as a text file. To be held by a shared pointer.
class RemovedNotes : public std::enable_shared_from_this<RemovedNotes>
{
public:
    explicit RemovedNotes(SessionFrame& frame);

private:
    struct Item {
        std::string name, notes;
    };
    void KeepNotesOfOthersThan(const std::vector<MovieIndex>& staying);
    void OfferAll();
    void Offer(const std::vector<Item>& items);
    bool SaveAs(const std::string& text);

    SessionFrame& frame;
    std::vector<Item> waiting; ///< more may come while the user is asked
    bool isOffering = false;
    SignalConnection connection;
};
